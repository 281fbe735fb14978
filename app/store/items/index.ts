export * from './item.actions';
export * from './item.effects';
export * from './item.slice';
export * from './product-pages';
