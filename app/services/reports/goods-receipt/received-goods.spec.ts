/*
 * Pins down how stored goods receipts become report entries: which ones a choice of parties lists,
 * how gaps in a document are filled, which lot number a line shows and how the totals add up. It
 * works on plain objects, without a database or a shop.
 */
import { expect, it } from 'vitest';
import type { StoredBillPrice } from '../../../../contracts/rules';
import {
  goodsReceiptEntry,
  goodsReceiptTotals,
  isBetween,
  type PartyChoice,
  type StoredGoodsReceipt,
} from './received-goods';

const SIAM = { _id: 'contacts:siam', name: 'สยามเภสัช' };
const BRANCH = { _id: 'contacts:profile', name: 'ร้านค้า' };
const MALEE = { _id: 'contacts:malee', name: 'มาลี' };
const OTHER = { _id: 'contacts:other' };

const entry = (fields: Partial<StoredGoodsReceipt>) => goodsReceiptEntry({ _id: 'goods_receipts:1', ...fields });

// A party without an _id narrows nothing. "from" must be the supplier, while "to" may be either
// the branch or the person in toContact. When both are given, both must match.
it.each<[string, PartyChoice, boolean]>([
  ['anybody', { from: '', to: { name: 'no id' } }, true],
  ['its supplier', { from: SIAM }, true],
  ['another supplier', { from: OTHER }, false],
  ['the branch', { to: BRANCH }, true],
  ['its supplier and the person who took it in', { from: SIAM, to: MALEE }, true],
  ['its supplier and another receiver', { from: SIAM, to: OTHER }, false],
  ['another supplier and its receiver', { from: OTHER, to: BRANCH }, false],
])('a goods receipt, asked for by %s', (_, choice, isListed) => {
  expect(isBetween({ _id: 'goods_receipts:1', from: SIAM, to: BRANCH, toContact: MALEE }, choice)).toBe(isListed);
});

// A missing receiver name gives "-" when there is no contact behind it, but an empty text when
// there is one without a name. A filled addedAt is enough to count as added, even with no status.
it.each<[string, Partial<StoredGoodsReceipt>, object]>([
  ['not yet added', { addedAt: '', to: {} }, { status: 'idle', toName: '-', grandTotal: 0, purchaseOrderNo: '' }],
  ['added', { status: 'added', from: SIAM, to: OTHER }, { status: 'added', fromName: SIAM.name, toName: '' }],
  ['added, by its day alone', { addedAt: '2026-05-04T06:00:00.000Z' }, { status: 'added' }],
  [
    'with an order and a discount',
    { purchaseOrder: { documentNo: 'PO-1' }, billPrices: [{ slug: 'discount', price: 12.5 } as StoredBillPrice] },
    { purchaseOrderNo: 'PO-1', discountPrice: 12.5 },
  ],
])('the entry of one %s', (_, stored, expected) => expect(entry(stored)).toMatchObject(expected));

// Until the goods are added, only the typed lot counts. Afterwards the lot in stock wins, even
// when it is an empty text, and the typed one steps in only if stock has no lotNo at all.
it.each([
  ['typed, while it waits', 'idle', { lotNo: 'typed', stock: { lotNo: 'older' } }, 'typed'],
  ['none, while it waits', 'idle', { stock: { lotNo: 'older' } }, ''],
  ['told at the adding', 'added', { lotNo: 'typed', stock: { lotNo: 'told' } }, 'told'],
  ['typed, when none was told', 'added', { lotNo: 'typed', stock: {} }, 'typed'],
  ['struck out at the adding', 'added', { lotNo: 'typed', stock: { lotNo: '' } }, ''],
  ['of goods that were missing', 'added', { negative: true }, 'N/A'],
])('the lot of a line: %s', (_, status, line, lotNo) => {
  expect(entry({ status, items: [line] }).items[0].lotNo).toBe(lotNo);
});

it('sums lines and goods receipts', () => {
  // The discount is per piece: 3 × (12.1 - 2) = 30.3. A line's own cost of 10 goes before the
  // unit's 99, the unit's 4 fills in where the line has none, and the half piece without any cost
  // adds 0 to sumCost.
  const entries = [
    entry({
      grandTotal: 0.1,
      items: [
        { quantity: 3, pricePerUnit: 12.1, discountPrice: 2, costPerUnit: 10, unit: { costPerUnit: 99 } },
        { quantity: 2, unit: { costPerUnit: 4 } },
      ],
    }),
    entry({ grandTotal: 0.2, items: [{ quantity: 0.5, pricePerUnit: 8 }] }),
    entry({ grandTotal: 1500 }),
  ];
  // A line without a price keeps an empty text for it, yet its total is 0 and can be summed.
  expect(entries[0].items).toMatchObject([{ total: 30.3 }, { total: 0, pricePerUnit: '' }]);
  // The receipt without lines still counts as one of the three, so the average is 1500.3 / 3.
  expect(goodsReceiptTotals(entries)).toEqual({
    numGoodsReceipts: 3,
    numItems: 3,
    sumQuantity: 5.5,
    sumCost: 38, // 3 × 10 + 2 × 4
    sumGrandTotal: 1500.3,
    minGoodsReceipt: 0.1,
    maxGoodsReceipt: 1500,
    avgGoodsReceipt: expect.closeTo(500.1, 6),
  });
});
