/*
 * Takes a new shop through its settings pages to a sale that prints by itself, and switches the
 * language while a sale is open. The first test is one long path: what is saved on one page is
 * looked for on later pages, in the stored record and finally on paper. The print queue and the
 * serial port are opened by the test, so it can read back what the till sends to them. The sale at
 * the end relies on the tax, rounding, receipt and printer settings saved before it.
 */
import path from 'node:path';
import { expect, it } from 'vitest';
import { PARACETAMOL, stockPharmacy } from '../pos/pharmacy';
import { shelfProduct } from '../pos/shelf';
import { cartOf, ringUp, sell } from '../pos/steps';
import { CashDrawer, PrintQueue, Server, Till } from '../support';
import { MAIN_BRANCH, SUBMIT, choose, contact, flip, openSettings, save, switchesOf, toCounter, toast } from './steps';

const SYRUP = '8850000002011';
const BANK_CODE = '00020101021130360016A0000006770101120112th.co.bank016304B1F2';
const RECEIPTS = 'sv-settings-section:nth-of-type(2)';

it('takes a new shop from its profile to slips that print by themselves', async () => {
  const [queue, drawer] = [await PrintQueue.open('labels', 'slips'), await CashDrawer.open()];
  const till = await Till.newShop({ queue, server: await Server.open() });
  const syrup = shelfProduct('syrup', 'Syrup', [{ name: 'ขวด', barcode: SYRUP, sold: { irregular_customer: 95.5 } }]);
  await till.write<{ _id: string }>(...syrup);
  await till.write<{ _id: string; [field: string]: unknown }>(
    // A new shop starts with a stand-in name; the sale screen asks only when there is none.
    { _id: MAIN_BRANCH, name: '' },
    { _id: 'contacts:supplier', type: 'contact', name: 'บริษัทยา', taxId: '0105551234567' },
    // The system doesn't list a port that is made by software.
    { _id: `print:${MAIN_BRANCH}:receipt`, cashDrawerPortName: drawer.port },
  );
  await till.reload();
  expect(await till.answer('ตกลง')).toContain('ยังไม่ได้ระบุชื่อร้านค้า');
  await till.reaches('/setting/profile');

  // Two faults at once: a name of two letters, and the supplier's tax number. The name is reported
  // first and gets the focus; the duplicate number comes up only when the name passes.
  await till.fill({ '[name=name]': 'ยา', '[name=taxId]': '0105551234567' });
  await till.key('Enter');
  expect(await toast(till, 'error')).toContain('โปรดตรวจสอบข้อมูล');
  expect(await till.text('.sv-fault')).toContain('4');
  expect(await till.page.$('input[name=name]:focus')).toBeTruthy();
  // The space at the end must not reach the record, which is compared below with the bare name.
  await till.fill({ '[name=name]': 'บ้านยาสุขใจ ' });
  await till.key('Enter');
  expect(await toast(till, 'error')).toContain('เลขประจำตัวผู้เสียภาษีซ้ำ');
  await till.fill({ '[name=taxId]': '0105559876543' });
  await (await till.page.$('input[type=file]'))!.uploadFile(path.join(import.meta.dirname, 'logo.png'));
  await till.page.waitForSelector('sv-avatar-uploader img');
  await save(till);
  await till.sees('บ้านยาสุขใจ', 'sv-setting-page nav header');
  await till.page.waitForSelector('sv-setting-page nav header img');

  await openSettings(till, 'ใบเสร็จรับเงินหลังชำระสินค้า');
  const inUse = 'sv-text-field:has(.sv-tag-good)';
  await till.click('[name=rawQRCode]');
  // Scanned as on a Thai keyboard layout, the code must still arrive character for character.
  await till.scan(BANK_CODE, 'th');
  await till.page.waitForSelector(`${inUse} [name=rawQRCode]`);
  expect(await till.page.$eval('textarea[name=rawQRCode]', ({ value }) => value)).toBe(BANK_CODE);
  // With the bank code cleared and the phone number too short, neither field may carry the tag of
  // the code in use.
  await till.fill({ '[name=rawQRCode]': '', '[name=qrCode]': '081234' });
  await expect.poll(() => till.texts(inUse)).toEqual([]);
  // The x and the eleventh digit are dropped: 08x123456789 becomes 081-2345678.
  await till.fill({ '[name=qrCode]': '08x123456789', '[name=receiptMessage]': 'หายไวๆ นะคะ' });
  for (const words of ['TAX ID: 0105559876543', '081-2345678', 'หายไวๆ นะคะ']) await till.sees(words, 'sv-e-receipt');
  await till.page.waitForSelector('sv-e-receipt img[src^="data:image/jpeg"]');
  await till.sees('พร้อมเพย์', inUse);
  await save(till);

  await openSettings(till, 'การคำนวณมูลค่าสินค้า');
  await flip(till, 'ร้านค้าจดทะเบียน', 'แยกภาษี', 'SATANG');
  expect(await switchesOf(till)).toEqual([true, false, true, false, false, true]);
  // The switches exclude one another. The same tax label again puts the third out and the second
  // back on, and ROUND UP takes over from SATANG.
  await flip(till, 'แยกภาษี', 'ROUND UP');
  expect(await switchesOf(till)).toEqual([true, true, false, true, false, false]);
  // A double click is one save.
  await till.click(SUBMIT);
  await till.page.waitForSelector('.toast-success');
  await till.page.hover('.toast-success');
  // Clicked from inside the page, because a real click would move the pointer off the toast. A
  // second save would leave another toast after the first is put away.
  await till.page.$eval(SUBMIT, button => (button as HTMLElement).click());
  await toast(till, 'success');
  expect(await till.texts('.toast-success')).toEqual([]);

  // Saved again with the logo untouched, the record keeps the picture and the other pages' fields.
  await openSettings(till, 'โปรไฟล์ร้านค้า');
  await till.fill({ '[name=phoneNumber]': '02-111 2222' });
  await save(till);
  expect(await contact(till)).toMatchObject({
    ...{ name: 'บ้านยาสุขใจ', avatar: '', _attachments: { 'avatar.jpg': {} } },
    ...{ qrCode: '081-2345678', hasVAT: true, includeVAT: true, thaiBahtCalculation: 'roundUp', configFlag: 2 },
  });

  await openSettings(till, 'เครื่องพิมพ์และอุปกรณ์');
  await choose(till, RECEIPTS, 'slips');
  await flip(till, 'ระบบจะพิมพ์ใบเสร็จรับเงินอัตโนมัติ');
  await till.press('2 ใบ');
  // Nothing on this page is saved yet, so the two sample slips show that the trial print goes by
  // the choices on the screen.
  await till.press('ทดสอบพิมพ์ใบเสร็จรับเงิน');
  for (const sample of await queue.take(2, 'slips')) expect(sample.text()).toMatch(/SAMPLE[^]*1,050\.00/);
  await till.press('ทดสอบพิมพ์ฉลากยา');
  const [label] = await queue.take(1, 'labels');
  // A precision of -0.5 lets the size differ by less than 10^0.5 / 2, about 1.58, so a page
  // rounded to whole printer units still passes.
  expect(label).toMatchObject({ pages: 1, width: expect.closeTo(100, -0.5), height: expect.closeTo(50, -0.5) });
  expect(label.text()).toContain('8888888888888');

  await till.press('ทดสอบเปิดลิ้นชักเก็บเงิน');
  expect(await toast(till, 'error')).toContain('RJ11 to USB');
  await flip(till, 'F12');
  await till.fill({ '[name=cashDrawerCommand]': '27,112,48' });
  await till.press('ทดสอบเปิดลิ้นชักเก็บเงิน');
  // The command is typed as decimal bytes and read back in hex: 27, 112, 48 are 1b, 70, 30.
  await expect.poll(() => drawer.received).toBe('1b7030');
  await save(till);

  await toCounter(till);
  // The price of 95.50 is rounded up to 96, which leaves 4 of the 100 paid.
  expect(await sell(till, [SYRUP], '100')).toMatchObject({ grandTotal: 96, change: 4, hasVAT: true });
  const slips = await queue.take(2, 'slips');
  for (const words of ['บ้านยาสุขใจ', '0105559876543', '96.00', 'หายไวๆ']) expect(slips[1].text()).toContain(words);
  // The phone number 0812345678 stands in the payment code with 0066 in place of its first 0.
  expect(slips[0].codes()).toContainEqual(expect.stringContaining('0066812345678'));
  // Nothing is left over: the sale printed two slips, not three, and no label.
  expect([await queue.untaken('slips'), await queue.untaken('labels')]).toEqual([0, 0]);
});

it('comes back in English with the open sale still there', async () => {
  const till = await stockPharmacy(await Till.newShop({ server: await Server.open() }));
  await ringUp(till, PARACETAMOL);
  await openSettings(till, 'ภาษาไทยและภาษาอังกฤษ');
  await till.press('English');
  await till.click(SUBMIT);
  await till.answer('ปิด');
  // Closing the restart question must leave no language record behind; only agreeing to restart
  // stores the choice.
  expect(await till.records('app_config:')).toEqual([]);

  await till.click(SUBMIT);
  await till.answer('รีสตาร์ท');
  await till.reaches('/pos');
  await expect.poll(() => cartOf(till)).toEqual([expect.stringContaining('Paracetamol')]);
  await till.isFree();
  await openSettings(till, 'Set Thai and English');
  await expect.poll(() => till.texts('.sv-chip[aria-pressed=true]')).toEqual(['English', 'ภาษาไทย']);
  await openSettings(till, 'Privacy Policy');
  await till.sees('The demo account', 'article');
  await till.press('Close');
  await till.sees('Store Profile', 'sv-setting-page [aria-current=true]');
});
