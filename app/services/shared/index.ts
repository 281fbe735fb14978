export * from './collections';
export * from './download';
export * from './edits';
export * from './failures';
export * from './product-ranges';
export * from './search-text';
export * from './shop-token';
export { timeStamp } from '../../core/utils';
export * from './windows';
