/*
 * Follows products between the catalogue's forms, the counter and the server, as a user would
 * through the window. The first test builds one product with two units and two prices for the
 * larger one, and sells it to see which price applies. The second changes and deletes parts of
 * sample products and checks the stored records beside the screen. The third enters a product
 * while the server is down and looks for it on another till. Each test opens its own till, but the
 * steps within a test build on one another.
 */
import { expect, it } from 'vitest';
import type { ItemRecord, StockLot } from '../../contracts/rules';
import { chooseBuyer, nextCustomer, payCash, ringUp, sell, tilesOf, totalOf } from '../pos/steps';
import { Server, Till } from '../support';
import { ROWS, VIEW, choose, fillForm, openProduct, saveDialog, toCounter, valueOf } from './steps';

// The form stores the box's code in capitals and with its blank; the counter must find it all the same.
const [STRIP, BOX] = ['8850000000017', 'para 500-x12'];
const [PRODUCT, UNIT, PRICE] = ['sv-item-form', 'sv-item-unit-form', 'sv-item-price-form'];
const WHOLESALER = { _id: 'customers:clinic', type: 'customer', name: 'Clinic', customerType: 'wholesale_customer' };

it('takes a product from its form to the counter, with a second unit and a wholesale price', async () => {
  const till = await Till.newShop();
  await till.write(WHOLESALER);
  await till.click('#inventory-button');
  await till.click('.sv-card', 'เพิ่มสินค้าใหม่');
  await fillForm(till, PRODUCT, { unitName: 'แผง', pricePerUnit: '35', displayName: 'Para 500' });
  // The scan finds its field, and its Enter saves nothing.
  await till.scan(STRIP, 'th');
  await expect.poll(() => valueOf(till, PRODUCT, 'barcode')).toBe(STRIP);
  // The scanned digits must not have landed in the name.
  expect(await valueOf(till, PRODUCT, 'displayName')).toBe('Para 500');
  await till.press('ยืนยัน');
  await till.sees('Para 500', `${VIEW} h1`);

  await till.press('หน่วยนับ', '.sv-tabs');
  await till.press('เพิ่มหน่วยนับใหม่');
  // One box holds 12 strips; its cost is first set far above its price of 400 on purpose.
  await fillForm(till, UNIT, { unitName: 'กล่อง', contains: '12', pricePerUnit: '400', costPerUnit: '1400' });
  await till.scan(BOX);
  await till.press('เพิ่มใหม่', 'ion-modal');
  // A cost of 1,400 against a price of 400 brings up a message that names the cost; once it is
  // 300, the form can be saved.
  expect(await till.answer('ปิด')).toContain('฿1,400.00');
  await fillForm(till, UNIT, { costPerUnit: '300' });
  await saveDialog(till);
  await till.sees('12 แผง : 1 กล่อง', VIEW);

  await till.press('ราคาขาย', '.sv-tabs');
  // The second section belongs to the second unit, so the wholesale price is for the box and not
  // for the strip.
  await till.press('เพิ่มราคาขายใหม่', 'sv-item-prices section:nth-of-type(2)');
  await choose(till, 'customerType', 'ลูกค้าขายส่ง');
  await fillForm(till, PRICE, { pricePerUnit: '380' });
  await saveDialog(till);
  await till.sees('฿380.00', VIEW);

  await toCounter(till);
  await expect.poll(() => tilesOf(till, 'กล่อง')).toEqual([expect.stringContaining('฿400.00')]);
  // Without a chosen buyer the strip goes for its ordinary price.
  expect(await sell(till, [STRIP])).toMatchObject({ grandTotal: 35 });
  await chooseBuyer(till, 'Clinic');
  await ringUp(till, BOX);
  // The same box costs 400 for others; the buyer's type matches the wholesale price of 380.
  await expect.poll(() => totalOf(till)).toBe('฿380.00');
  await payCash(till);
  await nextCustomer(till);

  await openProduct(till, 'Para 500', 'ราคาขาย');
  // The price added last stands in the last row, so this opens the wholesale price and leaves the
  // ordinary one.
  await till.click('sv-item-prices section:nth-of-type(2) tbody:last-child .sv-link');
  await till.press('ลบราคาขาย', 'ion-modal');
  await till.answer('ลบราคาขาย');
  await till.noLongerSees('฿380.00', VIEW);
  await till.press('ประวัติ', '.sv-tabs');
  // The history must still tell of the price after it has been deleted.
  await till.sees('ลูกค้าขายส่ง ฿380 ของหน่วยนับ กล่อง', VIEW);
  await till.sees('฿35.00', 'sv-item-histories');

  await toCounter(till);
  // The sale before has ended, so the buyer is chosen again; with the wholesale price gone the box
  // falls back to 400.
  await chooseBuyer(till, 'Clinic');
  await ringUp(till, BOX);
  await expect.poll(() => totalOf(till)).toBe('฿400.00');
});

