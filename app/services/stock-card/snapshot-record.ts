export enum SnapshotSource {
  LEGACY_INVENTORY_STOCK = 'legacy_inventory_stock',
  MOVEMENT_REBUILD = 'movement_rebuild',
  MANUAL = 'manual',
}

/** What a branch had of a unit at the start of a day: the first line of its stock card. */
export type BalanceSnapshot = {
  _id: string;
  itemId: string;
  branchId: string | null;
  unitId: string | null;
  unitName: string | null;
  balance: number;
  /** In smallest units. */
  baseBalance: number;
  asOf: Date;
  source: `${SnapshotSource}`;
  stockIds: string[];
  createdAt: Date;
  updatedAt: Date;
  $syncedAt?: string;
};
