export { InventoryBalanceSnapshotService, type SnapshotQuery } from './inventory-balance-snapshot-service';
export { buildStatementByUnitMigration, type HistoryRecord, type HistoryRow } from './history-rows';
export { InventoryStatementService, type StatementFilter } from './inventory-statement-service';
export { SnapshotSource, type BalanceSnapshot } from './snapshot-record';
export {
  StatementCalculator,
  type BalanceSummary,
  type StatementMovement,
  type StatementRow,
} from './statement-calculator';
export { type UnitName } from './unit-identity';
