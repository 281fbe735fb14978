/*
 * Drives the drug registers end to end in a test shop: goods are received, sold, cancelled and
 * restored through the real services, and the sheets are then read back through ReportServices.
 * The helpers build one goods receipt with lots A and B and sales on chosen days of May 2026, and
 * linesOf turns a sheet into short strings, so a test can compare whole lists, order included. The
 * tests share the variable shop. Each one must open its own, for it is closed after every test.
 */
import { firstValueFrom } from 'rxjs';
import { afterEach, expect, it } from 'vitest';
import { keyOf } from '../../../contracts/rules';
import { openTestShop, type TestShop } from '../../testing';
import { BOX, branch, paid, sell, stocked, type Product } from '../../testing/counter';
import { TradeDocumentServices, documentModel } from '../documents';
import { GoodsReceiptServices, stockLines } from '../purchasing';
import { ReceiptServices, Settlement } from '../sale';
import { ReportServices } from '.';

let shop: TestShop;
afterEach(() => shop.close());

const CONTROLLED = { reports: ['report9', 'report10'] };
/**
 * Months count from 0 here, so 4 is May. Five o'clock UTC is noon at UTC+7, far enough from
 * midnight that the day is the same in both.
 */
const may = (day: number) => new Date(Date.UTC(2026, 4, day, 5));

/**
 * The buyer hands over 1000 in cash whatever the quantity. paidAt is what places the sale on a day
 * of the register, not the moment at which the test runs.
 */
function sale(item: Product, quantity: number, name: string, paidAt: Date) {
  const receipt = paid([[item, quantity]], { _id: `customers:${name}`, name });
  receipt.pay(1000, { cash: 1000 }, false, { paidAt });
  return receipt;
}

const monthsOf = (slug: string, year = '2026', of = branch) =>
  shop.get(ReportServices).getReportsByYear(of, slug, year);

/**
 * Reads the first month of 2026 alone, which is enough while a test keeps its sales in May. With
 * no month at all the destructuring throws. The trim takes off the space that an empty status
 * leaves at the end.
 */
async function linesOf(slug: string): Promise<string[]> {
  const [{ _id }] = await monthsOf(slug);
  const { items } = await shop.get(ReportServices).getReport(_id, slug);
  return items.map(({ to, quantity, lotNo, stock, status }) =>
    `${to.name}: ${quantity} of ${stock?.addedQuantity} ${lotNo} ${status}`.trim(),
  );
}

/** Four boxes of lot A and six of lot B. */
async function receive(item: Product): Promise<void> {
  // The draft calls both lots "ordered". The names A and B come with the entries at the adding,
  // and they are what the registers must show.
  const items = [4, 6].map(quantity => ({ ...item, unit: BOX, quantity, pricePerUnit: 70, lotNo: 'ordered' }));
  const draft = documentModel('goodsReceipt', { documentNo: 'GR1', date: may(1).toISOString(), branch, items });
  const document = await shop.get(TradeDocumentServices).create('goodsReceipt', draft);
  const entries = ['A', 'B'].map(lotNo => ({ isRegistered: true, lotNo, manufacturedDate: '', expiredDate: '' }));
  const service = shop.get(GoodsReceiptServices);
  // The document is dated 1 May but the goods go in on 2 May, and the register has to give the
  // second date as that of the delivery.
  await service.addToInventory(document, undefined, branch, stockLines(document, entries), may(2).toISOString());
  // The report is asked for twice on purpose: the purchase register must still have one line for
  // each lot.
  for (let press = 0; press < 2; press++) await service.generateReportFromGoodsReceipt([document._id]);
}

it('holds what was bought and sold, once and in the order of days, as the stock card has it', async () => {
  shop = await openTestShop();
  const receipts = shop.get(ReceiptServices);
  const item = await stocked(shop, [], CONTROLLED);
  await receive(item);
  // Lot A is used up before B. Anan takes 1 of A's 4, Busaba's 5 are the remaining 3 of A and 2 of
  // B, and Chai's 2 then come from B.
  const regretted = await firstValueFrom(receipts.getReceiptByOnline(await sell(shop, sale(item, 1, 'Anan', may(20)))));
  await sell(shop, sale(item, 5, 'Busaba', may(21)));
  await shop.goOffline();
  await sell(shop, sale(item, 2, 'Chai', may(10)), 'offline');
  // The offline sale is settled with deliveries at 3, and its line must still stand on the sheet
  // just once.
  shop.network.deliveries = 3;
  await shop.goOnline();
  await shop.get(Settlement).settle();
  shop.network.deliveries = 1;

  // Chai paid on 10 May and comes first, although that sale was made last and reached the server
  // late.
  const sold = (status = '') => ['Chai: 2 of 6 B', `Anan: 1 of 4 A${status}`, 'Busaba: 3 of 4 A', 'Busaba: 2 of 6 B'];
  // Cancelling leaves the line in its place and marks it as deleted; restoring takes the mark off
  // again. Neither may add a line or move one.
  await receipts.cancel(regretted, 'canceled_and_return');
  expect(await linesOf('report10')).toEqual(sold(' deleted'));
  await receipts.restore(regretted);
  expect(await linesOf('report10')).toEqual(sold());
  expect(await linesOf('report9')).toEqual([`${branch.name}: 4 of 4 A`, `${branch.name}: 6 of 6 B`]);
  const card = await shop.dbCloud.getDataListOnCloud<{ quantity: number }>('inventory_movements', []);
  // Cancelling and restoring must even out on the stock card: 10 received less 8 sold leaves 2.
  expect(card.data.reduce((sum, { quantity }) => sum + quantity, 0)).toBe(4 + 6 - (2 + 1 + 3 + 2));
});

