export * from './service-caller';
export * from './test-database';
