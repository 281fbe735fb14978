/*
 * Drives a till's purchasing screens through two scenarios: an order that turns into a goods
 * receipt and then into stock, and receipts and returns typed in by hand. Both begin with shop(),
 * whose four boxes against a minimum of five put the product on the shortage list. Page steps come
 * from the helper modules, while inCloud reads stored collections to check what lies behind the
 * page. Each scenario is one long chain: numbers and an address read early are checked or
 * revisited later, so a step cannot be moved on its own.
 */
import { expect, it } from 'vitest';
import { MAIN_BRANCH } from '../../contracts/rules';
import { toCounter } from '../catalogue/steps';
import { formLine, pickProducts, setLot, setPrice, setQuantity } from '../documents/form-steps';
import { tilesOf } from '../pos/steps';
import { BOX, NAME, inCloud, openStockTab, sectionOf, stockShop, totalsOf } from '../stock/steps';
import { Server, Till, previewedPdf } from '../support';
import { DIALOG, VIEW, beginPurchase, savePurchase, takeIn } from './steps';

const SUPPLIER = { _id: 'contacts:siam', type: 'contact', contactType: 'company', name: 'สยามเภสัช' };
const PICKER = 'sv-item-selector-modal';
/**
 * Taken from the clock, so that the expiry date typed below lies ahead whenever the test runs.
 */
const NEXT_YEAR = new Date().getFullYear() + 1;

/** A shop with four boxes in stock, which are too few. */
async function shop(): Promise<Till> {
  const till = await Till.newShop({ server: await Server.open() });
  // The supplier has to exist before a form is opened, because beginPurchase picks it by name.
  await till.write(SUPPLIER);
  await stockShop(till, [[BOX, { quantity: 4 }]], { min: 5 });
  return till;
}

const readPreview = async (till: Till): Promise<string> => (await previewedPdf(till)).text();

/**
 * Waits for a focused input, so it checks that the cursor landed in the dialog as well as what the
 * field holds.
 */
async function lotAtCursor(till: Till): Promise<string> {
  const field = await till.page.waitForSelector(`${DIALOG} input:focus`);
  return field!.evaluate(({ value }) => value);
}

const shortUnits = async (till: Till) =>
  (await inCloud<{ branch: { _id: string }; unitName: string }>(till, 'out_of_stocks'))
    .filter(({ branch }) => branch._id === MAIN_BRANCH)
    .map(({ unitName }) => unitName);

it('orders what runs out, and takes it into the stock in two lots', async () => {
  const till = await shop();
  // The shortage has to be listed before the form offers goods that are running out.
  await expect.poll(() => shortUnits(till)).toEqual([BOX.name]);
  await beginPurchase(till, 'ใบสั่งซื้อสินค้า', SUPPLIER.name);
  await till.press('สินค้าใกล้หมด', PICKER);
  await till.click(`${PICKER} sv-alert-selector-component [role=checkbox]`, NAME);
  await till.press('ยืนยัน', PICKER);
  // Five in the first lot and three in the second make 8 boxes: 560.00 on the receipt is 70 a box,
  // and 4 + 8 gives the 12 counted at the end.
  await setQuantity(till, 1, 5);
  await till.press('เพิ่มล็อตผลิต', formLine(1));
  await setQuantity(till, 2, 3);
  const orderNo = await savePurchase(till, 'เพิ่มใบสั่งซื้อสินค้า', SUPPLIER.name);

  // Run twice, since a cancelled receipt must leave the order free to issue another.
  const issue = async () => {
    await till.press('ออกใบรับสินค้า', VIEW);
    expect(await till.answer('ออกใบรับสินค้า')).toContain(orderNo);
    expect(await readPreview(till)).toContain('560.00');
  };
  const choose = async (deed: string) => {
    await till.press('เรียกดูใบรับสินค้า', VIEW);
    await till.press(deed, 'ion-action-sheet');
  };
  await issue();
  // While the order has a receipt, editing it is refused with a message.
  await till.press('แก้ไข', VIEW);
  expect(await till.answer('ตกลง')).toContain('จึงไม่อนุญาตให้แก้ไข');
  await choose('ยกเลิกใบรับสินค้า');
  await till.answer('ยกเลิกใบรับสินค้า');
  await issue();
  // Read before leaving the order, without the leading #, so that goTo can come back to it.
  const orderAddress = await till.page.evaluate(() => location.hash.slice(1));
  await choose('ไปยังหน้าใบรับสินค้า');

  await till.sees('รอการนำเข้าสต๊อกสินค้า', VIEW);
  const receiptNo = await till.text(`${VIEW} h1`);
  await till.press('นำเข้าสต๊อกสินค้า', VIEW);
  const row = (place: number) => `${DIALOG} tbody tr:nth-child(${place})`;
  await till.click(`${row(1)} ion-checkbox`);
  // The date is typed as digits, day first: 1 January 2020 has passed, so the first takeIn ends in
  // a toast asking to check the data. 31 December of next year is then accepted.
  await till.fill({
    [`${row(1)} .sv-input`]: 'AX1',
    [`${row(2)} .sv-input`]: 'AX2',
    [`${row(2)} td:last-child input`]: '01012020',
  });
  await takeIn(till);
  await till.sees('โปรดตรวจสอบข้อมูลให้ถูกต้อง', '#toast-container');
  await till.fill({ [`${row(2)} td:last-child input`]: `3112${NEXT_YEAR}` });
  await takeIn(till);
  await till.sees('บันทึกข้อมูลรายงาน ข.ย.9 สำเร็จ', '#toast-container');
  await till.sees('นำเข้าสำเร็จ', VIEW);
  // Once the goods are in stock, the receipt offers just closing and printing.
  await expect.poll(() => till.texts(`${VIEW} ion-button`)).toEqual(['ปิด', 'พิมพ์เอกสาร']);
  const registers = await inCloud<{ items: object[] }>(till, 'reports');
  // The first row alone was ticked, so the register holds AX1 with its 5 boxes and nothing of AX2.
  expect(registers.flatMap(({ items }) => items)).toMatchObject([{ lotNo: 'AX1', quantity: 5 }]);
  await expect.poll(() => shortUnits(till)).toEqual([]);

  await till.goTo(orderAddress);
  // The same cancellation worked before the goods were taken in; now it is refused.
  await choose('ยกเลิกใบรับสินค้า');
  expect(await till.answer('ตกลง')).toContain('จึงไม่อนุญาตให้ยกเลิก');

  await toCounter(till);
  // The word boundaries keep 112 or 120 from passing as 12.
  await expect.poll(async () => (await tilesOf(till, NAME)).find(tile => tile.includes(BOX.name))).toMatch(/\b12\b/);
  await openStockTab(till);
  await expect.poll(() => totalsOf(till)).toEqual(['0 เม็ด', '12 กล่อง']);
  expect(await till.text(sectionOf(BOX))).toMatch(/AX1.*AX2/s);
  await till.press('เรียกดูใบรับสินค้า', 'sv-item-stocks');
  expect(await readPreview(till)).toContain(receiptNo);
});

