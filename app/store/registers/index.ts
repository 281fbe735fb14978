export * from './report-actions';
export * from './report-effects';
export * from './report-slice';
