/*
 * Creates promotions through their pages and then sells at the counter to see which price is
 * charged. The sales use two products with round stock, written by stock, and paidFor goes to the
 * counter, sells for exact cash and gives the stored total. The tests move back and forth between
 * the promotion pages and the counter, so each part starts by going to the page it needs.
 */
import { expect, it } from 'vitest';
import { toCounter } from '../catalogue/steps';
import { refuseCalls } from '../pos/pharmacy';
import { shelfProduct } from '../pos/shelf';
import { nextCustomer, payCash, ringUp, sell, totalOf } from '../pos/steps';
import { PrintQueue, Till } from '../support';
import {
  FORM,
  VIEW,
  createBundle,
  createDiscount,
  dragToTop,
  editPromotion,
  promotionNames,
  savePromotion,
  tierField,
  toPromotions,
} from './steps';

const [PARA, ZINC] = ['8850000002011', '8850000002028'];
const lots = [{ quantity: 100 }];

async function stock(till: Till): Promise<Till> {
  await till.write<{ _id: string }>(
    ...shelfProduct('para', 'Aa Para', [
      { name: 'แผง', barcode: PARA, sold: { irregular_customer: 35, wholesale_customer: 32 }, lots },
    ]),
    ...shelfProduct('zinc', 'Ab Zinc', [{ name: 'ขวด', barcode: ZINC, sold: { irregular_customer: 100 }, lots }]),
  );
  await till.reload();
  return till;
}

async function paidFor(till: Till, ...codes: string[]): Promise<unknown> {
  await toCounter(till);
  return (await sell(till, codes)).grandTotal;
}

it('sells at the price of the promotion that runs and stands first, and names it on the slip', async () => {
  const queue = await PrintQueue.open('slips');
  const till = await Till.demo({ queue });
  const papers = (await till.records('print:')).map(({ _id }) => _id).filter(id => id.endsWith('receipt'));
  const ids = [...new Set(['print:contacts:profile:receipt', ...papers])];
  // Written before stock, whose reload makes the page start with these settings as well.
  await till.write(...ids.map(_id => ({ _id, printer: { name: 'slips' }, isPrintAfterPaid: true })));
  await stock(till);
  await toPromotions(till);
  // Starts in seven days. At 10 it would be the cheapest price, so a total of 30 below also shows
  // that it does not run yet.
  await createDiscount(till, { name: 'Next week', product: 'Aa Para', price: 10, days: [7, 13] });
  await till.press('ปิด', VIEW);
  await createDiscount(till, { name: 'Para week', product: 'Aa Para', price: 30 });
  // 5 off 35 is 14.29%.
  expect(await till.texts(`${VIEW} tbody tr`)).toEqual([expect.stringMatching(/^1 Aa Para.*฿30.00 \(-14.29%\)$/)]);
  await till.press('ปิด', VIEW);
  await createDiscount(till, { name: 'Para day', product: 'Aa Para', price: 25 });
  // From its percentage, 28.57, the price would be 25.001.
  await editPromotion(till, 'Para day');
  await till.click('[data-customer-type=irregular_customer] input[name=discountedPercentage]');
  // Scanned while the percentage has the focus: the code must not end up in the field, nor may the
  // price be worked out anew from the rounded percentage.
  await till.scan(ZINC);
  await till.press('ยืนยัน', FORM);
  await till.sees('฿25.00 (-28.57%)', VIEW);

  await toCounter(till);
  await ringUp(till, PARA);
  // Para day would be cheaper at 25, but Para week stands first, and the order decides.
  await expect.poll(() => totalOf(till)).toBe('฿30.00');
  await payCash(till);
  const [slip] = await queue.take();
  expect(slip.text()).toMatch(/Para week\s+-5.00/);
  await nextCustomer(till);

  await toPromotions(till);
  await till.press('เรียงลำดับ');
  // Only the two promotions that run now can be rearranged; Next week is back in the list after
  // saving.
  await expect.poll(() => promotionNames(till)).toEqual(['Para week', 'Para day']);
  await dragToTop(till, 'Para day');
  await till.press('บันทึก', 'sv-promotion-page');
  await expect.poll(() => promotionNames(till)).toEqual(['Para day', 'Para week', 'Next week']);
  expect(await paidFor(till, PARA)).toBe(25);
});

it('makes, changes and deletes a bundle, and keeps the form when a change is not stored', async () => {
  const till = await stock(await Till.demo());
  await toPromotions(till);
  await createBundle(till, {
    name: 'Zinc pack',
    product: 'Ab Zinc',
    tiers: [
      [2, 5],
      [5, 10],
    ],
  });
  // Two bottles reach the first tier: 200 less 5% is 190.
  expect(await paidFor(till, ZINC, ZINC)).toBe(190);

  await toPromotions(till);
  await editPromotion(till, 'Zinc pack');
  await till.fill({ [tierField(1, 'discountedPercentage')]: '8' });
  till.savanto.expectErrors(/146\.004/);
  // Refuses just the write that carries the new percentage; the call without a pattern further
  // down lifts this.
  await refuseCalls(till, 'promotions:', '"percentage":8');
  await till.key('Enter');
  await till.sees('เกิดข้อผิดพลาด โปรดลองใหม่อีกครั้ง [146.004]');
  await refuseCalls(till);
  // Works only because the form is still open with the 8% in it. Two bottles then cost 200 less
  // 8%, which is 184.
  await savePromotion(till, 'Zinc pack');
  expect(await till.texts(`${VIEW} .tier b`)).toEqual(['2 ชิ้น', '8%', '5 ชิ้น', '10%']);
  expect(await paidFor(till, ZINC, ZINC)).toBe(184);

  await toPromotions(till);
  await editPromotion(till, 'Zinc pack');
  await till.press('ลบโปรโมชั่น', FORM);
  await till.answer('ลบโปรโมชั่น');
  await till.sees('ยังไม่พบรายการโปรโมชั่น');
  expect(await paidFor(till, ZINC, ZINC)).toBe(200);
});
