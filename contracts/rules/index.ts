export * from './ids';
export * from './kebab-case';
export * from './numbers';
export * from './records';
export * from './shop-day';
export * from './stock';
export * from './stock-alerts';
export * from './stock-notifications';
