export * from './error-reporter';
export * from './logger';
