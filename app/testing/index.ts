export * from './service-caller';
export * from './test-database';
export * from './test-network';
export * from './test-shop';
