/*
 * Sells, receives and ages stock with known figures, then checks that the reports agree on the
 * page, in the PDF and in the CSV file. The first scenario makes four sales, cancels one, and
 * compares the sales report with the product report, which must reach the same totals. The second
 * writes lots and goods receipts straight into the records, to test the expiry limit, the supplier
 * filter, a failed and a successful deletion, and what staff may see. The expected figures hang
 * together, so changing a price, cost or quantity means reworking the sums in several checks.
 */
import { addDays } from 'date-fns';
import { expect, it } from 'vitest';
import { MAIN_BRANCH, type StoredReceipt } from '../../contracts/rules';
import { WHOLESALER, refuseCalls, stockPharmacy } from '../pos/pharmacy';
import { shelfProduct } from '../pos/shelf';
import { backAtCounter, chooseBuyer, nextCustomer, opens, payCash, ringUp, sell } from '../pos/steps';
import { BOX, NAME, TABLET, stockShop } from '../stock/steps';
import { Till, previewedPdf, type Pdf } from '../support';
import { addReport, beginReport, deleteReport, exportReport, figuresOf } from './steps';
import { beginGoodsReceiptReport, beginInventoryReport } from './stock-steps';

const [CETIRIZINE, VITAMIN, FORMULA] = ['8850000002011', '8850000002028', '8850000002035'];

/**
 * A lot is given as quantity and cost: [2, 60] is two boxes at 60. Both customer kinds get the
 * same price, so choosing the wholesaler for the third sale changes nothing but the name on it.
 * The barcode doubles as the product's key.
 */
function product(name: string, barcode: string, price: number, lots: number[][], vatType = 'vat7') {
  const sold = { irregular_customer: price, wholesale_customer: price };
  const stock = lots.map(([quantity, costPerUnit]) => ({ quantity, costPerUnit }));
  const [item, ...others] = shelfProduct(barcode, name, [{ name: 'กล่อง', barcode, sold, lots: stock }]);
  return [{ ...item, vatType }, ...others];
}

/** Without blanks: the reader sets them as it likes. */
const wordsOf = (pdf: Pdf) => pdf.text().replace(/\s+/g, '');

/**
 * Prices hold VAT. Cetirizine sells for 107; its first two boxes cost 60, the others 66. Vitamin C sells for 53.50
 * and costs 31. Formula, free of VAT, sells for 80 and costs 72.
 *
 *                                      goods  discount   total     VAT  handed over         change  cost
 *   3 Cetirizine                      321.00            321.00   21.00  500 cash            179.00  2 × 60 + 66 = 186
 *   Vitamin C, Formula                133.50            133.50    3.50  50 cash, 100 card    16.50  31 + 72     = 103
 *   2 Cetirizine, Vitamin C, −10 %    267.50    26.75   240.75   15.75  250 cash              9.25  2 × 66 + 31 = 163
 *   Vitamin C, cancelled
 *                                     722.00    26.75   695.25   40.25  800 cash, 100 card  204.75                452
 *
 * In the drawer: 800 − 204.75 = 595.25. Profit: 695.25 − 452 = 243.25, which is 53.8164 % of the cost.
 */
