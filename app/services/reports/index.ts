export * from './report-generator';
export * from './report-item-filter';
export * from './report-kinds';
export * from './stored-reports';
