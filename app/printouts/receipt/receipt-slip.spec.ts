/*
 * Checks what a receipt slip says and how wide it is laid out. Some cases render a whole printout
 * and compare its text with the tags taken out, which covers the markup and the row functions
 * together; others call the row, payment code and metrics functions directly. The cases share one
 * sold line and spread it into new objects, so none can disturb another.
 */
import { describe, expect, it } from 'vitest';
import { paymentQRText } from '../codes/prompt-pay';
import { type ReceiptSlip, receiptPrintout } from './receipt-slip';
import { type SlipReceipt, type SoldLine, billPriceRows, paymentRows, slipLines, slipQRText } from './slip-content';
import { slipLayout, slipMetrics } from './slip-metrics';

const line: SoldLine = { displayName: 'ยาธาตุ', unit: { name: 'ขวด' }, pricePerUnit: 45, quantity: 2 };
const translate = (key: string) => ({ 'receipt.component.discount_prefix': 'ส่วนลด' })[key] ?? key;
const markupOf = (slip: Partial<ReceiptSlip>) =>
  receiptPrintout({ receipt: {}, shop: {}, translate, ...slip }, {}).markup;
/**
 * Tags and no-break spaces become spaces, not nothing: otherwise the texts of neighbouring
 * elements would run together.
 */
const textOf = (slip: Partial<ReceiptSlip>) =>
  markupOf(slip)
    .replace(/<[^>]+>|&nbsp;/g, ' ')
    .replace(/\s+/g, ' ');

describe('lines', () => {
  // Two pieces at 5 off give the row -5 × 2 = -10.00. The count is taken from the receipt's items,
  // of which there is one, and not from the two printed rows.
  it('gives a discount a row and a number of its own, but doesn’t count it as an item', () => {
    expect(textOf({ receipt: { items: [{ ...line, discountPrice: 5 }] } })).toContain(
      '1. ยาธาตุ(ขวด) ฿45.00 × 2 (ขวด) 90.00 2. ส่วนลด ยาธาตุ(ขวด) -฿5.00 × 2 (ขวด) -10.00 จำนวนสินค้า 1 รายการ',
    );
  });

  it('adds up when a discount ends in half a satang', () => {
    // 12.5 - 0.625 = 11.875 is paid as 11.88, so the discount has to read -0.62: with -0.63 the
    // rows would come to 11.87.
    const items = [{ ...line, pricePerUnit: 12.5, quantity: 1, discountPrice: 0.625 }];
    expect(textOf({ receipt: { items, grandTotal: 11.875 } })).toMatch(/ 12\.50 2\. .* -0\.62 .*ยอดสุทธิ 11\.88/);
  });

  it('names a promotion in place of price and quantity', () => {
    const promotion = { _id: 'promotions:1', promotionType: 'bundle', name: 'ซื้อสองลดสิบ' };
    expect(textOf({ receipt: { items: [{ ...line, discountPrice: 5, promotion }] } })).toContain('2. ซื้อสองลดสิบ -10.00');
  });

  it('names documents by their numbers, and a line without a name as unknown', () => {
    expect(slipLines({ itemType: 'document', items: [{ documentNo: 'DN-1' }] })[0].name).toBe('DN-1');
    // The null entry is dropped before the rows are numbered, so the empty line gets number 1.
    expect(slipLines({ items: [null, {}] })).toMatchObject([{ no: 1, name: 'UNKNOWN' }]);
  });

  it('shows the lot that the sale drew from, when the shop wants it', () => {
    // 17:00 UTC on the 24th is midnight of the 25th at UTC+7, the day that the slip has to print.
    const useStocks = [{ lotNo: 'B2', expiredDate: '2031-07-24T17:00:00.000Z' }];
    const receipt = { items: [{ ...line, useStocks, stock: { lotNo: 'A1' } }] };
    expect(textOf({ receipt, shop: { displayStockInfo: true } })).toContain('ล็อตผลิต B2 EXP: 25/07/31 ฿45.00');
    expect(textOf({ receipt })).not.toContain('B2');
  });
});

it('splits a total that includes the VAT into rows that add up to it', () => {
  // Rounded separately the rows would be 13.00 + 75.35 + 5.27 = 93.62. Taking tax and exempt value
  // from the rounded total leaves 93.63 - 5.27 - 13.00 = 75.36.
  const receipt = { hasVAT: true, includeVAT: true, nonTaxableValue: 13, taxableValue: 80.625 / 1.07 };
  const vat = { slug: 'vat7', price: 80.625 - receipt.taxableValue, enabled: true };
  // 93.625 is paid as 93.63.
  expect(billPriceRows(receipt, [vat], translate).map(([, value]) => value)).toEqual(['13.00', '75.36', '5.27']);
});

