export * from './ids';
export * from './kebab-case';
export * from './numbers';
export * from './records';
export * from './shop-day';
export * from './stock';
