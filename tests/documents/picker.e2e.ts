/*
 * Fills a purchase return from the product picker, which offers expiring lots and the lines of
 * purchase orders. The stock and the order are put in place first, then lines are picked, changed,
 * saved and read back from the cloud. The last part stops and restarts the server under an open
 * picker.
 */
import { addDays } from 'date-fns';
import { expect, it } from 'vitest';
import { MAIN_BRANCH, collectionOf, keyOf } from '../../contracts/rules';
import { BOX, ITEM, NAME, TABLET, inCloud, stockShop } from '../stock/steps';
import { Server, Till } from '../support';

const PICKER = 'sv-item-selector-modal';
/**
 * Tabs that aren't shown stay in the page as hidden, so their rows must be left out.
 */
const ROW = `${PICKER} .tab:not([hidden]) [role=checkbox]`;
const ORDER = 'purchase_orders:2026-05-04T03:00:00.000Z';

const lot = (lotNo: string, quantity: number) => ({ lotNo, quantity, expiredDate: addDays(new Date(), 9).toJSON() });

it('takes a unit from one place at a time: an expiring lot, or an order at its price', async () => {
  const server = await Server.open();
  const till = await Till.newShop({ server });
  await stockShop(till, [
    [BOX, lot('LOT-A', 2)],
    [BOX, lot('LOT-B', 3)],
  ]);
  const items = [BOX, TABLET].map(unit => ({ _id: ITEM, displayName: NAME, unit, quantity: 40, pricePerUnit: 6 }));
  const fields = { _id: ORDER, documentNo: '260504-ORDER001', branch: { _id: MAIN_BRANCH }, items };
  const write = { collection: collectionOf(ORDER), key: keyOf(ORDER), kind: 'set', fields };
  await till.savanto.call('cloud', 'commit', till.account, [write], true);
  // The lots reach the cloud some time after the stocking, and the picker would be opened too
  // early without this wait.
  await expect.poll(async () => (await inCloud(till, 'expired_date_stocks')).length).toBeGreaterThanOrEqual(2);

  await till.goTo('/database/purchase_return_order/create');
  await till.press('เพิ่มสินค้า', 'sv-page-bar');
  await till.press('สินค้าหมดอายุ', PICKER);
  await till.click(ROW, 'LOT-A');
  await till.sees('LOT-B', `${ROW}[aria-disabled=true]`);
  await till.press('ใบสั่งซื้อสินค้า', PICKER);
  await till.fill({ 'sv-document-selector-component input': 'order001' });
  await till.click(ROW, fields.documentNo);
  // The box is already taken from LOT-A, so the order can give its tablets but not its boxes.
  await till.sees(BOX.barcode, `${ROW}[aria-disabled=true]`);
  await till.press('ยืนยัน', PICKER);
  // The 40 tablets at 6 make 240, which leaves 140 for the two boxes of LOT-A.
  await till.sees('฿380.00', '.sv-total-grand');

  // A double click on the picker's button ends on the form's, which lies beneath it.
  await till.isGone(PICKER);
  const save = await (await till.page.$('sv-page-bar > ion-button:last-child'))!.clickablePoint();
  const session = await till.page.createCDPSession();
  // A clickCount of 2 marks this as the second half of a double click. Had it saved the form, the
  // next press would find no picker to open.
  for (const type of ['mousePressed', 'mouseReleased'] as const)
    await session.send('Input.dispatchMouseEvent', { type, ...save, button: 'left', clickCount: 2 });

  await till.press('เพิ่มสินค้า', 'sv-page-bar');
  await till.press('สินค้าหมดอายุ', PICKER);
  // A second click on LOT-A gives it up, and that frees LOT-B, which was disabled before.
  await till.click(ROW, 'LOT-A');
  await till.click(ROW, 'LOT-B');
  await till.press('ยืนยัน', PICKER);
  await till.press('เพิ่มใบคืนสินค้า', 'sv-page-bar');
  await till.sees('LOT-B', 'sv-item-table-component');
  const lines = [
    { _id: ITEM, unitName: TABLET.name, quantity: 40, pricePerUnit: 6 },
    { _id: ITEM, unitName: BOX.name, quantity: 3, pricePerUnit: BOX.costPerUnit, lotNo: 'LOT-B' },
  ];
  // The array must match in length too, so a second document from a stray save would fail here.
  expect(await inCloud(till, 'purchase_return_order')).toMatchObject([{ items: lines }]);

  await server.stop();
  await till.sees('Offline Mode', '.sv-page-list');
  await till.goTo('/database/purchase_return_order/create');
  await till.press('เพิ่มสินค้า', 'sv-page-bar');
  await till.press('สินค้าหมดอายุ', PICKER);
  await till.sees('Offline Mode', PICKER);
  // Nothing is pressed after the restart: the open picker has to load its rows by itself.
  await server.start();
  await till.sees('LOT-A', ROW);
});
