export * from './receipt-remark-modal';
