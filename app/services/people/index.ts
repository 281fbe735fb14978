export * from './shop-services';
export type * from './records';
