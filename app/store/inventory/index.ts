export * from './inventory-actions';
export * from './inventory-effects';
export * from './inventory-selectors';
export * from './inventory-slice';
