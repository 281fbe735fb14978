export * from './receipt-modules';
