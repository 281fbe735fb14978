/*
 * Drives a till through the chain of sales documents, from quotation to delivery note, billing
 * note and receipt, and compares the screen, the PDFs, the cloud records and the stock lot along
 * the way. Both tests start from shopWith, which puts 200 boxes in one lot, so 195 and 185 are
 * that start less five boxes for each note delivered. The steps build on one another: a document
 * is opened from the one it was issued from, and paths kept from the address lead back to earlier
 * pages.
 */
import { expect, it } from 'vitest';
import type { CloudWrite } from '../../contracts/cloud';
import { MAIN_BRANCH, collectionOf, keyOf, type StockLot } from '../../contracts/rules';
import { BOX, ITEM, NAME, inCloud, stockShop } from '../stock/steps';
import { Server, Till } from '../support';
import { VIEW, follow, issue } from './steps';

const CLINIC = { _id: 'customers:clinic', type: 'customer', name: 'คลินิกหมอวิชัย' };
const SELLER = { _id: 'contacts:seller', type: 'contact', contactType: 'contact', name: 'สมศรี ขายดี' };

/** Five boxes for 107 baht, VAT included. */
const offer = (_id: string, documentNo: string) => ({
  _id,
  documentNo,
  date: new Date().toISOString(),
  branch: { _id: MAIN_BRANCH, name: 'ร้านค้า' },
  to: CLINIC,
  toContact: SELLER,
  hasVAT: true,
  items: [{ _id: ITEM, displayName: NAME, unit: BOX, quantity: 5, pricePerUnit: 21.4, subtotal: 100, total: 107 }],
  billPrices: [
    { slug: 'discount', name: 'receipt.price.discount', priceType: 1, isDiscount: true, enabled: true },
    { slug: 'vat7', name: 'receipt.price.vat', priceType: 1, value: 7, price: 7, enabled: true, isInclude: true },
  ],
  subtotal: 100,
  grandTotal: 107,
});

/**
 * Customer, seller and stock come first; the documents then go to the cloud in a single commit
 * instead of through till.write.
 */
async function shopWith(...documents: { _id: string }[]): Promise<Till> {
  const till = await Till.newShop({ server: await Server.open() });
  await till.write(CLINIC, SELLER);
  await stockShop(till, [[BOX, { quantity: 200 }]]);
  // Collection and key both come from the _id, so its prefix alone decides what kind of document
  // the same offer fields become.
  const writes = documents.map((fields): CloudWrite => ({
    collection: collectionOf(fields._id),
    key: keyOf(fields._id),
    kind: 'set',
    fields,
  }));
  await till.savanto.call('cloud', 'commit', till.account, writes, true);
  return till;
}

/**
 * Gives one number per lot instead of a sum, so a second lot would fail the comparisons too.
 */
const boxesOf = async (till: Till) => (await till.records<StockLot>('inventory_stocks:')).map(lot => lot.quantity);

/**
 * Needs the billing note's own page to be open, and ends on the list, so the caller has to go to
 * its next page by itself.
 */
async function deleteBillingNote(till: Till): Promise<void> {
  await till.press('แก้ไข', VIEW);
  await till.press('ยกเลิกเอกสาร');
  await till.answer('ยกเลิกใบวางบิล');
  await till.reaches('/database/billing_note');
}

it('leads from a quotation to its receipt, and takes the goods once', async () => {
  const quotation = offer('quotations:2026-05-04T03:00:00.000Z', '260504-QUOTE001');
  const till = await shopWith(quotation);
  await till.goTo(`/database/quotation/view/${quotation._id}`);
  await till.sees(NAME, VIEW);
  const { pdf } = await issue(till, 'ออกใบส่งสินค้า');
  // The s flag lets the dots cross line breaks: the one PDF must hold the original's heading, the
  // quotation's number, the total and the copy's heading, in that order.
  expect(pdf.text()).toMatch(/ต้นฉบับ.*260504-QUOTE001.*107\.00.*สำเนา/s);
  await till.press('แก้ไข', VIEW);
  await till.sees('ที่ออกโดยใบเสนอราคานี้ ก่อนดำเนินการแก้ไข');

  await follow(till, 'เรียกดูใบส่งสินค้า', 'ไปยังหน้าใบส่งสินค้า', 'sv-delivery-note-view');
  // Without its leading # the hash is a path that goTo accepts, needed again once the billing note
  // is gone.
  const deliveryNote = await till.page.evaluate(() => location.hash.slice(1));
  expect(await boxesOf(till)).toEqual([200]);
  await issue(till, 'จัดส่งสินค้า และออกใบวางบิล');
  // The goods leave with the billing note, not with the delivery note: 200 - 5 = 195. Polled, as
  // the lot may change after the PDF is there.
  await expect.poll(() => boxesOf(till)).toEqual([195]);

  await follow(till, 'เรียกดูใบวางบิล', 'ไปยังหน้าใบวางบิล', 'sv-billing-note-view');
  await deleteBillingNote(till);
  await till.goTo(deliveryNote);
  expect((await issue(till, 'จัดส่งสินค้า และออกใบวางบิล')).question).toContain('จะไม่ตัดสต๊อกอีก');
  await follow(till, 'เรียกดูใบวางบิล', 'ไปยังหน้าใบวางบิล', 'sv-billing-note-view');
  await issue(till, 'ออกใบเสร็จรับเงิน', 'ยืนยันการออกใบเสร็จรับเงิน');
  await till.sees('เรียกดูใบเสร็จรับเงิน', VIEW);
  expect(await inCloud(till, 'receipts')).toMatchObject([{ status: 'paid', grandTotal: expect.closeTo(107) }]);
  // The array must match in length as well, so deleting and issuing the billing note again has
  // left a single movement of five boxes.
  expect(await inCloud(till, 'inventory_movements')).toMatchObject([{ quantity: -5 }]);
  expect(await boxesOf(till)).toEqual([195]);
});

