export * from './collections';
export * from './edits';
export * from './failures';
export * from './product-ranges';
export * from './search-text';
export * from './shop-token';
export * from './time';
export * from './windows';