it('sets the bill’s discount and VAT between the sums that they are worked out from', () => {
  const sums = { totalBeforeDiscount: 1200, totalAfterDiscount: 1080, taxableValue: 1009.3458, hasVAT: true };
  const prices = [
    { slug: 'discount', name: 'ลด', priceType: 1, value: 10, price: -120, enabled: true },
    { slug: 'vat7', name: 'VAT', priceType: 1, value: 7, price: 70.6542, enabled: true },
  ];
  expect(billPriceRows(sums, prices, translate)).toEqual([
    ['มูลค่าก่อนหักส่วนลด', '1,200.00'],
    ['ลด (10%)', '-120.00'],
    ['มูลค่าหลังหักส่วนลด', '1,080.00'],
    ['มูลค่าที่คำนวณภาษี (7%)', '1,009.35'],
    ['VAT (7%)', '70.65'],
  ]);
  // Equal sums before and after drop both sum rows, a price of 0 prints as a dash, and a VAT entry
  // that is off gives no row, since this receipt has no VAT either.
  const idle = [
    { ...prices[0], priceType: 2, price: 0 },
    { ...prices[1], enabled: false },
  ];
  expect(billPriceRows({ totalBeforeDiscount: 50, totalAfterDiscount: 50 }, idle, translate)).toEqual([
    ['ลด (฿)', ' - '],
  ]);
});

// Shares of 0 don't count as used: one share left is named without its amount, none at all reads
// as cash, and a bare number is the channel's position from 1.
it.each<[SlipReceipt['paymentChannel'], string]>([
  [{ cash: 100, credit: 0, qrcode: 50, halfHalf: 0 }, 'โดยเงินสด 100.00 โดยพร้อมเพย์ 50.00'],
  [{ cash: 0, credit: 150 }, 'ช่องทางการชำระ บัตรเครดิต'],
  [{ cash: 0, qrcode: 0 }, 'ช่องทางการชำระ เงินสด'],
  [3, 'ช่องทางการชำระ พร้อมเพย์'],
])('says how %j was paid', (paymentChannel, rows) =>
  expect(paymentRows({ paymentChannel }).flat().join(' ')).toBe(rows),
);

it.each([
  ['the QR share of a split payment', { cash: 100, qrcode: 50.25 }, true, false, 50.25],
  ['the total when nothing was paid by QR', { cash: 200 }, true, false, 150.25],
  ['no amount when the cashier chose so', { qrcode: 150.25 }, false, false, 0],
  ['nothing on a cash sale, when it is for QR payments only', { cash: 200 }, true, true, undefined],
])('the payment code carries %s', (_, paymentChannel, isPromptpayQRWithGrandTotal, onlyForQR, amount) => {
  const shop = { qrCode: '081-2345678', displayQRCodeWhenQRCodePaymentChannel: onlyForQR };
  // An undefined amount stands for no code at all, while 0 still expects one.
  expect(slipQRText({ grandTotal: 150.25, paymentChannel, isPromptpayQRWithGrandTotal }, shop)).toBe(
    amount === undefined ? '' : paymentQRText(shop, amount),
  );
});

it('writes the two addresses each in its order, and keeps the customer’s off when the shop wants that', () => {
  const place = { address: '9 ถนนช้าง', province: 'น่าน', postalCode: '55000' };
  const receipt = { to: { name: 'สมชาย', ...place } };
  expect(textOf({ receipt, shop: place })).toMatch(/9 ถนนช้าง 55000 น่าน.*สมชาย 9 ถนนช้าง น่าน 55000/);
  // This customer has neither phone nor email, so the block falls back to its notice.
  const hidden = textOf({ receipt, shop: { displayCustomerInfo: false } });
  expect(hidden).toContain('ข้อมูลลูกค้า ไม่พบข้อมูลที่จะแสดง');
  expect(hidden).not.toContain('สมชาย');
});

it('lets no stored text become markup, and loads no foreign picture', () => {
  // Unescaped, the quote and the bracket would end an attribute and its tag. The same string goes
  // into several fields, and the logo lies on another host, so a picture from either source fails
  // the case.
  const name = '"><img src=x onerror=alert(1)>';
  const receipt = { items: [{ displayName: name }], to: { name }, documentRemark: name, documentNo: name };
  expect(markupOf({ receipt, shop: { name }, receiptMessage: name, logo: 'https://else.where/a.png' })).not.toContain(
    '<img',
  );
});

it.each([
  [{}, 219.211, 9],
  [{ paper: { width: 57 }, fontScale: 1.5 }, 128.503, 12],
  [{ margin: { left: 0, right: 20 }, fontScale: 0.5 }, 264.565, 9],
  [{ paper: { width: 57 }, margin: { left: 24 } }, 113.385, 8], // margins that would leave nothing give way
])('lays out %j', (config, width, fontSize) => {
  const { contentWidth, defaultFontSize } = slipMetrics(slipLayout(config));
  expect([contentWidth, defaultFontSize]).toEqual([expect.closeTo(width, 2), fontSize]);
});