it('writes, changes and cancels a goods receipt by hand; writes, finds and prints a return', async () => {
  const till = await shop();
  await beginPurchase(till, 'ใบรับสินค้า', SUPPLIER.name);
  await pickProducts(till, NAME);
  await setLot(till, 1, { lotNo: 'B7' });
  const receiptNo = await savePurchase(till, 'เพิ่มใบรับสินค้า', SUPPLIER.name);
  await till.press('แก้ไขใบรับสินค้า', VIEW);
  await setPrice(till, 1, 55);
  // Saving a change must keep the document's number.
  expect(await savePurchase(till, 'แก้ไขใบรับสินค้า', SUPPLIER.name)).toBe(receiptNo);
  await till.sees('฿55.00', `${VIEW} .sv-total-grand`);
  await till.press('นำเข้าสต๊อกสินค้า', VIEW);
  expect(await lotAtCursor(till)).toBe('B7');
  await till.fill({ [`${DIALOG} input:focus`]: 'B8' });
  // Escape closes the dialog without taking anything in, yet the lot typed there is kept: opened
  // again, it shows B8.
  await till.key('Escape');
  await till.isGone(DIALOG);
  await till.press('นำเข้าสต๊อกสินค้า', VIEW);
  expect(await lotAtCursor(till)).toBe('B8');
  await till.key('Escape');
  await till.press('แก้ไขใบรับสินค้า', VIEW);
  await till.press('ยกเลิกเอกสาร');
  await till.answer('ยกเลิกใบรับสินค้า');
  await till.sees(`ยกเลิกใบรับสินค้า ${receiptNo} สำเร็จ`, '#toast-container');
  // The shop had one receipt, so its cancellation must leave the collection empty.
  expect(await inCloud(till, 'goods_receipts')).toEqual([]);

  await beginPurchase(till, 'ใบคืนสินค้า', SUPPLIER.name);
  await pickProducts(till, NAME);
  const returnNo = await savePurchase(till, 'เพิ่มใบคืนสินค้า', SUPPLIER.name);
  await till.press('ปิด', VIEW);
  const list = 'sv-document-list-frame .sv-page-list';
  // A search without a match comes first, so finding the return afterwards shows that the list
  // really follows the box.
  await till.fill({ [`${list} sv-search-box input`]: 'ไม่มี' });
  await till.sees('ไม่พบรายการใบคืนสินค้าที่ค้นหา', list);
  await till.fill({ [`${list} sv-search-box input`]: 'สยาม' });
  await till.press(returnNo, list);
  await till.press('พิมพ์เอกสาร', VIEW);
  await till.press('กระดาษ A4 สวยงาม', 'sv-print-options');
  const paper = await readPreview(till);
  for (const text of ['ใบคืนสินค้า', returnNo, SUPPLIER.name, NAME]) expect(paper).toContain(text);
});
