/*
 * Edits a quotation in the browser by keyboard, scanner and mouse, and compares the foot on the
 * screen with amounts worked out beforehand. Both tests start from a quotation that is committed
 * straight to the cloud and then opened, so creating one in the form plays no part. The foot comes
 * as four texts: sum, discount, VAT and grand total. After a change it is polled, because it may
 * lag behind the keys.
 */
import { addYears, format } from 'date-fns';
import { expect, it } from 'vitest';
import { MAIN_BRANCH, collectionOf, keyOf } from '../../contracts/rules';
import { inCloud } from '../stock/steps';
import { Server, Till } from '../support';
import { chooseVat, footOf, formLine, setDiscount, setLot, setQuantity } from './form-steps';

const ID = 'quotations:2026-05-04T03:00:00.000Z';
const SAVE = 'sv-document-edit-page sv-page-bar > ion-button:last-child';

const line = (number: number, vatType = 'vat7') => ({
  _id: `items:${number}`,
  displayName: `ยา ${number}`,
  unit: { name: 'กล่อง' },
  quantity: 1,
  pricePerUnit: 100,
  vatType,
});

/** A quotation without VAT, opened for editing in a shop that charges it. */
async function editing(items: object[]): Promise<Till> {
  const till = await Till.newShop({ server: await Server.open() });
  await till.write({ _id: MAIN_BRANCH, hasVAT: true, includeVAT: false });
  // The shop charges VAT but this quotation has it switched off, so the foot shows "-" for VAT
  // until a kind is chosen.
  const billPrices = [{ slug: 'vat7', value: 7, enabled: false }];
  const fields = { _id: ID, documentNo: '260504-QUOTE001', date: new Date().toISOString(), items, billPrices };
  const write = { collection: collectionOf(ID), key: keyOf(ID), kind: 'set', fields };
  await till.savanto.call('cloud', 'commit', till.account, [write], true);
  await till.goTo(`/database/quotation/edit/${ID}`);
  await till.sees('ยา 1', formLine(1));
  return till;
}

/**
 * The shown text is the number as its button displays it, such as "3x" for 3. Finding it on the
 * focused button proves that Enter took the value and gave the focus back, which the next Tab
 * starts from.
 */
async function typeNumber(till: Till, text: string, shown: string): Promise<void> {
  await till.type(text);
  await till.key('Enter');
  // The keys may all be in before the keypad is there.
  await till.sees(shown, `${formLine(1)} button:focus`);
}

it('takes lines from keyboard and scanner, and stores the foot that it shows', async () => {
  const till = await editing([line(1), line(2, 'vat0')]);
  expect(await footOf(till)).toEqual(['฿200.00', '฿0.00', '-', '฿200.00']);

  await till.click(`${formLine(1)} [name=lotNo]`);
  await till.key('Tab', 'Tab');
  // Read as ddMMyyyy this is 32 January 2030. The form still lets the fields after it be filled
  // in; the date is refused at the save.
  await till.type('32012030');
  await till.key('Tab');
  await typeNumber(till, '3', '3x');
  await till.key('Tab');
  await typeNumber(till, '50', '฿50.00');
  await expect.poll(() => footOf(till)).toEqual(['฿250.00', '฿0.00', '-', '฿250.00']);

  // A day that doesn't exist stops the save and gets the cursor.
  await till.click(SAVE);
  await till.page.waitForSelector(`${formLine(1)} [data-name=expiredDate] input:focus`);
  await setLot(till, 1, { expiredDate: format(addYears(new Date(), 1), 'ddMMyyyy') });

  await setDiscount(till, 150);
  await till.sees('ไม่สามารถกำหนดส่วนลดมากกว่าราคาสินค้าได้');
  // Backspace turns the 100 into 10, and 10 % of 250 is 25.
  await setDiscount(till, 100);
  await till.key('Backspace');
  await expect.poll(() => footOf(till)).toEqual(['฿250.00', '-฿25.00', '-', '฿225.00']);
  // With VAT on top, lines at 7 % and at 0 % stand side by side and the discount drops out: 7 % of
  // 150 is 10.50, and 250 + 10.50 = 260.50.
  await chooseVat(till, 'แยกภาษี');
  await expect.poll(() => footOf(till)).toEqual(['฿250.00', '-', '฿10.50', '฿260.50']);

  // Without the zero-rated line the discount is back.
  await setQuantity(till, 2, 0);
  await till.answer('ยกเลิกสินค้า');
  // 150 less 10 % is 135, 7 % of that is 9.45, and the two make 144.45.
  const foot = ['฿150.00', '-฿15.00', '฿9.45', '฿144.45'];
  await expect.poll(() => footOf(till)).toEqual(foot);
  await till.click(`${formLine(1)} [name=lotNo]`);
  await till.scan('LOT998877');
  await till.click(SAVE);
  await till.sees('LOT998877', 'sv-item-table-component');
  expect(await footOf(till)).toEqual(foot);
});

it('keeps all of 600 lines, and stays at the one that is worked on', async () => {
  const till = await editing(Array.from({ length: 600 }, (_, index) => line(index + 1)));
  await setLot(till, 1, { lotNo: 'A1' });
  await till.page.$eval(formLine(400), row => row.scrollIntoView({ block: 'center' }));
  await setQuantity(till, 400, 7);
  await till.page.waitForSelector(`${formLine(400)} :focus`);
  await till.click(SAVE);
  // 599 lines at 100 and one of 7 × 100 come to 60,600, so a line lost from the 600 would show
  // here.
  await till.sees('฿60,600.00', 'sv-document-view');
  expect(await inCloud(till, 'quotations')).toMatchObject([{ items: { length: 600 }, grandTotal: 60_600 }]);
});
