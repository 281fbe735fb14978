export * from './report-family';
export * from './stored-report-effects';
