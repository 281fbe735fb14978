export * from './customer-actions';
export * from './customer-effects';
export * from './customer-slice';