it('reports a day’s sales as the drawer and the lots have them, by receipt and by product', async () => {
  // With VAT held in the price, the tax is 7/107 of it: 321 × 7 / 107 = 21.00.
  const till = await stockPharmacy(
    await Till.newShop(),
    { hasVAT: true, includeVAT: true },
    ...product('Cetirizine', CETIRIZINE, 107, [
      [2, 60],
      [20, 66],
    ]),
    ...product('Vitamin C', VITAMIN, 53.5, [[30, 31]]),
    ...product('Formula', FORMULA, 80, [[10, 72]], 'non_vat'),
  );
  // Taken before the first sale, so that a run passing midnight still has every sale within the
  // reported period.
  const began = new Date();
  await sell(till, [CETIRIZINE, CETIRIZINE, CETIRIZINE], '500');

  await ringUp(till, VITAMIN, FORMULA);
  await till.key('F4');
  await opens(till, 'sv-calculator-modal');
  // Cash goes into the first field and the arrow moves on to the card. 150 paid for 133.50 gives
  // 16.50 back.
  await till.type('50');
  await till.key('ArrowDown');
  await till.type('100');
  await till.key('Enter');
  await nextCustomer(till);

  await chooseBuyer(till, WHOLESALER);
  await ringUp(till, CETIRIZINE, CETIRIZINE, VITAMIN);
  await till.click('sv-price-information .discount');
  await opens(till, 'sv-numpad-modal');
  // The keys enter 10 percent, which takes 26.75 off 267.50.
  await till.key('1', '0', 'Enter');
  await backAtCounter(till);
  await payCash(till, '250');
  await nextCustomer(till);

  const mistake = await sell(till, [VITAMIN]);
  const receipts = () => till.records<StoredReceipt>('receipts:');
  // All four sales must have drawn their stock before one is cancelled and its cost given back.
  await expect.poll(async () => (await receipts()).filter(sale => sale.inventoryUpdatedAt)).toHaveLength(4);
  await till.goTo('/receipts');
  await till.click('sv-today-receipt-component', mistake.documentNo);
  await till.press('ยกเลิกและคืนสินค้าเข้าสต๊อก', 'sv-receipt-view');
  await till.answer('ยกเลิกและคืนสินค้า');
  await till.sees('ยกเลิก/คืนสินค้า', 'sv-receipt-view');
  // The checks use these by position, 0 to 2 for the sales that stand, so they rely on the records
  // coming in the order of sale.
  const numbers = (await receipts()).map(({ documentNo }) => documentNo);

  await beginReport(till, 'Sales Report', 'ปิดยอดวันนี้', [began, new Date()]);
  const daily = wordsOf(await addReport(till));
  // Shared by both reports, which group the same three receipts differently and must not disagree.
  const goods = ['เฉพาะสินค้า722.00', 'เฉพาะส่วนลด26.75', 'เฉพาะภาษีขาย40.25', 'เฉพาะต้นทุน452.00', '(53.8164%)243.25'];
  // The last entry is the third receipt run together: 250 cash, 250 for the goods without VAT,
  // discount 26.75, VAT 15.75, total 240.75, change 9.25. Then come two boxes costing 66 at 107
  // less 10.7, which make 192.6 and a profit of 60.6.
  for (const words of [
    ...['จำนวนใบเสร็จรับเงิน3', 'จำนวนลูกค้าที่ลงทะเบียน1', 'จำนวนสินค้า8'],
    ...['ชำระด้วยเงินสด595.25', 'ชำระด้วยบัตรเครดิต100.00', 'ยอดรวมสุทธิ695.25', ...goods],
    `${numbers[2]}250250-26.7515.75240.759.25${CETIRIZINE}Cetirizineกล่อง662107-10.7192.660.6`,
  ])
    expect(daily).toContain(words);
  expect(daily).not.toContain(mistake.documentNo);
  // The mean is 695.25 / 3 = 231.75, the cancelled sale left out. A way of paying that nobody used
  // shows a dash.
  expect(await figuresOf(till)).toMatchObject({
    ...{ ชื่อรายงาน: 'ปิดยอดวันนี้', มูลค่าต่ำสุด: '฿133.50', มูลค่าสูงสุด: '฿321.00', มูลค่าใบเสร็จเฉลี่ย: '฿231.75' },
    ...{ ชำระด้วยเงินสด: '฿595.25', ชำระด้วยบัตรเครดิต: '฿100.00', ชำระด้วยพร้อมเพย์: '-', ยอดรวมสุทธิ: '฿695.25' },
    ...{ เฉพาะสินค้า: '฿722.00', เฉพาะส่วนลด: '฿26.75', เฉพาะภาษีขาย: '฿40.25', เฉพาะต้นทุน: '฿452.00' },
    'กำไร/ขาดทุน (53.82%)': '฿243.25',
  });
  const [, ...lines] = await exportReport(till);
  // Without the time, the item type, the category and the barcode.
  expect(lines.map(line => line.toSpliced(13, 3).toSpliced(1, 1).join())).toEqual([
    `1,,${numbers[0]},500,,,,300.0000,,21.0000,321.0000,179.0000,Cetirizine,กล่อง,60.0000,2,107.0000,,214.0000,94.0000`,
    ',,,,,,,,,,,,Cetirizine,กล่อง,66.0000,1,107.0000,,107.0000,41.0000',
    `2,,${numbers[1]},50,100,,,130.0000,,3.5000,133.5000,16.5000,Vitamin C,กล่อง,31.0000,1,53.5000,,53.5000,22.5000`,
    ',,,,,,,,,,,,Formula,กล่อง,72.0000,1,80.0000,,80.0000,8.0000',
    `3,${WHOLESALER},${numbers[2]},250,,,,250.0000,-26.7500,15.7500,240.7500,9.2500,Cetirizine,กล่อง,66.0000,2,107.0000,10.7000,192.6000,60.6000`,
    ',,,,,,,,,,,,Vitamin C,กล่อง,31.0000,1,53.5000,5.3500,48.1500,17.1500',
  ]);

  await beginReport(till, 'Product Sales Report', 'สินค้าขายดี', [began, new Date()]);
  await till.press('เรียงตามสินค้าขายดี');
  const byProduct = wordsOf(await addReport(till));
  for (const words of ['จำนวนสินค้า3', 'และทุกประเภทสินค้า', ...goods]) expect(byProduct).toContain(words);
  expect(await figuresOf(till)).toMatchObject({
    ...{ ราคาเฉพาะสินค้า: '฿722.00', ส่วนลดรวม: '฿26.75', ภาษีขายรวม: '฿40.25', ต้นทุนรวม: '฿452.00' },
    'กำไร/ขาดทุน (53.82%)': '฿243.25',
  });
  const [, ...products] = await exportReport(till);
  // Cost, price and discount from lowest to mean; quantity, VAT, total, profit. 513.60 + 101.65 + 80 = 695.25.
  expect(products.map(line => [line[2], ...line.slice(4).map(Number)])).toEqual([
    ['Cetirizine', 60, 66, 63.6, 318, 96.3, 107, 102.72, 10.7, 10.7, 4.28, 21.4, 5, 33.6, 513.6, 195.6],
    ['Vitamin C', 31, 31, 31, 62, 48.15, 53.5, 50.825, 5.35, 5.35, 2.675, 5.35, 2, 6.65, 101.65, 39.65],
    ['Formula', 72, 72, 72, 72, 80, 80, 80, 0, 0, 0, 0, 1, 0, 80, 8],
  ]);

  await deleteReport(till);
  await till.sees('ยังไม่พบรายงานการขายโดยสินค้า');
});

