/*
 * Follows two sales through the receipt pages: reprinting, correcting cost and remark, cancelling,
 * and restoring. The first till does the sales and corrections; a second one joins the same server
 * later and must find the results there, so everything has to be sent before it joins. Slips and
 * labels are read from a print queue, A4 pages from the preview, and the export from a saved CSV
 * file. The Paracetamol stock serves as the running check, going from 98 to 100 on cancelling and
 * back to 98 on restoring.
 */
import { expect, it } from 'vitest';
import type { StockLot, StoredReceipt } from '../../contracts/rules';
import { AMOXICILLIN, PARACETAMOL, WHOLESALER, stockPharmacy } from '../pos/pharmacy';
import { backAtCounter, chooseBuyer, opens, sell } from '../pos/steps';
import { PrintQueue, Server, Till, previewedPdf, readCsv, savedFile } from '../support';

const VIEW = 'sv-receipt-view';
const TODAY = 'sv-today-receipt-component';
const LISTED = 'sv-receipt-component';

/** A pull goes behind whatever the till still has to send. */
const allSent = (till: Till) => till.savanto.call('cloud', 'pull', till.account, { collection: 'print', where: [] });

/**
 * Adds up the lots as this till's own records have them, so the two tills can be compared. A lot
 * without a quantity counts as 0.
 */
const paracetamolAt = async (till: Till) =>
  (await till.records<StockLot>('inventory_stocks:'))
    .filter(lot => lot.itemId?.includes('paracetamol'))
    .reduce((sum, lot) => sum + (lot.quantity ?? 0), 0);

async function choose(till: Till, button: string, entry: string): Promise<void> {
  await till.press(button, `${VIEW} sv-page-bar`);
  await till.press(entry, 'ion-popover');
}

