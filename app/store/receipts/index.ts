export * from './receipt-report-effects';
export * from './receipt-actions';
export * from './receipt-effects';
export * from './receipt-slice';
