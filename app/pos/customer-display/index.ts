export type * from './customer-display-message';
