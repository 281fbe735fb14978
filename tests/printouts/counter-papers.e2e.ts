/*
 * Sells at the demo till and checks what comes out of the printers: receipts on two widths, dosage
 * labels on many sizes, and the messages when a printer or the cash drawer fails. openCounter
 * prepares the shop, the product and the print queues, setUp writes the print settings, and the
 * tests then sell and take the papers from the queue. A paper that is taken no longer counts as
 * untaken, so each test can tell at its end whether too much was printed.
 */
import { parse } from 'promptparse';
import { expect, it } from 'vitest';
import type { ItemRecord } from '../../contracts/rules';
import { backAtCounter, lastReceipt, nextCustomer, opens, payCash, ringUp } from '../pos/steps';
import { CashDrawer, type Pdf, PrintQueue, Till } from '../support';

// Sample products of the demo account; a strip of the first costs 10 baht.
const PARACETAMOL = '8859990100373';
/**
 * Mixes Thai, digits and the µ sign, and is too long for one line of a narrow slip.
 */
const LONG_NAME = 'ยาน้ำเชื่อมแก้ไอขับเสมหะสำหรับเด็กที่แพ้น้ำตาลผสมฟ้าทะลายโจรและวิตามินบี 12 ขนาด 50 µg';
const LABEL_PAPERS = [
  [100, 150],
  [100, 100],
  [100, 75],
  [100, 50],
  [90, 45],
  [85, 46],
  [80, 50],
];

const SHOP = {
  _id: 'contacts:profile',
  address: '99/1 ถนนพหลโยธิน ตำบลปากน้ำโพ อำเภอเมือง',
  province: 'นครสวรรค์',
  postalCode: '60000',
  phoneNumber: '056-123456',
  taxId: '0605561234567',
  hasVAT: true,
  includeVAT: true,
  qrCode: '081-2345678',
  qrName: 'มาลี ใจดี',
  receiptMessage: 'ขอให้หายไวๆ',
};

/** Lines wrap wherever the paper ends, so texts are compared without their blanks. */
const squeezed = (text: string) => text.replace(/\s/g, '');
/**
 * Checks that each text is somewhere on the paper, whatever its place or order.
 */
const expectOn = (paper: Pdf, ...texts: string[]) => {
  for (const text of texts) expect(squeezed(paper.text())).toContain(squeezed(text));
};
/**
 * A slip carries the receipt number as a code too, so the payment code is picked by its leading
 * 0002. Tag 54 of such a code holds the amount.
 */
const amountOfQR = (slip: Pdf) =>
  parse(slip.codes().find(code => code.startsWith('0002')) ?? '', true)?.getTagValue('54');

/**
 * The product's fields are written to the item that carries the paracetamol barcode; _id comes
 * last so that they cannot point elsewhere. The reload comes after the records and the local
 * setting, so that the page starts with both.
 */
async function openCounter(product: Partial<ItemRecord> = {}) {
  const queue = await PrintQueue.open('slips', 'labels');
  const till = await Till.demo({ queue });
  const { _id = '' } = (await till.records<ItemRecord>('items:')).find(item => item.barcodes?.includes(PARACETAMOL))!;
  await till.write<{ _id: string }>(SHOP, { ...product, _id });
  await till.page.evaluate(() => localStorage.setItem('isPromptpayQRWithGrandTotal', 'true'));
  await till.reload();
  return { queue, till };
}

/** For the branch, and for this till when it has its copy already. */
async function setUp(till: Till, kind: 'receipt' | 'label', settings: object): Promise<void> {
  const stored = (await till.records('print:')).map(({ _id }) => _id).filter(id => id.endsWith(kind));
  // The branch's id is always included, and the set keeps it from being written twice when it is
  // stored already.
  const ids = new Set([`print:contacts:profile:${kind}`, ...stored]);
  await till.write(...[...ids].map(_id => ({ _id, ...settings })));
}

const automatic = (name: string) => ({ printer: { name }, isPrintAfterPaid: true });

/**
 * Cash is typed first because the dialog opens on the cash entry; pressing the PromptPay channel
 * then directs the typing to the second amount. The after-sale dialog is left open.
 */
async function paySplit(till: Till, cash: string, byQR: string): Promise<void> {
  await till.key('F4');
  await opens(till, 'sv-calculator-modal');
  await till.type(cash);
  await till.press('พร้อมเพย์');
  await till.type(byQR);
  await till.key('Enter');
  await till.answer('ตรวจสอบเรียบร้อย');
  await opens(till, 'sv-thankyou-modal');
}

