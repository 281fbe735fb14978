/*
 * Draws whole documents to PDF and reads their text back, so the expectations concern what stands
 * on the printed pages. One helper merges a test's changes into a common document, draws the
 * chosen kind and splits the text by page. The last two tests call the functions for total rows
 * and source lines directly, without drawing.
 */
import { describe, expect, it } from 'vitest';
import { drawnPdf } from '../../../tests/support/drawn-pdf';
import { TradeDocument } from '../../core/documents';
import { documentTemplates, type PrintedKind, type TemplateChoice } from './document-templates';
import type { DocumentPrintInput, PrintLine, PrintParty } from './print-input';
import { billedSource, paidSource } from './source-lines';
import { totalRows } from './totals';

/**
 * Shared by the branch, the customer and the delivery place, so tests have to tell these apart by
 * name.
 */
const address = {
  address: '99/12 หมู่ที่ 4 อาคารศูนย์การแพทย์เฉลิมพระเกียรติ ถนนมิตรภาพ ตำบลในเมือง อำเภอเมืองนครราชสีมา',
  province: 'นครราชสีมา',
  postalCode: '30000',
  phoneNumber: '044123456',
};
/**
 * 3 × 105 less 3 × 5 gives the subtotal of 300. It has no lot; the common document adds one.
 */
const line: PrintLine = {
  displayName: 'ยาน้ำแก้ไอผสมมะขามป้อม สูตรไม่มีน้ำตาล 50 µg',
  barcode: '8851234567893',
  unit: { name: 'ขวด' },
  quantity: 3,
  pricePerUnit: 105,
  discountPrice: 5,
  subtotal: 300,
};
/**
 * The sums agree with one another: 12000 less 10% is 10800, 7% of that is 756, and together they
 * make 11556. They do not follow from the single item, worth 300, so a test may swap the items
 * without touching the totals.
 */
const DOCUMENT: DocumentPrintInput & { from: PrintParty } = {
  documentNo: 'DN-260312-001',
  date: '2026-03-12T12:00:00',
  refNo: 'PO-77',
  documentRemark: 'โปรดตรวจนับสินค้าก่อนลงชื่อรับ',
  branch: { name: 'ร้านยาสุขใจ', branchName: 'สำนักงานใหญ่', taxId: '0105551234567', ...address },
  to: { name: 'คลินิกหมอสมชาย', taxId: '0305559876543', ...address },
  from: { name: 'บริษัทยาไทย' },
  items: [{ ...line, stocks: [{ lotNo: 'B2', expiredDate: '2028-07-25T12:00:00' }] }],
  hasVAT: true,
  billPrices: [
    { slug: 'discount', priceType: 1, value: 10, price: -1200 },
    { slug: 'vat7', priceType: 1, value: 7, price: 756 },
  ],
  totalBeforeDiscount: 12000,
  totalAfterDiscount: 10800,
  taxableValue: 10800,
  subtotal: 10800,
  grandTotal: 11556,
};

async function print(kind: PrintedKind, changes: DocumentPrintInput = {}, choice?: TemplateChoice) {
  // The merge is shallow: a changed field such as items or shipTo replaces the common one whole.
  const document = Object.assign(new TradeDocument(), DOCUMENT, changes);
  // A kind may yield several templates, such as an original and its copy; their pages follow one
  // another in one PDF.
  const pdf = await drawnPdf(documentTemplates(kind, document, choice).flatMap(template => template.describe()));
  // Runs of spaces become one, so an expected text can span neighbouring cells. The piece after
  // the last form feed is dropped, as it is no page.
  return { pdf, pages: pdf.text().replace(/ +/g, ' ').split('\f').slice(0, -1) };
}

/**
 * The grand total of 11556 in words.
 */
const WORDS = 'หนึ่งหมื่นหนึ่งพันห้าร้อยห้าสิบหกบาทถ้วน';
/**
 * Written out instead of imported, so a change of the printed wording shows up here.
 */
const CONTINUED = 'มีรายการต่อในหน้าถัดไป';
/**
 * The same object forty times, which is enough to need a second page.
 */
const forty = Array<PrintLine>(40).fill(line);

