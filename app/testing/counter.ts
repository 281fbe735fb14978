import { MAIN_BRANCH, type ItemRecord, type StockLot, type UnitRecord } from '../../contracts/rules';
import { PosItem, Receipt } from '../core/documents';
import { fillModel } from '../core/records';
import type { TestTill } from './test-shop';

import { StockInventoryServices } from '../services/stock';
import { ReceiptServices } from '../services/sale';

export const BOX: UnitRecord = { _id: 'item_units:box', name: 'กล่อง', contains: 10, costPerUnit: 70 };

export type Product = ItemRecord & { _id: string };

/** Any till, also one that is about to end. */
export type Till = Pick<TestTill, 'db' | 'dbCloud' | 'get'>;

export const branch = { _id: MAIN_BRANCH, name: 'ร้านยา' };
const user = { _id: 'contacts:owner', name: 'สมศรี' };

/** A product with lots of boxes, in the cloud and on this till. */
export async function stocked(till: Till, quantities: number[], fields: ItemRecord = {}): Promise<Product> {
  const item: Product = {
    _id: `items:2026-05-01T00:00:00.${String(++products).padStart(3, '0')}Z`,
    type: 'item',
    name: 'Amoxicillin 500',
    displayName: 'Amoxicillin 500',
    units: [BOX],
    ...fields,
  };
  const lots = quantities.map((quantity, index) => lotOf(item, quantity, index));
  await till.db.commit([item, ...lots]);
  return item;
}

let products = 0;

export const lotOf = (item: Product, quantity: number, index = 0): StockLot & { _id: string } => ({
  _id: `inventory_stocks:${item._id}:${MAIN_BRANCH}:${BOX._id}:2026-05-0${index + 1}T00:00:00.000Z:0`,
  type: 'inventory_stock',
  itemId: item._id,
  unitId: BOX._id,
  unitName: BOX.name,
  branch: { _id: MAIN_BRANCH, branchId: MAIN_BRANCH },
  quantity,
  addedQuantity: quantity,
  date: `2026-05-0${index + 1}T00:00:00.000Z`,
  lotNo: `L${index + 1}`,
  costPerUnit: 70,
  orderIndex: index,
});

/** A paid receipt, as the sale screen hands it over. */
export function paid(lines: [item: Product, quantity: number][], to?: { _id: string; name: string }): Receipt {
  const receipt = new Receipt();
  receipt.index = 0;
  receipt.setUser(user);
  receipt.setFrom(branch);
  receipt.setBranch(branch);
  receipt.updateFrontReceiptStoreId();
  if (to) receipt.setTo(to);
  for (const [item, quantity] of lines) {
    const product = fillModel(new PosItem(), { ...item, pricePerUnit: 100 });
    receipt.addItem(product, quantity, { unit: BOX }, true);
  }
  receipt.calculate();
  payFor(receipt);
  return receipt;
}

export function payFor(receipt: Receipt): void {
  receipt.generateDocumentNo();
  receipt.pay(1000, { cash: 1000 });
}

/** What the till's pages count as the stock of a product. */
export async function stockOf(till: Till, item: Product): Promise<number> {
  const { sumQTYInUnit } = await till
    .get(StockInventoryServices)
    .getSumQuantityInUnit(item._id, MAIN_BRANCH, BOX._id, BOX.name);
  return sumQTYInUnit;
}

/** What the server has of it, pending lots included. */
export async function stockInCloud(till: Till, item: Product): Promise<number> {
  const { data } = await till.dbCloud.getDataListOnCloud<StockLot>('inventory_stocks', [
    ['itemId', '==', item._id],
    ['_deleted', '==', false],
  ]);
  return data.reduce((sum, { quantity = 0 }) => sum + quantity, 0);
}

/** Stores a sale and waits, if online, until the server has settled it and this till has heard of it. */
export async function sell(till: Till, receipt: Receipt, stage: 'online' | 'offline' = 'online'): Promise<string> {
  const service = till.get(ReceiptServices);
  let answered: (() => void) | undefined;
  const answer = new Promise<void>(done => (answered = done));
  const sale = await service.sync(receipt, stage, true, { next: () => answered!() });
  if (!sale.isStored) throw new Error(`not stored: ${JSON.stringify(sale)}`);
  if (stage === 'online') await answer;
  return sale.newId;
}
