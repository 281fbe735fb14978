export * from './customer-history-modal';
export * from './history-rows';
