export * from './held-cost';
