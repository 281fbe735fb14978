/*
 * Follows stock lots of one product, kept in tablets and in boxes of ten, through the dialogs of
 * its stock tab. Results are compared across the tab, the history, the cloud's movements, the
 * counter's tiles and the notification bell. Changes reach a second till and the cloud with a
 * delay, so those checks poll. Within a test each step starts from the quantity the one before has
 * left.
 */
import { expect, it } from 'vitest';
import { MAIN_BRANCH, type StockLot } from '../../contracts/rules';
import { sell, tilesOf } from '../pos/steps';
import { Server } from '../support/server';
import { Till } from '../support/till';
import {
  BOX,
  NAME,
  SECOND_BRANCH,
  STOCK_TAB,
  TABLET,
  chooseSecondBranch,
  done,
  fillLot,
  inCloud,
  keyIn,
  openStockTab,
  sectionOf,
  stockShop,
  totalsOf,
  typeLot,
} from './steps';

const DAY = 24 * 60 * 60 * 1000;

it('adds, adjusts and moves a lot: tab, history, stock card and counter agree, on a second till too', async () => {
  const server = await Server.open();
  const till = await Till.newShop({ server });
  await stockShop(till);
  const second = await Till.join({ server });
  await openStockTab(second);
  await openStockTab(till);
  // Tablets come first and stay at 0 throughout, as this test moves boxes alone.
  const bothHave = async (boxes: number) => {
    for (const one of [till, second]) await expect.poll(() => totalsOf(one)).toEqual(['0 เม็ด', `${boxes} กล่อง`]);
  };

  await typeLot(till, BOX, { addedQuantity: '5', pricePerUnit: '60', lotNo: 'AX26' });
  await till.key('Enter');
  // A box costs 7 baht for each of its 10 tablets, so 70, and a price of 60 has to be confirmed.
  expect(await till.answer('ยืนยันการตั้งราคาขายนี้')).toContain('฿60.00 ต่ำกว่าต้นทุนต่อหน่วย ฿70.00');
  await done(till, 'เพิ่มสต๊อกสำเร็จ');
  await bothHave(5);

  await till.press('ปรับ/ย้ายสต๊อก');
  await till.press('ปรับเพิ่ม/ลดสต๊อก');
  await keyIn(till, '6');
  // The first Enter, inside `keyIn`, closes the keypad, and this one submits the dialog. Taking 6
  // from a stock of 5 is refused, and the dialog stays open with 6 on its button.
  await till.key('Enter');
  await till.sees('สต๊อกคงเหลือต้องไม่เกิน 5 กล่อง', '#toast-container');
  await till.click('sv-item-quantity button', '6x');
  await keyIn(till, '3');
  await till.key('Enter');
  await done(till, 'ปรับสต๊อกสำเร็จ');
  // The number typed is what remains, not what is taken away: 5 boxes become 3.
  await bothHave(3);

  await till.press('ปรับ/ย้ายสต๊อก');
  await till.press('ย้ายสต๊อกระหว่างสาขา');
  await till.click('sv-item-quantity button', '3x');
  await keyIn(till, '1');
  await till.press('สาขาปลายทาง');
  await chooseSecondBranch(till);
  await till.click('.lot-submit');
  expect(await till.answer('ย้ายสต๊อก')).toContain('ไปยังสาขา สาขาตลาด เป็นจำนวน 1 กล่อง');
  await done(till, 'ย้ายสต๊อกสำเร็จ');
  // Here the number typed is what moves: 1 of 3 leaves, and 2 remain.
  await bothHave(2);

  await till.click('.sv-floating');
  await chooseSecondBranch(till);
  // The moved box keeps its lot number and its price of 60 baht in the other branch.
  await expect.poll(() => till.text(sectionOf(BOX))).toMatch(/คงเหลือทั้งหมด 1 กล่อง.*AX26.*฿60.00 1x 1x/);

  type Movement = { movementType: string; quantity: number; branchId: string };
  const card = await inCloud<Movement>(till, 'inventory_movements');
  // Movements are signed differences: 5 - 2 - 1 leaves the 2 boxes of the main branch, and the
  // other has 1. They are sorted because the query's order is not relied on.
  expect(card.map(line => `${line.movementType} ${line.quantity} ${line.branchId}`).sort()).toEqual([
    `adjustment_out -2 ${MAIN_BRANCH}`,
    `direct_stock_in 5 ${MAIN_BRANCH}`,
    `transfer_in 1 ${SECOND_BRANCH._id}`,
    `transfer_out -1 ${MAIN_BRANCH}`,
  ]);
  await second.press('ประวัติ', '.sv-tabs');
  for (const title of ['เพิ่มสต๊อกสินค้า', 'ปรับสต๊อกสินค้า', 'ย้ายสต๊อกออก']) await second.sees(title, 'table');
  for (const one of [till, second]) {
    await one.click('#pos-button');
    await expect.poll(() => tilesOf(one, BOX.name)).toEqual([expect.stringMatching(/ 2 กล่อง$/)]);
  }
});