it('keeps lots with their unit, asks before losing anything, and shows only the product that is named', async () => {
  const till = await Till.demo();
  const products = await till.records<Required<ItemRecord>>('items:');
  // Reads the records anew at each call, so the same question shows the state before and after a
  // change.
  const lotsOf = async (unitId?: string) =>
    (await till.records<StockLot>('inventory_stocks:')).filter(lot => lot.unitId === unitId);
  // Two units are needed: the second is renamed and then deleted, and the first remains.
  const product = products.find(({ units }) => units.length === 2)!;
  const other = products.find(({ _id }) => _id !== product._id)!;
  const box = product.units[1]._id;
  // Without lots here, the later check that they are gone would prove nothing.
  expect(await lotsOf(box)).not.toEqual([]);

  await openProduct(till, other.name);
  // Another product is open already, so the address must replace it and not leave its name in the
  // heading.
  await till.goTo(`/inventory/view/${product._id}/units`);
  await till.sees(product.name, `${VIEW} h1`);
  await till.click('sv-item-units .unit-1 td:first-child .sv-link');
  await fillForm(till, UNIT, { unitName: 'ลังเล็ก', shelf: 'A1' });
  await saveDialog(till);
  await till.sees('ลังเล็ก', VIEW);
  // Each lot carries the name of its unit, so renaming the unit has to reach all of its lots; the
  // set shows that no old name is left.
  expect(new Set((await lotsOf(box)).map(({ unitName }) => unitName))).toEqual(new Set(['ลังเล็ก']));

  await till.click('sv-item-units .unit-1 td:first-child .sv-link');
  await till.press('ลบหน่วยนับ', 'ion-modal');
  await till.answer('ลบหน่วยนับ');
  // The second question warns that the stock in this unit goes too, and only after this answer is
  // the unit deleted.
  expect(await till.answer('ลบหน่วยนับ')).toContain('สต๊อกสินค้าที่อยู่ในหน่วยนับนี้จะถูกลบทั้งหมด');
  await till.noLongerSees('ลังเล็ก', VIEW);
  expect(await lotsOf(box)).toEqual([]);

  // The sample prices bear no mark that they are the default ones.
  await till.press('ราคาขาย', '.sv-tabs');
  await till.click('sv-item-prices tbody .sv-link');
  await till.press('ลบราคาขาย', 'ion-modal');
  expect(await till.answer('ตกลง')).toContain('ไม่สามารถลบราคาขาย');
  await till.press('ปิด', 'ion-modal');

  await till.press('ข้อมูลทั่วไป', '.sv-tabs');
  await till.press('แก้ไข', VIEW);
  await fillForm(till, PRODUCT, { displayName: other.name });
  await till.key('Enter');
  await till.sees('ชื่อสินค้าซ้ำกับที่มีในระบบ');
  // Leaving with unsaved entries is held up by a question; closing it keeps the form and what was
  // typed, here the refused duplicate name.
  await till.click('#pos-button');
  await till.answer('ปิด');
  expect(await valueOf(till, PRODUCT, 'displayName')).toBe(other.name);
  await till.press('ปิด', 'sv-page-bar');
  // This time the question is answered with leaving unsaved, so the product keeps its old name.
  await till.answer('ยืนยันที่จะไม่บันทึก');

  await till.press('ปิด', VIEW);
  await till.click('.sv-card', 'ลบสินค้า');
  await till.click(ROWS, other.name);
  await till.press('ลบสินค้าที่เลือก');
  await till.answer('ลบสินค้า');
  await till.sees('DELETED', ROWS);
  // One product fewer than at the start: deleting a unit earlier removed no product, and this
  // deletion took only the chosen one.
  expect(await till.records('items:')).toHaveLength(products.length - 1);
});

it('brings what was entered offline to the other till', async () => {
  const server = await Server.open();
  const till = await Till.newShop({ server });
  // The till learns that the server is gone from the first question that isn't answered.
  till.savanto.expectErrors(/The server cannot be reached/);
  await server.stop();
  await till.goTo('/inventory/create');
  await fillForm(till, PRODUCT, { displayName: 'Zinc 15', unitName: 'ขวด', pricePerUnit: '90' });
  await till.key('Enter');
  await till.press('แก้ไข', VIEW);
  // A second change to the same product while offline: the other till must end up with 25, not
  // with the 15 entered first.
  await fillForm(till, PRODUCT, { displayName: 'Zinc 25' });
  await till.key('Enter');
  await till.sees('Zinc 25', `${VIEW} h1`);
  await till.sees('UPDATED', ROWS);

  await till.press('ประวัติ', '.sv-tabs');
  await till.sees('โหมดออฟไลน์', VIEW);
  await server.start();
  // The server has all of it once it can tell the product's history.
  await till.sees('แก้ไขข้อมูลทั่วไป', 'sv-item-histories');
  // The first till is stopped before the second joins, so the product can only come from the
  // server.
  await till.savanto.stop();
  const second = await Till.join({ server });
  await expect.poll(() => tilesOf(second, 'Zinc 25')).toEqual([expect.stringContaining('฿90.00')]);
});
