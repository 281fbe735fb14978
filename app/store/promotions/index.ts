export * from './promotion-actions';
export * from './promotion-effects';
export * from './promotion-slice';
