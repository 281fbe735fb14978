export * from './product-report-services';
export type { ProductOrder, ReportedProduct } from './product-sums';