it('keeps returned goods on the sheet of their delivery, and gives no lot to what was sold beyond the stock', async () => {
  shop = await openTestShop();
  const receipts = shop.get(ReceiptServices);
  const item = await stocked(shop, [], CONTROLLED);
  await receive(item);
  // The first two sales give their 4 boxes back to lot A, so the next sale finds A full again. The
  // third returns nothing and leaves A empty.
  for (const status of ['canceled_and_return', 'canceled_and_return', 'canceled_and_no_return'] as const) {
    const id = await sell(shop, sale(item, 4, 'Anan', may(20)));
    await receipts.cancel(await firstValueFrom(receipts.getReceiptByOnline(id)), status);
  }
  // Of these 7, lot B can give 6. The last one has no lot, and its line carries stock null instead
  // of a borrowed lot number.
  await sell(shop, sale(item, 7, 'Busaba', may(21)));

  const [{ _id }] = await monthsOf('report10');
  const { items } = await shop.get(ReportServices).getReport(_id, 'report10');
  const delivery = { date: may(2).toISOString(), goodsReceipt: { documentNo: 'GR1' } };
  const regretted = { quantity: 4, status: 'deleted', stock: { ...delivery, lotNo: 'A', addedQuantity: 4 } };
  expect(items).toMatchObject([
    ...[regretted, regretted, regretted],
    { quantity: 6, status: '', stock: { ...delivery, lotNo: 'B', addedQuantity: 6 } },
    { quantity: 1, status: '', lotNo: '', stock: null },
  ]);
});

it('lists the months of the shop’s year, of one branch and one register', async () => {
  shop = await openTestShop();
  const item = await stocked(shop, [9], CONTROLLED);
  // At UTC+7 these are 23:59 on 31 December 2025, midnight on 1 January 2026 and 23:59 on 31
  // December 2026. One minute thus parts the first two sales into different years.
  for (const time of ['2025-12-31T16:59:00Z', '2025-12-31T17:00:00Z', '2026-12-31T16:59:00Z'])
    await sell(shop, sale(item, 1, 'Anan', new Date(time)));
  expect((await monthsOf('report10')).map(({ name }) => name)).toEqual(['ข.ย.10 ธันวาคม 2026', 'ข.ย.10 มกราคม 2026']);
  expect(await monthsOf('report10', '2025')).toMatchObject([{ timeFormat: '202512' }]);
  expect(await monthsOf('report11')).toEqual([]);
  expect(await monthsOf('report10', '2026', { ...branch, _id: 'contacts:second' })).toEqual([]);
});

it('gives a register with its latest days, and none that has a gap or is another one', async () => {
  shop = await openTestShop();
  const service = shop.get(ReportServices);
  const item = await stocked(shop, [9], CONTROLLED);
  await sell(shop, sale(item, 1, 'Anan', may(3)));
  // The list is taken before Busaba's sale. The report below must have both sales all the same,
  // because getReport reads the month's entry anew.
  const [{ _id, list }] = await monthsOf('report10');
  await sell(shop, sale(item, 1, 'Busaba', may(4)));
  expect((await service.getReport(_id, 'report10')).items).toHaveLength(2);
  await expect(service.getReport(_id, 'report11')).rejects.toThrow('no register');
  // One deleted record is enough to have the whole report refused, rather than printed with a day
  // left out.
  await shop.dbCloud.deleteDocs([shop.dbCloud.getDocRef('reports', keyOf(list[1]))]);
  await expect(service.getReport(_id, 'report10')).rejects.toThrow('missing');
});

it('keeps the registers of a demo account, whose sales no server knows', async () => {
  shop = await openTestShop({ guest: true });
  const item = await stocked(shop, [], CONTROLLED);
  await receive(item);
  await sell(shop, sale(item, 5, 'Busaba', may(21)));
  await sell(shop, sale(item, 1, 'Chai', may(10)));
  // A guest's sales register is worked out from the receipts on the computer, so it has to sort by
  // payment and split by lot as the server's does. Busaba bought first and got A's 4 and 1 of B.
  expect(await linesOf('report10')).toEqual(['Chai: 1 of 6 B', 'Busaba: 4 of 4 A', 'Busaba: 1 of 6 B']);
  expect(await linesOf('report9')).toHaveLength(2);
  expect(await monthsOf('report10', '2025')).toEqual([]);
});
