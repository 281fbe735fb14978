export * from './report-texts';
export * from './reports';
