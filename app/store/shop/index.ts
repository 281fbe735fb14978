export * from './rights';
export * from './shop-actions';
export * from './shop-effects';
export * from './shop-slice';
