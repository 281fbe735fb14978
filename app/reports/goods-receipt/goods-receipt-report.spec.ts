/*
 * Tests goods receipt reports from stored documents through to the CSV and PDF text. Each test
 * opens a fresh shop, receive() puts receipts into it, and report() makes a report, reads it back
 * from storage and wraps it in the print template. The tests cover which receipts are chosen, the
 * exact printed figures, and the hiding of costs.
 */
import { endOfDay } from 'date-fns';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { drawnPdf } from '../../../tests/support/drawn-pdf';
import type { DocumentLine } from '../../core/documents';
import type { GoodsReceiptDailyReport } from '../../core/reports';
import { TradeDocumentServices, documentModel } from '../../services/documents';
import { GoodsReceiptServices, stockLines } from '../../services/purchasing';
import { StoredReports } from '../../services/reports';
import {
  GoodsReceiptDailyReportServices,
  type GoodsReceiptEntry,
  type GoodsReceiptReportRequest,
} from '../../services/reports/goods-receipt';
import { openTestShop, type TestShop } from '../../testing';
import { BOX, branch, stocked } from '../../testing/counter';
import { GoodsReceiptDailyReportTemplate } from './goods-receipt-daily-report-template';

/**
 * The address, telephone and tax number are here because the title of a supplier's report prints
 * them.
 */
const SIAM = { _id: 'contacts:siam', name: 'สยามเภสัช', address: '9 ถนนสีลม', phoneNumber: '021234567', taxId: '0105' };
const OTHER = { _id: 'contacts:other', name: 'ยาไทย' };
const MALEE = { _id: 'contacts:malee', name: 'มาลี' };
/**
 * Months count from 0, so this runs from the start of 5 March to the last millisecond of 7 March
 * 2026, local time.
 */
const PERIOD = { start: new Date(2026, 2, 5), end: endOfDay(new Date(2026, 2, 7)) };

let shop: TestShop;
// The void keeps the hook from handing the shop back to vitest, which gives a meaning to what a
// hook returns.
beforeEach(async () => void (shop = await openTestShop()));
afterEach(() => shop.close());

/**
 * The given fields are spread last, so they replace the defaults, the branch and the supplier
 * included.
 */
function receive(documentNo: string, time: Date | number, fields: object = {}) {
  const document = { documentNo, date: new Date(time).toISOString(), branch, from: SIAM, to: branch, ...fields };
  return shop.get(TradeDocumentServices).create('goodsReceipt', documentModel('goodsReceipt', document));
}

/** Made, stored and read back. */
async function report(choices: Partial<GoodsReceiptReportRequest> = {}) {
  const reports = shop.get(StoredReports);
  const request = { name: 'รับของมีนาคม', branch, date: PERIOD, ...choices };
  // Nothing comes back when no receipt matches, and report() passes that on as undefined.
  const entry = await reports.create(shop.get(GoodsReceiptDailyReportServices), request);
  if (!entry) return undefined;
  const { head } = (await reports.get<GoodsReceiptDailyReport<GoodsReceiptEntry>>('goodsReceiptDaily', entry._id))!;
  return { head, template: new GoodsReceiptDailyReportTemplate(undefined, head, head.goodsReceipts!) };
}

it('takes the branch’s goods receipts of the period, by their dates, of the supplier and the receiver', async () => {
  // Stored first though dated last, so that the expected order can't come from the order of
  // creation.
  await receive('last', PERIOD.end, { from: OTHER, toContact: MALEE });
  await receive('first', PERIOD.start);
  await receive('second', new Date(2026, 2, 6), { toContact: MALEE });
  // One millisecond before the period, and the next receipt one millisecond after it; receipts
  // exactly on either bound are taken.
  await receive('early', PERIOD.start.getTime() - 1);
  await receive('late', PERIOD.end.getTime() + 1);
  await receive('elsewhere', PERIOD.start, { branch: { _id: 'contacts:north' } });
  await shop.get(GoodsReceiptServices).deleteGoodsReceipt((await receive('deleted', PERIOD.start))._id);
  const numbers = async (choices?: Partial<GoodsReceiptReportRequest>) =>
    (await report(choices))?.head.goodsReceipts!.map(({ documentNo }) => documentNo);

  // Left out are the two just beyond the bounds, the one of another branch and the deleted one.
  expect(await numbers()).toEqual(['first', 'second', 'last']);
  expect(await numbers({ from: SIAM, to: MALEE })).toEqual(['second']);
  // This contact is a receiver in the data but never a supplier, so there is nothing to report.
  expect(await numbers({ from: MALEE })).toBeUndefined();
  // Offline, making the report must fail outright and not give a result that could pass for an
  // empty one.
  await shop.goOffline();
  await expect(report()).rejects.toBeDefined();
});

