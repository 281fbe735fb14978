export * from './category-actions';
export * from './category-effects';
export * from './category-slice';