const contact = (key: string, name: string) => ({
  _id: `contacts:${key}`,
  type: 'contact',
  contactType: 'company',
  name,
});
const [SIAM, OTHER] = [contact('siam', 'สยามเภสัช'), contact('other', 'ยาไทย')];

it('reports the lots that expire within 30 days, one supplier’s goods receipts, and the sale prices', async () => {
  const till = await Till.newShop();
  const today = new Date();
  // One fixed starting moment for all dates; a negative number lies in the past.
  const inDays = (days: number) => addDays(today, days).toISOString();
  const received = (documentNo: string, from: object, quantity: number) => ({
    ...{ _id: `goods_receipts:${documentNo}`, documentNo, date: inDays(0), branch: { _id: MAIN_BRANCH }, from },
    ...{ items: [{ displayName: NAME, unit: BOX, quantity, pricePerUnit: 65 }], grandTotal: 65 * quantity },
  });
  await till.write<{ _id: string }>(SIAM, OTHER, received('GR-1', SIAM, 20), received('GR-2', OTHER, 1));
  // The lots stand on both sides of the 30-day limit: expired, within it, and beyond it. SOON has
  // 4 left of 10 received, so the two amounts can be told apart in the report.
  await stockShop(till, [
    [TABLET, { lotNo: 'OLD', quantity: 6, expiredDate: inDays(-2) }],
    [BOX, { lotNo: 'SOON', quantity: 4, addedQuantity: 10, costPerUnit: 65, expiredDate: inDays(20) }],
    [BOX, { lotNo: 'LATER', quantity: 9, expiredDate: inDays(50) }],
  ]);

  await beginInventoryReport(till, 'ใกล้หมดอายุ', 30);
  const expiring = (await addReport(till)).text();
  // A lot already expired is listed too. SOON reads 10 received for 650, then 4 left that cost 260
  // and sell for 400.
  expect(expiring).toMatch(/OLD.* 6 +42 +60\n.*SOON.* 10 +650 +4 +260 +400\n/s);
  expect(expiring).not.toContain('LATER');
  expect(await figuresOf(till)).toMatchObject({
    ...{ จำนวนสต๊อกทั้งหมด: '10 รายการ', สต๊อกใกล้หมดอายุ: '4 รายการ', สต๊อกหมดอายุ: '6 รายการ', สินค้าหมดสต๊อก: '-' },
    // 6 × 7 + 4 × 65, and 6 × 10 + 4 × 100
    ...{ มูลค่าต้นทุนคงเหลือ: '฿302.00', มูลค่าสินค้าคงเหลือ: '฿460.00' },
  });
  expect((await exportReport(till)).map(line => line[5])).toEqual(['ล็อต', 'OLD', 'SOON']);

  // Both receipts bear today's date, so the supplier alone keeps GR-2 out.
  await beginGoodsReceiptReport(till, 'รับจากสยาม', [today, today], { from: SIAM.name });
  const goods = (await addReport(till)).text();
  expect(goods).toMatch(/GR-1.* 20 +65 +1,300\n/);
  expect(goods).not.toContain('GR-2');
  expect(await figuresOf(till)).toMatchObject({
    'หัวเอกสาร/ผู้ส่งสินค้า': SIAM.name,
    ...{ จำนวนใบรับสินค้า: '1 รายการ', มูลค่านำเข้า: '฿1,300.00' },
  });

  await beginReport(till, 'Sale Price Report', 'ราคาวันนี้');
  // This report has no expiry limit, so LATER appears as well; the figures are cost, quantity left
  // and sale price.
  expect((await addReport(till)).text()).toMatch(/OLD.* 7 +6 +10\n.*SOON.* 65 +4 +100\n.*LATER.* 70 +9 +100\n/s);
  // Kept to return to the report's page after the report is gone.
  const address = await till.page.evaluate(() => location.hash.slice(1));
  till.savanto.expectErrors(/127\.003/);
  // Has to be in force before the click: the refused deletion must end in a toast and leave the
  // report there for deleteReport to remove.
  await refuseCalls(till, 'commit', 'sale_price_report_list');
  await till.click('#delete-report');
  await till.answer('ลบรายงาน');
  await till.sees('ไม่สามารถลบรายงานได้', '#toast-container');
  await refuseCalls(till);
  await deleteReport(till);
  await till.goTo(address);
  await till.sees('รายงานนี้ถูกลบแล้ว');

  // Staff see the owner's report without its costs.
  const people = await till.records<{ _id: string; role?: string }>('contacts:');
  await till.write(...people.filter(({ role }) => role === 'leader').map(({ _id }) => ({ _id, role: '' })));
  // The emptied role takes effect on the page after a reload.
  await till.reload();
  await till.goTo('/inventory_report/daily');
  await till.click('sv-report-list-page .sv-row', 'ใกล้หมดอายุ');
  // Of the amounts in baht, the sale value of 460.00 remains and the cost of 302.00 is gone.
  expect(Object.values(await figuresOf(till)).filter(value => value.includes('฿'))).toEqual(['฿460.00']);
  // Row 2 is SOON, after the heading and OLD. The cost cells are emptied rather than dropped, so
  // the columns keep their places.
  expect((await exportReport(till))[2].slice(10).join()).toBe('10,,4,,400.0000');
  await till.click('#print-report');
  const printed = (await previewedPdf(till)).text();
  expect(printed).toMatch(/SOON.* 10 +4 +400\n/);
  // None of the costs may be printed: 65 a box, 302.00 for what is left, or 42 + 650 = 692.00 for
  // what was received.
  expect(printed).not.toMatch(/ (65|302\.00|692\.00)\s/);
});
