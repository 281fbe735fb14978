/*
 * Checks the income report twice: first the exact text that `receiptsCSV` makes of three made-up
 * receipts, then the way from a sale in a test shop to a file the browser saves. The second test
 * depends on its order, since the export must first fail while nothing has been sold, and the
 * later export by date is compared with the text of the earlier one.
 */
import { resolveObjectURL } from 'node:buffer';
import { afterEach, expect, it, vi } from 'vitest';
import { openTestShop } from '../../testing';
import { branch, paid, sell, stocked } from '../../testing/counter';
import { ReceiptServices } from '.';
import { receiptsCSV, type ExportedReceipt } from './receipt-csv';

afterEach(() => vi.unstubAllGlobals());

/**
 * The comma in the name is there to be dropped, as it would otherwise shift the cells after it.
 */
const line = {
  name: 'Para, 500 mg',
  barcode: '885',
  lotNo: 'L1',
  unit: { name: 'กล่อง' },
  quantity: 2,
  pricePerUnit: 50,
};
/**
 * A paid receipt with a split payment and two lines, an unpaid one without lines, and a canceled
 * one over documents, paid through a single channel.
 */
const receipts: ExportedReceipt[] = [
  {
    itemType: 'item',
    status: 'paid',
    documentNo: '260503-A',
    paidAt: '2026-05-03T03:04:05.678Z',
    date: '2026-05-02T17:00:00.000Z',
    to: { name: 'Siam Pharma Co., Ltd.' },
    paymentChannel: { cash: 60, credit: 0, qrcode: 26, halfHalf: 0 },
    change: 20.5,
    subtotal: 90,
    grandTotal: 86,
    billPrices: [{ slug: 'discount', price: -4 }, { slug: 'vat7' }],
    items: [
      { ...line, discountPrice: 10, total: 80 },
      { displayName: 'ผ้าก๊อซ', quantity: 1, pricePerUnit: 10, total: 10 },
    ],
  },
  { itemType: 'item', status: 'idle', date: '', items: [], grandTotal: 5 },
  {
    itemType: 'document',
    status: 'canceled_and_no_return',
    date: '2026-05-02T17:00:00.000Z',
    paymentChannel: 3,
    grandTotal: 107,
    billPrices: [{ slug: 'vat7', price: 7 }],
    items: [
      {
        ...{ refNo: 'A', refNo2: 'B', subtotal: 0, grandTotal: 107, items: [1, 2, 3] },
        deliveryNote: { documentNo: 'D1', sentDate: '2026-05-01T05:00:00.000Z' },
      },
      { refNo: 'A' },
    ],
  },
];

it('writes a row for each line, the receipt on its first one, and the totals', () => {
  const rows = decodeURIComponent(receiptsCSV(receipts)).split('\n');
  expect(rows[0]).toMatch(/^\ufeffลำดับ,วันที่,ลูกค้า,.*,ราคา,ส่วนลด,รวม$/);
  // 03:04 UTC is expected as 10:04, so the test needs a time zone seven hours ahead. The parts of
  // 0 in the split payment leave their cells empty, and the change of 20.5 is not padded to two
  // decimals.
  const head = '1,03/05/26 10:04,Siam Pharma Co. Ltd.,260503-A,ชำระแล้ว,60.00,,26.00,,20.5,90.00,-4.00,,86.00';
  // The unpaid receipt has no row, so number 3 follows number 1. The last receipt has no `paidAt`
  // and shows its `date`.
  expect(rows.slice(1, 7)).toEqual([
    `${head},885,Para 500 mg,L1,กล่อง,2,50.00,-10.00,80.00`,
    ',,,,,,,,,,,,,,,ผ้าก๊อซ,,,1,10.00,,10.00',
    '3,03/05/26 00:00,,,ยกเลิก/ไม่คืนสินค้า,,,107.00,,0,,,7.00,107.00,D1,A B (สินค้า 3 รายการ),วันที่จัดส่ง 01/05/26,,1,0.00,,107.00',
    ',,,,,,,,,,,,,,,,,,1,,,',
    '',
    '',
  ]);
  expect(rows.slice(7)).toEqual([
    ',,,,,,,ยอดรวม,198.00',
    ',,,,,,,ยอดยกเลิก,112.00',
    ',,,,,,,ยอดสุทธิ,86.00',
    // 4 baht off the bill, and 10 off each of two boxes.
    ',,,,,,,มูลค่าส่วนลด,24.00',
    ',,,,,,,VAT,7.00',
    ',,,,,,,จำนวนใบเสร็จรับเงิน,3',
  ]);
});

it('has the browser save the receipts of today, or of some days of all tills', async () => {
  const shop = await openTestShop();
  const services = shop.get(ReceiptServices);
  const link = { href: '', download: '', click: vi.fn(), remove: vi.fn() };
  vi.stubGlobal('document', { createElement: () => link, body: { append: vi.fn() } });
  // An empty list is the rejection itself, and no file may have been offered by then.
  await expect(services.exportTodayReceipts(branch)).rejects.toEqual([]);
  expect(link.click).not.toHaveBeenCalled();

  await sell(shop, paid([[await stocked(shop, [5]), 2]]));
  const text = await services.exportTodayReceipts(branch);
  expect(link.download).toMatch(/^รายงานรายรับ_\d{4}-\d\d-\d\d_\d{6}\.csv$/);
  // The file holds the decoded text, while the method answers the encoded one.
  expect(Buffer.from(await resolveObjectURL(link.href)!.arrayBuffer()).toString()).toBe(decodeURIComponent(text));

  // The range begins a day earlier, so the file name holds two dates; the export of today names
  // its one day once. The extra minute at the end keeps the sale just made inside the range.
  const range = { start: new Date(Date.now() - 86_400_000), end: new Date(Date.now() + 60_000) };
  expect(await services.exportReceiptsByDate(range, branch)).toBe(text);
  expect(link.download).toMatch(/^รายงานรายรับ_[\d-]{10}_[\d-]{10}\.csv$/);
  await shop.close();
});