it('prints each sale’s own slip on both papers, with codes that are read back, though the dialog is closed at once', async () => {
  const { queue, till } = await openCounter({ name: LONG_NAME, displayName: LONG_NAME });
  for (const [width, cash, byQR] of [
    [57, '5', '13.00'],
    [80, '10.50', '7.50'],
  ] as const) {
    // Settings change between the two sales without a reload, so the second slip must already
    // follow the new width.
    await setUp(till, 'receipt', { ...automatic('slips'), paper: { width } });
    await ringUp(till, PARACETAMOL, PARACETAMOL);
    await till.click('.selected-item-row .price');
    await till.press('ส่วนลดสินค้า (%)');
    await opens(till, 'sv-numpad-modal');
    await till.type('10');
    await till.key('Enter');
    await till.sees('10%', 'sv-item-detail-popover');
    await till.press('ยืนยัน', 'sv-item-detail-popover');
    await backAtCounter(till);
    await paySplit(till, cash, byQR);
    // Closes the after-sale dialog at once, while the slip may still be on its way to the printer.
    await till.key('Enter');
    await backAtCounter(till);

    const [slip] = await queue.take(1, 'slips');
    // Two strips at 10 less 10% make 18, which both splits pay exactly: 5 + 13 and 10.50 + 7.50.
    // The number of the latest receipt ties the slip to this sale and not to the one before.
    const { documentNo } = await lastReceipt(till);
    expect([slip.pages, Math.round(slip.width)]).toEqual([1, width]);
    expectOn(slip, 'ใบกำกับภาษีอย่างย่อ', `1. ${LONG_NAME}`, `2. ส่วนลด ${LONG_NAME}`, '60000 นครสวรรค์', 'ขอให้หายไวๆ');
    // The discount is 2.00, and the VAT contained in 18 is 18 × 7 / 107, rounded to 1.18.
    for (const row of [/-2\.00$/m, /1\.18$/m, /ยอดสุทธิ\s+18\.00/, new RegExp(`โดยพร้อมเพย์ +${byQR}`)])
      expect(slip.text()).toMatch(row);
    expect(slip.codes()).toContain(documentNo);
    // The code asks for the part paid by PromptPay, not for the whole 18.
    expect(amountOfQR(slip)).toBe(byQR);
  }
  expect(await queue.untaken('labels')).toBe(0);
});

it('prints a label as the pharmacist has written it: at once, after payment, and again from the picker', async () => {
  // Evening and bedtime are left open: the evening is filled in by hand below, and bedtime is
  // printed as a dash.
  const content = { dosage: 1, times: 3, afterMeals: true, numBreakfast: 1, numLunch: '½' };
  const { queue, till } = await openCounter({ dosageUnitName: 'เม็ด', content });
  await setUp(till, 'label', { ...automatic('labels'), content_from: 'ภญ. มาลี ใจดี', content_license_no: 'ภ.12345' });
  // Needs a barcode to be scanned by, and must be another product, so that the two labels can be
  // told apart.
  const other = (await till.records<ItemRecord>('items:')).find(
    item => item.barcodes?.length && !item.barcodes.includes(PARACETAMOL) && !item.reports?.length,
  )!;
  await ringUp(till, PARACETAMOL, other.barcodes![0]);

  await till.click('.selected-item-0 .information');
  // Two characters are below the minimum of four, so this attempt prints nothing and the next
  // label taken is the corrected one.
  await till.fill({ '[name=content_num_dinner]': 'ครึ่ง', '[name=content_suggestion]': 'ยา' });
  await till.press('พิมพ์ตอนนี้');
  await till.sees('คำแนะนำการใช้ต้องมีอย่างน้อย 4 ตัวอักษร');
  await till.fill({ '[name=content_suggestion]': 'ดื่มน้ำตามมากๆ' });
  await till.press('หลังอาหารทันที');
  await till.press('พิมพ์ตอนนี้');
  const written = ['ใช้ครั้งละ 1 เม็ด หลังอาหารทันที เช้า กลางวัน เย็น', '1 เม็ด ½ ครึ่ง -', 'ดื่มน้ำตามมากๆ', 'ภญ. มาลี ใจดี (ภ.12345)'];
  // Taken before the form is saved: printing now uses what stands in the fields.
  const [now] = await queue.take(1, 'labels');
  expectOn(now, ...written);
  await till.press('บันทึก');
  await backAtCounter(till);

  await payCash(till, '1000');
  // Both products come as one job of two pages. No paper size was set, so this is the default of
  // 80 × 50 mm.
  const [both] = await queue.take(1, 'labels');
  expect([both.pages, Math.round(both.width), Math.round(both.height)]).toEqual([2, 80, 50]);
  expectOn(both, ...written, other.name!);

  await till.press('พิมพ์ฉลากยา');
  await till.answer('พิมพ์ฉลากยา');
  // Both products start out chosen; this press takes paracetamol out, which leaves 1 to print.
  await till.press('พาราเซตามอล', 'sv-print-label');
  await till.press('พิมพ์ฉลากยา 1 รายการ');
  const [picked] = await queue.take(1, 'labels');
  expect(picked.pages).toBe(1);
  expectOn(picked, other.name!);
});

