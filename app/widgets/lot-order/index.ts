export * from './stocks-modal';