it('prints and exports one supplier’s goods receipts', async () => {
  const { _id } = await stocked(shop, []);
  const unit = { ...BOX, barcode: '0885001' };
  const line = (quantity: number, pricePerUnit: number, more?: DocumentLine) => ({
    ...{ _id, displayName: 'ยาน้ำแก้ไอ', unit, quantity, pricePerUnit },
    ...more,
  });
  // The line discount is per unit: 2 less 0.50 is 1.50. The bill discount of 18.25 then brings
  // 3,518.25 down to the grand total of 3,500.
  const added = await receive('GR-1', PERIOD.start, {
    items: [line(2345.5, 2, { discountPrice: 0.5 }), line(3, 0)], // 2,345.5 × 1.50 = 3,518.25
    billPrices: [{ slug: 'discount', price: 18.25 }],
    ...{ subtotal: 3518.25, grandTotal: 3500, purchaseOrder: { documentNo: 'PO-7' } },
  });
  const told = { isRegistered: false, lotNo: 'A1', manufacturedDate: PERIOD.start.toISOString(), expiredDate: '' };
  const lines = stockLines(added, [told, { ...told, lotNo: '', manufacturedDate: '' }]);
  // Bringing the goods into stock is what gives GR-1 its finished status, and the lot and
  // manufacturing date told for its first line. GR-3 is left waiting.
  await shop.get(GoodsReceiptServices).addToInventory(added, undefined, branch, lines);
  // Has no items, so it counts as a receipt and takes number 2 but prints no line.
  await receive('GR-2', new Date(2026, 2, 6));
  await receive('GR-3', PERIOD.end, { items: [line(1, 10.567891, { lotNo: 'B2' })], subtotal: 10.57, grandTotal: 10 });
  await receive('GR-4', PERIOD.end, { from: OTHER, items: [line(1, 999)], grandTotal: 999 });

  const { head, template } = (await report({ from: SIAM }))!;
  // Three receipts of this supplier: items 2 + 0 + 1 = 3, quantity 2,345.5 + 3 + 1 = 2,349.5, and
  // total 3,500 + 0 + 10 = 3,510. The 999 of the other supplier is not in it.
  expect(head).toMatchObject({ numGoodsReceipts: 3, numItems: 3, sumQuantity: 2349.5, sumGrandTotal: 3510, to: '' });
  // The heading line is cut off. GR-1's second line starts with eight empty cells, its price and
  // total of 0 are blank too, and the barcode is written as a formula that keeps its leading zero.
  expect((await template.csvText()).split('\n').slice(1)).toEqual([
    '1,05/03/26,GR-1,PO-7,นำเข้าสำเร็จ,3518.25,18.25,3500,=""0885001"",ยาน้ำแก้ไอ,กล่อง,A1,5/3/2026,,2345.5,2,3518.25',
    ',,,,,,,,=""0885001"",ยาน้ำแก้ไอ,กล่อง,,,,3,,',
    '3,07/03/26,GR-3,,รอนำเข้า,10.57,,10,=""0885001"",ยาน้ำแก้ไอ,กล่อง,B2,,,1,10.5679,10.5679',
  ]);
  const text = (await drawnPdf([await template.describe()])).text();
  expect(text).toMatch(/รับของมีนาคม\s+ผู้ส่งสินค้า สยามเภสัช\s+9 ถนนสีลม\s+Tel: 021234567\s+เลขประจำตัวผู้เสียภาษี 0105/);
  // The lowest value is 0.00 because GR-2 counts with no total, and the average is 3,510 / 3 =
  // 1,170.
  expect(text).toMatch(/มูลค่าต่ำสุด +0\.00 +มูลค่านำเข้า +3,510\.00.*มูลค่าใบเสร็จเฉลี่ย +1,170\.00/s);
  // Print groups thousands and shortens the year to two digits, where the CSV has plain numbers
  // and the full year.
  expect(text).toMatch(/GR-1 +PO-7 +นำเข้าสำเร็จ +3,518\.25 +18\.25 +3,500 .* A1 +5\/3\/26 +2,345\.5 +2 +3,518\.25/);
});

it('tells staff who may not see costs what came, and not what it was bought for', async () => {
  const items = [{ displayName: 'Zinc', unit: BOX, quantity: 2, pricePerUnit: 777 }];
  await receive('GR-1', PERIOD.start, { items, subtotal: 1554, grandTotal: 1554 });
  const { head } = (await report())!;
  // The last argument hides the costs. The report itself is made as usual, so the figures are
  // still in its head and the template has to withhold them.
  const template = new GoodsReceiptDailyReportTemplate(undefined, head, head.goodsReceipts!, true);
  for (const text of [await template.csvText(), (await drawnPdf([await template.describe()])).text()]) {
    expect(text).toContain('Zinc');
    // Looking for 554 finds the total both as 1554 and as 1,554.
    expect(text).not.toMatch(/777|554/);
  }
});