it('fits the longest directions on every label paper, in English', async () => {
  const sentence = 'รับประทานติดต่อกันทุกวันจนหมดตามที่แพทย์สั่ง ห้ามหยุดยาเองแม้อาการดีขึ้นแล้ว ';
  // 114 characters of directions with a marker word at the very end. If the marker is on the
  // label, the text before it was not cut short.
  const long = (end: string) => sentence.repeat(2).slice(0, 114).concat(` ${end}`);
  const { queue, till } = await openCounter({
    name: LONG_NAME,
    dosageUnitName: 'ช้อนชา',
    content: { dosage: long('DOSE'), times: 3, hours: 8, beforeMeals: true, numBreakfast: 1, numBeforeBed: 'ครึ่งช้อนชา' },
    remarks: { remark: long('USE'), customer: long('END') },
  });
  const languages = (await till.records('app_config:')).filter(({ _id }) => _id.endsWith(':language'));
  const ids = new Set(['app_config::language', ...languages.map(({ _id }) => _id)]);
  // Only the labels turn English. The page stays Thai, so the buttons are still found by their
  // Thai words.
  await till.write(...[...ids].map(_id => ({ _id, app: 'th-TH', label: 'en-US' })));
  await till.reload();
  await ringUp(till, PARACETAMOL);
  await till.click('.selected-item-0 .information');

  // The product's form stays open throughout; only the paper settings change before each print.
  // Everything must fit on one page of exactly that size.
  for (const [width, height] of LABEL_PAPERS) {
    await setUp(till, 'label', { printer: { name: 'labels' }, paper: { width, height }, fontSize: 8 });
    await till.press('พิมพ์ตอนนี้');
    const [label] = await queue.take(1, 'labels');
    expect([label.pages, Math.round(label.width), Math.round(label.height)]).toEqual([1, width, height]);
    expectOn(label, 'Patient Name', 'DOSE', 'Before Meals', 'Every 8 Hours', 'USE', 'END', 'Pharmacist');
  }
});

it('says so when a paper or the drawer won’t come, and tries again on request', async () => {
  const { queue, till } = await openCounter();
  const drawer = await CashDrawer.open();
  till.savanto.expectErrors(/not printed/);
  // The two papers fail in different ways: the label has no printer set, while the receipt names a
  // queue that is removed before the sale.
  await setUp(till, 'label', { isPrintAfterPaid: true });
  await setUp(till, 'receipt', automatic('labels'));
  queue.remove('labels');
  await ringUp(till, PARACETAMOL);
  await payCash(till, '20');
  await till.sees('ยังไม่พบการตั้งค่าเครื่องพิมพ์ฉลากยา');
  await till.sees('พิมพ์ใบเสร็จรับเงินไม่สำเร็จ');
  await till.press('เปิดลิ้นชักเก็บเงิน');
  await till.sees('โปรดตรวจสอบข้อมูลการตั้งค่าลิ้นชักเก็บเงิน (5)');
  await nextCustomer(till);

  // The command is set in decimal numbers and reaches the drawer as bytes: 27, 112, 0 arrive as
  // hexadecimal 1b, 70, 00.
  const cable = { cashDrawerByUSB: true, cashDrawerPortName: drawer.port, cashDrawerCommand: '27,112,0' };
  await setUp(till, 'label', { isPrintAfterPaid: false });
  await setUp(till, 'receipt', { ...automatic('slips'), numReceipts: 2, ...cable });
  await ringUp(till, PARACETAMOL);
  await payCash(till, '10');
  await till.sees('รับชำระพอดี ไม่มีเงินทอน');
  // numReceipts asks for two slips after payment. Both are taken here, so that the one printed on
  // request can be counted by itself.
  await queue.take(2, 'slips');
  await till.press('เปิดลิ้นชักเก็บเงิน');
  await expect.poll(() => drawer.received).toBe('1b7000');
  await till.press('พิมพ์ใบเสร็จรับเงิน');
  await till.answer('พิมพ์ใบเสร็จรับเงิน');
  await queue.take(1, 'slips');
  expect(await queue.untaken('slips')).toBe(0);
});