describe('on A4', () => {
  it('keeps the figures for the last page', async () => {
    const { pages } = await print('quotation', { items: forty });
    expect(pages).toHaveLength(2);
    for (const text of ['ร้านยาสุขใจ', '15.00 300.00', CONTINUED, 'Page 1 of 2']) expect(pages[0]).toContain(text);
    expect(pages[0]).not.toContain('11,556.00');
    // '40 8851234567893' is the number and barcode of the last row, which proves that the list ran
    // to its end.
    for (const text of ['DN-260312-001', '40 8851234567893', '-1,200.00', '11,556.00', WORDS, 'Page 2 of 2'])
      expect(pages[1]).toContain(text);
  });

  it('follows the original with its copy', async () => {
    const { pages } = await print('deliveryNote', {
      creditSaleDays: 30,
      shipTo: { _id: 'a', name: 'คลังกลาง', ...address },
    });
    // Captures what stands directly before the title. Original and copy count their pages
    // separately, hence 'Page 1 of 1' on the second page.
    expect(pages.map(page => /(\S+)ใบส่งสินค้า\/ใบกำกับภาษี/.exec(page)?.[1])).toEqual(['ต้นฉบับ', 'สำเนา']);
    for (const text of ['30 วัน', 'คลังกลาง', 'Lot No: B2', 'EXP: 25/07/2028', 'Page 1 of 1'])
      expect(pages[1]).toContain(text);
  });

  it('addresses a purchase to the supplier', async () => {
    const { pages } = await print('purchaseOrder', { fromContact: { name: 'Seller' }, toContact: { name: 'Buyer' } });
    // The s flag lets the pattern run across lines, so it checks the order too: issuer, supplier,
    // then the two contacts. The customer must be absent.
    expect(pages[0]).toMatch(/ร้านยาสุขใจ.*ผู้ขายสินค้า บริษัทยาไทย.*Seller Buyer/s);
    expect(pages[0]).not.toContain('คลินิก');
  });

  it('keeps a remark of very many lines within the foot', async () => {
    // 151 lines, well over the limit of 20. Comparing with an array of one also proves that no
    // second page arises.
    const { pages } = await print('purchaseReturnOrder', { documentRemark: `${'-\n'.repeat(150)}END` });
    expect(pages).toEqual([expect.stringMatching(/ใบคืนสินค้า.*8851234567893.*END/s)]);
  });

  it('leaves date and lots out of a receipt only', async () => {
    // Both kinds get the same choice; the goods receipt still prints date and lot.
    const choice: TemplateChoice = { paper: { type: 'a4', date: false }, displayStockInfo: false };
    expect((await print('receipt', {}, choice)).pages[0]).not.toMatch(/12\/03\/2026|Lot No/);
    expect((await print('goodsReceipt', {}, choice)).pages[0]).toMatch(/12\/03\/2026.*Lot No/s);
  });

  it('lists the notes of a merged billing note', async () => {
    const items = [{ deliveryNote: { documentNo: 'DN-1' }, items: [{}], subtotal: 100, grandTotal: 107 }];
    // Nothing stands between 100.00 and 107.00, because discount and VAT are blank.
    expect((await print('billingNote', { itemType: 'document', items })).pages[0]).toMatch(
      /DELIVERY NOTE.*DN-1 สินค้า 1 รายการ 100.00 107.00/s,
    );
  });
});

it('fills the continuous form', async () => {
  // Twenty lines already take two of these shorter pages.
  const { pdf, pages } = await print('deliveryNote', { items: forty.slice(20) }, { paper: { type: 'fanfold' } });
  expect([pdf.width, pdf.height].map(Math.round)).toEqual([210, 280]);
  expect(pages.map(page => [page.includes('CASH'), page.includes(CONTINUED), page.includes(WORDS)])).toEqual([
    [true, true, false],
    [true, false, true],
  ]);
  expect(pages[1]).toMatch(/10,800.00.*756.00.*11,556.00/s);
});

it('explains discount and VAT only where they change something', () => {
  expect(totalRows(DOCUMENT).map(([, amount]) => amount)).toEqual([12000, -1200, 10800, 10800, 756]);
  // When the discount leaves the total as it was and nothing is taxable, the three in-between sums
  // go and two rows remain.
  const plain = { ...DOCUMENT, totalAfterDiscount: 12000, taxableValue: 0 };
  expect(totalRows(plain).map(([label]) => label)).toEqual(['ส่วนลดท้ายบิล (10%)', 'ภาษีมูลค่าเพิ่ม (7%)']);
});

it("repeats a delivery note's number as a reference on a receipt, but not on a billing note", () => {
  const source = { deliveryNote: { documentNo: 'DN-1' }, refNo: 'DN-1', items: [{}, {}], grandTotal: -5 };
  // The billing note keeps the negative amount of -5, while the receipt below raises it to 0.
  expect(billedSource(source)).toMatchObject({ description: 'สินค้า 2 รายการ', amount: -5 });
  expect(paidSource(source)).toMatchObject({ description: 'DN-1, (สินค้า 2 รายการ)', amount: 0 });
});