it('unpacks a box for tablets sold beyond the stock, and corrects an expired lot of six and a half', async () => {
  const till = await Till.newShop();
  const expiredDate = new Date(Date.now() - 30 * DAY).toISOString();
  // The lot's own 6.5 replaces the added quantity that `stockShop` would otherwise copy from the
  // quantity of 2.
  await stockShop(till, [[BOX, { quantity: 2, addedQuantity: 6.5, expiredDate }]]);
  await sell(till, [TABLET.barcode, TABLET.barcode, TABLET.barcode]);
  await openStockTab(till);
  await till.sees('ขายก่อน', sectionOf(TABLET));
  // No tablet was in stock, so three sales leave -3 and do not open a box by themselves.
  expect(await totalsOf(till)).toEqual(['-3 เม็ด', '2 กล่อง']);
  await till.press('ปรับสต๊อก', sectionOf(TABLET));
  await till.press('แกะ/รวมจากหน่วยนับอื่น');
  await done(till, 'แกะ/รวมจากหน่วยนับอื่นสำเร็จ');
  // One box gives 10 tablets: -3 + 10 is 7, and one of the two boxes is left.
  expect(await totalsOf(till)).toEqual(['7 เม็ด', '1 กล่อง']);

  await till.press('แก้ไข', sectionOf(BOX));
  // The date field is entered and left without a change. The expiry must keep its exact time, and
  // the added 6.5 must not block the form.
  await till.click('[formcontrolname=expiredDate] input');
  await fillLot(till, { lotNo: 'B7' });
  await till.key('Enter');
  await done(till, 'แก้ไขสต๊อกสำเร็จ');
  const boxes = (await till.records<StockLot>('inventory_stocks:')).filter(lot => lot.unitId === BOX._id);
  expect(boxes).toMatchObject([{ lotNo: 'B7', quantity: 1, addedQuantity: 6.5, expiredDate }]);
});

it('rings the bell for a unit that runs low and once for a lot that expires', async () => {
  let till = await Till.newShop();
  const expiredDate = new Date(Date.now() + 30 * DAY).toISOString();
  // The lot expires in 30 days, within the product's notice of 90, so the bell shows 1 before
  // anything is sold.
  await stockShop(till, [[BOX, { quantity: 4, expiredDate }]], { min: 3 });
  // Reads the variable on each call, so it follows the till that the restart puts there.
  const bell = () => till.text('#notification-button');
  await expect.poll(bell).toBe('1');
  await sell(till, [BOX.barcode]);
  // Selling one of 4 boxes leaves 3, which equals the minimum and already counts as low.
  await expect.poll(bell).toBe('2');

  await till.click('#notification-button');
  await till.press(`${NAME} (กล่อง) ใกล้หมดแล้ว`);
  await till.reaches(STOCK_TAB);
  await expect.poll(() => totalsOf(till)).toEqual(['0 เม็ด', '3 กล่อง']);
  // Opening the notification marks it as read, so the count falls from 2 to 1.
  await expect.poll(bell).toBe('1');
  // Ten more boxes make 13, well above the minimum, which takes the main branch off the cloud's
  // list.
  await typeLot(till, BOX, { addedQuantity: '10' });
  await till.key('Enter');
  await done(till, 'เพิ่มสต๊อกสำเร็จ');
  // The other branch has none at all.
  await expect.poll(() => inCloud(till, 'out_of_stocks')).toMatchObject([{ branch: { _id: SECOND_BRANCH._id } }]);

  // Without its stamp the till examines the stock again, as another one would.
  const stamp = `out_of_stocks_and_expired_date_stocks_${MAIN_BRANCH}`;
  await till.page.evaluate(key => localStorage.removeItem(key), stamp);
  till = await till.restart();
  // The stamp's return shows that the examination has finished. Reading the list sooner could miss
  // a notification it adds.
  await till.page.waitForFunction(key => localStorage.getItem(key), {}, stamp);
  await till.click('#notification-button');
  await till.press('ดูทั้งหมด');
  // Still two entries: the second examination has not announced the expiring lot again.
  await expect.poll(() => till.texts('sv-notification-page .sv-row b')).toEqual(['สินค้าใกล้หมด', 'สินค้าใกล้หมดอายุ']);
  await till.press('ทำเครื่องหมายอ่านทั้งหมด');
  await expect.poll(bell).toBe('');
});
