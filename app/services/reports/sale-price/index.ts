export type { PriceRow } from './price-rows';
export * from './sale-price-report-services';
