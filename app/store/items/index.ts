export * from './item-actions';
export * from './pos-item-effects';
export * from './item-slice';
export * from './product-pages';
