export * from './inventory-daily-report-services';
export type { InventoryRow } from './stock-count';
