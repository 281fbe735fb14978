export * from './assign-category';
export * from './category-services';
