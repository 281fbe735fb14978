import {
  PURCHASE_REGISTER,
  collectionOf,
  keyOf,
  toNumber,
  type DocumentLink,
  type ItemRecord,
  type Party,
  type RegisterLine,
  type StoredReceiptLine,
} from '../../contracts/rules';
import { OWN, type Changes } from '../documents/changes';
import type { WriteRule } from '../documents/documents';
import { replaceLines, type Entered } from './registers';

export const GOODS_RECEIPTS = 'goods_receipts';
/** Goods receipts that stand in the register, with the records that hold their lines. */
const ENTERED = `${OWN}purchases`;

interface StoredGoodsReceipt {
  _id: string;
  _deleted?: boolean;
  documentNo?: string;
  date: string;
  addedAt?: string;
  from?: Party;
  to?: Party;
  branch?: Party;
  purchaseOrder?: DocumentLink;
  items?: ReceivedLine[];
  $updatedAt?: string;
}

type ReceivedLine = StoredReceiptLine & { lotNo?: string };

/** Goods stand in the register from the write that adds them to the stock, whether or not their till gets to ask. */
export const keepPurchases =
  (utcOffsetMinutes?: number): WriteRule =>
  async (changes, key, _, after) => {
    const received = { ...after, _id: `${GOODS_RECEIPTS}:${key}` } as StoredGoodsReceipt;
    if (received.addedAt || (await changes.get(ENTERED, key))) await enter(changes, key, received, utcOffsetMinutes);
    return after;
  };

/** Enters goods receipts into the register of purchases, ข.ย.9, and marks them. Answers whether all are stored. */
export async function enterPurchases(
  changes: Changes,
  ids: readonly string[],
  utcOffsetMinutes?: number,
): Promise<boolean> {
  let areStored = true;
  for (const _id of new Set(ids)) {
    const key = collectionOf(_id) === GOODS_RECEIPTS && keyOf(_id);
    const stored = key && (await changes.get<StoredGoodsReceipt>(GOODS_RECEIPTS, key));
    if (!stored || stored._deleted) {
      areStored = false;
      continue;
    }
    await enter(changes, key, { ...stored, _id }, utcOffsetMinutes);
    const stamps = { reportUpdatedAt: changes.stamp, $updatedAt: changes.updatedAt(stored) };
    await changes.put(GOODS_RECEIPTS, key, { ...stored, _id, ...stamps });
  }
  return areStored;
}

async function enter(changes: Changes, key: string, received: StoredGoodsReceipt, utcOffsetMinutes?: number) {
  const date = received.addedAt || received.date;
  const lines: RegisterLine[] = [];
  for (const line of Array.isArray(received.items) && !received._deleted ? received.items.filter(isRegistered) : []) {
    const product = typeof line._id === 'string' ? await changes.get<ItemRecord>('items', keyOf(line._id)) : undefined;
    lines.push(purchaseLine(received, line, date, product?.manufacturer || line.manufacturer));
  }
  const entries = lines.length ? [{ register: PURCHASE_REGISTER, lines }] : [];
  const before = (await changes.get<Entered>(ENTERED, key))?.records ?? [];
  const source = { _id: received._id, branch: received.branch, date, entries };
  await changes.put<Entered>(ENTERED, key, { records: await replaceLines(changes, source, before, utcOffsetMinutes) });
}

const isRegistered = (line: ReceivedLine | null): boolean =>
  Array.isArray(line?.reports) && line.reports.includes(PURCHASE_REGISTER) && toNumber(line.quantity) !== 0;

function purchaseLine(
  { _id, documentNo, addedAt, from, to, branch, purchaseOrder }: StoredGoodsReceipt,
  line: ReceivedLine,
  date: string,
  manufacturer: string | null | undefined,
): RegisterLine {
  const { _id: unitId, name, weight, weightUnit } = line.unit ?? {};
  const supplier = { _id: from?._id, name: from?.name };
  // What was typed at the adding holds, also when that struck out the document's number.
  const lotNo = (addedAt ? line.stock?.lotNo : undefined) ?? line.lotNo ?? '';
  const quantity = line.quantity ?? 0;
  return {
    date,
    from: supplier,
    to: {
      _id: to?._id,
      name: to?.name || branch?.name,
      address: to?.address,
      province: to?.province,
      postalCode: to?.postalCode,
    },
    itemId: line._id,
    displayName: line.displayName || line.name,
    unit: { _id: unitId, name, weight, weightUnit },
    lotNo,
    quantity,
    manufacturer: manufacturer ?? '',
    // The lot that this line has made: the rest of its `stock` may be that of the lot it was picked from.
    stock: { lotNo, addedQuantity: quantity, date, goodsReceipt: { _id, documentNo, from: supplier } },
    status: '',
    goodsReceipt: { _id, documentNo },
    purchaseOrder: { _id: purchaseOrder?._id, documentNo: purchaseOrder?.documentNo },
  };
}
