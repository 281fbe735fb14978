/*
 * Checks the rules of the counter without rendering a page: whether VAT is charged, how a sale
 * date relates to now, which promotion a line gets and what it takes off, and whether a held sale
 * survives being stored. The current time is passed in as an argument, so the date cases don't
 * depend on the day they run.
 */
import { describe, expect, it } from 'vitest';
import { PosItem, PriceType, type OpenReceiptEntry, type Receipt, promotionDiscount } from '../../core/documents';
import { fillModel } from '../../core/records';
import { getBillPrices } from '../../services/sale/bill-prices';
import { createItemPromotion, itemPromotionsOf, promotionOf } from './item-promotions';
import { dateStatus } from './sale-date';
import { shopRules } from './sale-settings';
import { freshReceipt, recalculate, restoreReceipt } from './slot-receipts';

// The till can switch VAT off but not on: the shop's own setting must be true as well. A till
// without a setting follows the shop.
it.each([
  ['a shop with VAT', true, undefined, true],
  ['switched off at this till', true, { hasVAT: false }, false],
  ['still on at a till of a shop that has given it up', false, { hasVAT: true }, false],
])('VAT: %s', (_, hasVAT, device, isCharged) => expect(shopRules({ hasVAT }, device).hasVAT).toBe(isCharged));

// Calendar days count, not hours: 23:30 and the following midnight are half an hour apart, yet the
// status is already forwards.
it.each([
  ['no day chosen, just after midnight', undefined, '2026-03-13T00:01', 'today'],
  ['tomorrow, half an hour before it begins', '2026-03-13T00:00', '2026-03-12T23:30', 'forwards'],
  ['tomorrow, once it has come', '2026-03-13T00:00', '2026-03-13T00:01', 'today'],
  ['yesterday', '2026-03-12T00:00', '2026-03-13T00:01', 'back'],
])('sale date: %s', (_, day, now, status) =>
  expect(dateStatus(day ? new Date(day) : undefined, new Date(now))).toBe(status),
);

describe('promotions', () => {
  const strip = { _id: 'items:a', unit: { name: 'แผง' } };
  const prices = [{ customerType: 'irregular_customer', discountedPrice: 9 }];
  // The order matters, as the first suitable promotion wins. The unticked one stands before the
  // discount and must be passed over, since its only price is deselected.
  const promotions = itemPromotionsOf([
    { _id: 'add-on', promotionType: 'add-on', items: [strip] },
    { _id: 'unticked', promotionType: 'discount', items: [{ ...strip, prices: [{ ...prices[0], selected: false }] }] },
    { _id: 'discount', promotionType: 'discount', items: [{ ...strip, prices }] },
    { _id: 'bundle', promotionType: 'bundle', items: [strip], data: [{ quantity: 3, percentage: 10 }] },
  ]);

  it.each([
    ['the first that changes the price', undefined, 'แผง', 'discount'],
    ['the one that the tile stands under', 'bundle', 'แผง', 'bundle'],
    ['the discount, also under an add-on', 'add-on', 'แผง', 'discount'],
    ['none for another unit', undefined, 'กล่อง', undefined],
  ])('applies %s', (_, under, unitName, applied) =>
    expect(promotionOf(promotions, { _id: 'items:a', promotion: { _id: under } }, unitName)?._id).toBe(applied),
  );

  const offer = (customerType: string, discountedPrice: number, selected = true) => ({
    customerType,
    discountedPrice,
    selected,
  });
  const [walkIn, left] = ['irregular_customer', false];

  // The buyer's type is grab and the shelf price 40. An entry of that type decides even when
  // deselected, so the first row gives 0 and not the walk-in's 10. Without one the walk-in entry
  // counts: 40 - 30 = 10, or 0 when that is deselected. Of two entries the first wins: 40 - 32 =
  // 8.
  it.each([
    ['a type that was left out, after the shelf price has risen', [offer(walkIn, 30), offer('grab', 35, left)], 0],
    ['a type without an entry, as a walk-in customer', [offer(walkIn, 30)], 10],
    ['the same, when walk-in customers were left out', [offer(walkIn, 35, left), offer('shopee', 30)], 0],
    ['the first of two entries', [offer('grab', 32), offer('grab', 20)], 8],
  ])('takes off 40 baht for %s', (_, prices, off) => {
    const promotion = createItemPromotion({ _id: 'discount', promotionType: 'discount' }, { prices });
    expect(promotionDiscount(promotion, { pricePerUnit: 40, quantity: 1 }, 'grab')?.discountPrice).toBe(off);
  });
});

it('brings a held sale back as the same receipt', () => {
  const rules = shopRules({ hasVAT: true, thaiBahtCalculation: true });
  const till = {
    user: { _id: 'contacts:owner' },
    branch: { _id: 'contacts:profile' },
    rules,
    billPrices: getBillPrices(),
  };
  const sale = freshReceipt({ ...till, discountKind: PriceType.PRICE }, 3);
  const drug = { _id: 'items:a', name: 'Tramadol', commonName: 'Tramadol', reports: ['report11'], manufacturer: 'GPO' };
  const price = { name: 'ส่ง', pricePerUnit: 38.35 };
  const item = fillModel(new PosItem(), { ...drug, pricePerUnit: 38.35, discountPrice: 2, isPriceLower: true });
  sale.addItem(item, 2.5, {
    unit: { name: 'แผง' },
    price,
    stock: { _id: 'lot' },
    content: { dosage: 2, hasUpdate: true },
  });
  sale.setTo({ _id: 'customers:1', name: 'สมพร', customerType: 'wholesale_customer' });
  Object.assign(sale, { refNo: 'A-1' }).billPrices[0].value = 7;
  // The discount counts per unit: (38.35 - 2) × 2.5 = 90.875, less the 7 on the bill is 83.875,
  // which is rounded to the 84 expected below.
  recalculate(sale);

  const { _id, index, refNo } = sale;
  const entry = { _id, index, refNo, to: sale.getTo(), items: sale.getItemData(), billPrices: sale.getBillPriceData() };
  // The trip through JSON leaves plain data without class instances or undefined fields, so
  // restoring has to rebuild the lines and not reuse them.
  const back = restoreReceipt(freshReceipt(till, 3), JSON.parse(JSON.stringify(entry)) as OpenReceiptEntry);
  const record = (receipt: Receipt) => receipt.prepareReceipt();
  expect(record(back)).toEqual(record(sale));
  // Equal records could both be wrong in the same way, so the total and two flags of the line are
  // checked by value.
  expect(back).toMatchObject({ grandTotal: 84, items: [{ isPriceLower: true, content: { hasUpdate: true } }] });
});