it('reprints, corrects, cancels and restores a sale, and finds and exports it at another till', async () => {
  const server = await Server.open();
  const queue = await PrintQueue.open('slips');
  const till = await Till.newShop({ server, queue });
  // Both papers go to the one queue, and printing after payment is off, so that queue.take() gets
  // what the test asked for and not a slip from the sale itself.
  const settings = ['receipt', 'label'].map(paper => ({
    _id: `print:contacts:profile:${paper}`,
    printer: { name: 'slips' },
    isPrintAfterPaid: false,
  }));
  await stockPharmacy(till, {}, ...settings);
  await chooseBuyer(till, WHOLESALER);
  const first = await sell(till, [AMOXICILLIN.box]);
  const { _id, documentNo = '' } = await sell(till, [PARACETAMOL, PARACETAMOL]);
  // The stock is deducted after the sale is stored. Without this wait, the count of 98 and the
  // cancellation further down could come too early.
  await expect.poll(async () => (await till.records<StoredReceipt>(_id))[0].inventoryUpdatedAt).toBeTruthy();

  await till.goTo('/receipts');
  // Newest first: the Paracetamol sale of 30.00 stands above the Amoxicillin sale of 350.00.
  await expect
    .poll(() => till.texts(TODAY))
    .toEqual([expect.stringContaining(documentNo), expect.stringContaining('฿350.00')]);
  await till.click(TODAY, first.documentNo);
  await till.sees('Amoxicillin', 'sv-e-receipt');
  await till.press('พิมพ์ฉลากยา', VIEW);
  await till.press('พิมพ์ฉลากยา 1 รายการ');
  const [label] = await queue.take();
  for (const text of [WHOLESALER, 'ใช้ครั้งละ 1 แคปซูล', 'วันละ 3 ครั้ง']) expect(label.text()).toContain(text);
  await backAtCounter(till);

  await till.click(TODAY, documentNo);
  await till.sees('Paracetamol', 'sv-e-receipt');
  await choose(till, 'พิมพ์เอกสาร', 'กระดาษความร้อน (แบบย่อ)');
  expect((await queue.take())[0].text()).toContain(documentNo);
  await backAtCounter(till);
  await choose(till, 'พิมพ์เอกสาร', 'กระดาษ A4 สวยงาม');
  const a4 = await previewedPdf(till);
  // One page is the original and the other the copy, which the words ต้นฉบับ and สำเนา confirm.
  expect(a4.pages).toBe(2);
  for (const text of ['ต้นฉบับ', 'สำเนา', documentNo, 'Paracetamol', '30.00']) expect(a4.text()).toContain(text);

  await choose(till, 'แก้ไข', 'แก้ไขต้นทุนรายการสินค้า');
  // The focused input shows that the modal is ready to be filled in.
  await till.page.waitForSelector('sv-receipt-edit-modal input:focus');
  await till.fill({ 'sv-receipt-edit-modal input': '-1' });
  await till.press('ยืนยัน', 'sv-receipt-edit-modal');
  // A negative cost is refused and the modal stays open, so the next value goes into the same
  // field.
  expect(await till.answer('ตกลง')).toContain('ติดลบ');
  await till.fill({ 'sv-receipt-edit-modal input': '8.25' });
  await till.press('ยืนยัน', 'sv-receipt-edit-modal');
  await till.answer('ยืนยันการแก้ไข');
  await backAtCounter(till);
  // The new cost belongs to the stock used by this sale, nested in the receipt's item, and that is
  // where it must be stored.
  expect(await till.records(_id)).toMatchObject([{ items: [{ useStocks: [{ costPerUnit: 8.25 }] }] }]);

  await choose(till, 'แก้ไข', 'แก้ไขเลขที่อ้างอิง/หมายเหตุ');
  await opens(till, 'sv-receipt-remark-modal');
  await till.fill({ 'sv-receipt-remark-modal input': 'PO-77' });
  await till.click('#submit-button');
  await till.sees('PO-77', VIEW);
  await backAtCounter(till);

  // Two of the 100 were sold; cancelling has to put exactly those two back.
  expect(await paracetamolAt(till)).toBe(98);
  await till.press('ยกเลิกและคืนสินค้าเข้าสต๊อก', VIEW);
  await till.answer('ยกเลิกและคืนสินค้า');
  await till.sees('ยกเลิก/คืนสินค้า', VIEW);
  await expect.poll(() => till.text(TODAY)).toContain('ยกเลิก');
  await expect.poll(() => paracetamolAt(till)).toBe(100);

  // The second till reads from the server, so the cancellation and the remark must have arrived
  // there first.
  await allSent(till);
  const other = await Till.join({ server });
  await other.goTo('/receipts');
  await expect
    .poll(() => other.texts(TODAY))
    .toEqual([expect.stringContaining('ยกเลิก'), expect.not.stringContaining('ยกเลิก')]);
  await other.goTo('/database');
  await other.click('.sv-card', 'ใบเสร็จรับเงิน / Receipt');
  await expect.poll(() => other.texts(LISTED)).toHaveLength(2);
  const rows = readCsv(await savedFile(other, () => other.click('.sv-card', 'ส่งออกเป็น CSV')));
  // The eighth and ninth columns hold the summary as label and value. 380.00 less the cancelled
  // 30.00 leaves 350.00, while the cancelled receipt still counts among the 2.
  const sums = Object.fromEntries(rows.map(row => row.slice(7, 9)));
  expect(sums).toMatchObject({ ยอดรวม: '380.00', ยอดยกเลิก: '30.00', ยอดสุทธิ: '350.00', จำนวนใบเสร็จรับเงิน: '2' });

  // The first search goes by buyer, the second by a number in lower case with its last character
  // cut off. Their order matters: the second leaves the cancelled receipt alone in the list, ready
  // for the click below.
  for (const [sought, found] of [
    ['หมอวิชัย', first.documentNo ?? ''],
    [documentNo.slice(0, -1).toLowerCase(), documentNo],
  ]) {
    await other.fill({ 'sv-receipt-page sv-search-box input': sought });
    await other.key('Enter');
    await expect.poll(() => other.texts(LISTED)).toEqual([expect.stringContaining(found)]);
  }
  await other.click(LISTED);
  await other.sees('PO-77', VIEW);
  await other.press('นำกลับและตัดสต๊อกสินค้า', VIEW);
  await other.answer('นำกลับ/ตัดสต๊อกสินค้า');
  await other.sees('ชำระแล้ว', VIEW);
  await other.noLongerSees('ยกเลิก', LISTED);
  // Restoring takes the two out of the stock again.
  await expect.poll(() => paracetamolAt(other)).toBe(98);

  // The first till still shows it as cancelled: nothing is taken twice, and the page catches up.
  await till.press('นำกลับและตัดสต๊อกสินค้า', VIEW);
  await till.answer('นำกลับ/ตัดสต๊อกสินค้า');
  expect(await till.answer('ปิด')).toContain('ดำเนินการแก้ไขเรียบร้อยแล้ว');
  await till.sees('ชำระแล้ว', VIEW);
});
