export * from './cloud-changes';
export * from './collections';
export * from './edits';
export * from './failures';
export * from './shop-token';
export * from './time';
export * from './windows';
export * from './product-ranges';