it('delivers a batch, merges its billing notes, and brings them back', async () => {
  const notes = [1, 2, 3, 4].map(at => offer(`delivery_notes:2026-05-04T03:00:0${at}.000Z`, `260504-DELIVER${at}`));
  const till = await shopWith(...notes);
  await till.goTo('/database/delivery_note');
  await till.press('การจัดส่ง');
  await till.reaches('/database/delivery_note/delivery');
  for (const { documentNo } of notes) await till.click('.sv-row', documentNo);
  await till.press('ผู้ออกเอกสาร', 'sv-party-field');
  await till.click('sv-contact-selector .choose', SELLER.name);
  await till.click('sv-billing-fields sv-datepicker-input button');
  await till.press('ตกลง', 'sv-datepicker');
  await till.page.waitForFunction(() => document.querySelector<HTMLInputElement>('sv-billing-fields input')?.value);

  // Another till changes one of them after it was ticked.
  const edit = { collection: 'delivery_notes', key: keyOf(notes[3]._id), kind: 'merge', fields: { grandTotal: 1 } };
  // The ticked row is now out of date: its total was 107 on the page and is 1 in the cloud.
  await till.savanto.call('cloud', 'commit', till.account, [edit], true);
  await till.press('ตัดสต๊อกและจัดส่งสินค้า 4 รายการ');
  await till.answer('ตัดสต๊อกและจัดส่งสินค้า');
  expect(await till.answer('ปิด')).toContain(notes[3].documentNo);
  await till.sees('ตัดสต๊อกและจัดส่งสินค้า 1 รายการ');
  // Three notes went out and the changed one was held back and stays ticked: 200 - 3 * 5 = 185.
  await expect.poll(() => boxesOf(till)).toEqual([185]);

  await till.goTo('/database/billing_note');
  await till.press('รวมใบวางบิลหลายรายการ');
  await till.reaches('/database/billing_note/merge');
  // Only the first three were delivered and have billing notes, whose rows also show the delivery
  // note's number.
  for (const { documentNo } of notes.slice(0, 3)) await till.click('.sv-row', documentNo);
  await till.sees(CLINIC.name, 'sv-party-field');
  await till.press('พนักงานขาย/ติดต่อ', 'sv-party-field');
  await till.click('sv-contact-selector .choose', SELLER.name);
  await till.press('รวมใบวางบิล 3 รายการ');
  await till.answer('รวมใบวางบิล');
  await till.answer('ไปยังหน้าใบวางบิล');
  // 3 * 107 = 321, first in the open document and then in its row of the list.
  await till.sees('฿321.00', `${VIEW} .sv-total-grand`);
  await till.sees('฿321.00', 'sv-document-row');
  const merged = await till.page.evaluate(() => location.hash.slice(1));
  const { pdf } = await issue(till, 'ออกใบเสร็จรับเงิน', 'ยืนยันการออกใบเสร็จรับเงิน');
  expect(pdf.text()).toMatch(/ต้นฉบับ.*321\.00.*สำเนา/s);

  await till.press('เรียกดูใบเสร็จรับเงิน', VIEW);
  await till.press('ไปยังหน้าใบเสร็จรับเงิน', 'ion-action-sheet');
  await till.press('ยกเลิกใบเสร็จรับเงิน', '.sv-foot');
  await till.answer('ยกเลิกและไม่คืนสินค้า');
  await till.noLongerSees('ยกเลิกใบเสร็จรับเงิน', '.sv-foot');
  await till.goTo(merged);
  await till.sees('ออกใบเสร็จรับเงิน', VIEW);
  await deleteBillingNote(till);
  const back = { status: 'pending', grandTotal: expect.closeTo(107) };
  // Three matches and no fourth: the merged note is gone, and the notes it was made of are open
  // again with their own totals.
  expect(await inCloud(till, 'billing_notes')).toMatchObject([back, back, back]);
  expect(await boxesOf(till)).toEqual([185]);
});
