export * from './load-state';
