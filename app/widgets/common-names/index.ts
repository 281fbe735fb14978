export * from './product-selector';
