import type { BranchLink, ItemRecord, PriceRecord, UnitRecord } from '../../../contracts/rules';

/** What the product form and the import hand over; every further field is stored as it comes. */
export type ItemData = ItemRecord & {
  defaultUnitName?: string;
  defaultBarcode?: string;
  defaultPrice?: number | string | null;
  sku?: string;
  addedQuantity?: number | null;
  stock?: unknown;
  units?: ImportedUnit[];
};

/** A unit as an import brings it: with its opening stock. */
export type ImportedUnit = UnitRecord & { addedQuantity?: number | null; customerType?: string };

export type PriceData = Pick<PriceRecord, '_id' | 'customerType' | 'customerTypeText' | 'pricePerUnit'>;

export type UnitData = UnitRecord & { pricePerUnit?: number | '' | null };

/** Who did what to a product, kept in the cloud. A type alias, as only an alias fits a plain field map. */
export type ItemHistory = {
  _id: string;
  key: string;
  type: 'item_history';
  version: 3;
  itemId: string;
  createdAt: string;
  title: string;
  remark: string;
  historyType: string;
  /** The unit's stock after the change. */
  sumInStock: number | null;
  costPerUnit: number | '';
  pricePerUnit: number | '';
  quantity: number | '';
  /** The changed fields, each with its old and its new value. */
  fields: Record<string, [unknown, unknown]>;
  unit: { unitId: string; name: string; min: number | '' };
  branch: { branchId: string; branchName: string };
  user: { _id: string | null; name: string | null };
  globalSumInStockAfterCommit: null;
  /** Set by the server once it has settled the sale. */
  verifiedAt: string | null;
  pendingQtyToCommit: number | null;
  pendingOperationId: string | null;
  stockId: string | null;
  stockLotNo: string | null;
  $updatedAt: string;
  $syncedAt: string | null;
  _deleted?: boolean;
};

export interface HistoryInput {
  item: { _id?: string };
  unit?: UnitRecord | null | false;
  /** False or nothing: the main branch. */
  branch?: BranchLink | null | false;
  title?: string;
  remark?: string;
  historyType?: string;
  createdAt?: string;
  key?: string;
  itemHistoryId?: string;
  sumInStock?: number | null;
  props?: Partial<Record<'costPerUnit' | 'pricePerUnit' | 'quantity', number | '' | null>>;
  oldData?: object;
  newData?: object;
  /** The fields to compare; without them every field of the old data. */
  keys?: readonly string[];
  pendingQtyToCommit?: number | null;
  pendingOperationId?: string | null;
  stockId?: string | null;
  stockLotNo?: string | null;
}
