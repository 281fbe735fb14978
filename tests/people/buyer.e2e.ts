/*
 * Chooses the buyer of a sale at the counter and follows what hangs on that choice: allergies,
 * remarks and past purchases. The tests run from a single till to two tills of one shop, where one
 * till writes and the other has to learn of it. Faults are made on purpose, by altering messages
 * in the browser or by stopping or freezing the server. Where a test looks for another till's
 * data, it first makes sure that the writer's records have gone out.
 */
import { expect, it } from 'vitest';
import { PARACETAMOL as STOCKED, stockPharmacy } from '../pos/pharmacy';
import { backAtCounter, chooseBuyer, opens, ringUp, sell } from '../pos/steps';
import { Server } from '../support/server';
import { Till } from '../support/till';

const MENU = 'sv-contact-selector';
const FIELD = 'sv-contact';
const PARACETAMOL = '8859990100373';

const customer = (key: string, name: string, more = {}) => ({
  _id: `customers:${key}`,
  type: 'customer',
  name,
  ...more,
});
/**
 * The id joins the customer's id and the drug in lower case, so one customer has one record for a
 * drug, and all her allergies can be read by the prefix "drug_allergies:customers:somporn:".
 */
const allergy = (key: string, name: string) => {
  const keyword = name.toLowerCase();
  return { _id: `drug_allergies:customers:${key}:${keyword}`, type: 'drug_allergy', name, keyword };
};

const SOMPORN = [
  customer('somporn', 'สมพร วงศ์สุวรรณ'),
  allergy('somporn', 'Amoxicillin'),
  allergy('somporn', 'Aspirin'),
];

const namesIn = (till: Till) => till.texts(`${MENU} .choose > :first-child`);

/** A pull goes behind whatever the till still has to send. */
const allSent = (till: Till) => till.savanto.call('cloud', 'pull', till.account, { collection: 'print', where: [] });

/**
 * Opens the menu of the customer who is chosen already; without a buyer the field has no such
 * entries to press.
 */
async function act(till: Till, entry: string): Promise<void> {
  await till.click(`${FIELD} button`);
  await till.press(entry, 'ion-popover');
}

it('finds a customer by three letters, and makes a new one with her allergy', async () => {
  const till = await Till.demo();
  // These names run from กมล 100 to กมล 139 and sort ahead of สมพร, so she isn't in the list until
  // it has grown.
  const many = Array.from({ length: 40 }, (_, index) => customer(`k${index}`, `กมล ${100 + index}`));
  await till.write(...SOMPORN, customer('sompong', 'สมพงษ์ ใจดี', { phoneNumber: '0812345678' }), ...many);

  // The list grows as the mark goes down, and Escape leaves the sale as it was.
  await till.key('F2');
  await till.sees('กมล 100', MENU);
  // Each attempt presses the arrow three times before it reads the names, so the polling itself
  // moves the mark down until the list has grown far enough.
  await expect
    .poll(async () => (await till.key('ArrowDown', 'ArrowDown', 'ArrowDown'), namesIn(till)))
    .toContain('สมพร วงศ์สุวรรณ');
  await till.key('Escape');
  await till.noLongerSees('กมล', MENU);

  // On a screen so tall that the first page can't be scrolled, the next one comes by itself.
  await till.resize(1280, 1600);
  await till.key('F2');
  // This is the 21st of the forty names, and no key or scroll has asked for it.
  await till.sees('กมล 120', MENU);
  await till.key('Escape');
  await till.resize(1280, 720);

  // No key waits for the menu or for the search.
  await till.key('F2');
  await till.type('สมพ');
  // The letters match สมพงษ์ and สมพร in that order, so two steps down reach สมพร. The keys are
  // sent without a look at the list, so none of them may be lost while it loads.
  await till.key('ArrowDown', 'ArrowDown', 'Enter');
  await till.sees('สมพร วงศ์สุวรรณ แพ้ยา Amoxicillin, Aspirin', FIELD);
  expect(await till.page.$(`${FIELD} .sv-dot`)).not.toBeNull();
  await act(till, 'ยกเลิก');
  await backAtCounter(till);
  // The dot stands for a buyer with allergies and must go with her, or the next sale would seem to
  // have one.
  expect(await till.page.$(`${FIELD} .sv-dot`)).toBeNull();

  // Escape closes the suggestions, then the dialog, and the menu stays.
  await till.key('F2');
  await till.press('เพิ่มลูกค้า', MENU);
  await till.page.waitForSelector('input[name=name]:focus');
  await till.fill({ '#allergic-drug': 'para' });
  await till.sees('Paracetamol', 'sv-product-selector');
  await till.key('Escape');
  await till.noLongerSees('Paracetamol', 'sv-product-selector');
  await till.click('input[name=name]');
  await till.key('Escape');
  await backAtCounter(till);

  // A symptom needs its drug, and no suggestion for an earlier text takes the place of the drug that is typed.
  await till.press('เพิ่มลูกค้า', MENU);
  // The phone number belongs to สมพงษ์ already. That is reported later, once the missing drug has
  // been filled in.
  await till.fill({ 'input[name=name]': 'มาลี รักดี', 'input[name=phoneNumber]': '0812345678' });
  await till.fill({ 'input[name=drugAllergySymptom]': 'ผื่นคัน' });
  await till.press('เพิ่มลูกค้า', 'ion-modal');
  await till.sees('โปรดระบุยาที่แพ้', 'ion-modal');
  await till.page.waitForSelector('#allergic-drug:focus');
  await till.type('p');
  await till.sees('Paracetamol', 'sv-product-selector');
  // The three keys follow each other at once, while the list may still hold the matches for "p".
  // The arrow must not mark one of those: Enter keeps "px" and moves on to the symptom.
  await till.key('x', 'ArrowDown', 'Enter');
  await till.page.waitForSelector('input[name=drugAllergySymptom]:focus');
  expect(await till.page.$eval('input#allergic-drug', ({ value }) => value)).toBe('px');
  await till.fill({ '#allergic-drug': 'para' });
  await till.sees('Paracetamol', 'sv-product-selector');
  await till.key('ArrowDown', 'Enter');
  await till.press('เพิ่มลูกค้า', 'ion-modal');
  await till.sees('โทรศัพท์ลูกค้าซ้ำกับที่มีในระบบ');
  await till.fill({ 'input[name=phoneNumber]': '0899999999' });
  await till.click('input[name=name]');
  await till.key('Enter', 'Enter');
  await till.sees('มาลี รักดี แพ้ยา Paracetamol', FIELD);
  await backAtCounter(till);
  const created = (await till.records('customers:')).filter(({ name }) => name === 'มาลี รักดี');
  expect(created).toMatchObject([{ customerType: 'irregular_customer', user: { name: 'เจ้าของร้าน' } }]);
  // The new customer's id is made by the app, so it is taken from the record found by name and
  // used as the prefix for her allergies.
  expect(await till.records(`drug_allergies:${created[0]._id}:`)).toMatchObject([
    { keyword: 'paracetamol', symptom: 'ผื่นคัน' },
  ]);

  // The counter has its keys back, and warns.
  await till.scan(PARACETAMOL);
  expect(await till.answer('เรียกดูข้อมูลการแพ้ยา')).toContain('มาลี รักดี');
  await till.sees('ผื่นคัน', 'sv-customer-drug-allergy-modal');
});

it('says so when allergies can’t be read, and keeps the remarks of a sale', async () => {
  const till = await Till.demo();
  await till.write(...SOMPORN);
  // The errors are announced before they are provoked, since the till reports the failed read as
  // well as showing it.
  till.savanto.expectErrors(/161\.004|132\.007/);
  // Renames the method in messages that ask for allergies, so the server can't answer them, and
  // passes other messages on unchanged. The flag is looked up at each send, so setting it later
  // mends the connection without a reload, and the retry button has something to succeed with.
  await till.page.evaluate(() => {
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (text: string) {
      const isBroken = !sessionStorage.getItem('mended') && text.includes('drug_allergies:');
      send.call(this, isBroken ? text.replace('"allDocs"', '"nothing"') : text);
    };
  });
  await chooseBuyer(till, 'สมพร');
  // A failed read must not look like a customer without allergies.
  await till.sees('อ่านข้อมูลการแพ้ยาไม่ได้', FIELD);
  await act(till, 'แพ้ยา');
  await till.sees('อ่านข้อมูลการแพ้ยาไม่ได้', 'ion-modal');
  await till.page.evaluate(() => sessionStorage.setItem('mended', 'yes'));
  await till.press('ลองอีกครั้ง');
  await till.sees('Aspirin', 'ion-modal');
  await till.key('F8');
  await till.sees('แพ้ยา Amoxicillin, Aspirin', FIELD);
  await backAtCounter(till);

  await ringUp(till, PARACETAMOL);
  await till.press('อ้างอิง/หมายเหตุ');
  // The spaces around the reference are there to be trimmed: the sale holds "RX-17". The remark
  // has two characters, below the least of four, and is refused.
  await till.fill({ 'input[name=refNo]': ' RX-17 ', 'textarea[name=customerRemark]': 'ยา' });
  await till.click('#submit-button');
  await till.sees('อย่างน้อย 4 ตัวอักษร', 'ion-modal');
  await till.fill({ 'textarea[name=customerRemark]': 'กลืนยาเม็ดยาก' });
  await till.click('#submit-button');
  await backAtCounter(till);
  expect(await sell(till, [])).toMatchObject({ refNo: 'RX-17', to: { _id: 'customers:somporn' } });
  // The reference goes with the sale, but the remark is kept on the customer's own record.
  expect(await till.records('customers:somporn')).toMatchObject([{ remark: 'กลืนยาเม็ดยาก' }]);
});

it('lists a customer whom another till has entered, with his allergies and purchases', async () => {
  const server = await Server.open();
  const first = await Till.newShop({ server });
  // The second till joins before the customer is written, so it can't have her from its first
  // load.
  const till = await Till.join({ server });
  const purchase = {
    _id: 'customer_histories:1',
    customerId: 'customers:somporn',
    branch: { _id: 'contacts:profile' },
    createdAt: '2026-03-12T05:00:00.000Z',
    title: 'ใบเสร็จรับเงิน 260312-K7M2QX4D',
    grandTotal: 1230,
    items: [{ name: 'Cetirizine 10 mg', unitName: 'กล่อง', pricePerUnit: 615, quantity: 2, total: 1230 }],
  };
  await first.write(...SOMPORN);
  await first.write(purchase);
  // The history is read from the cloud, behind whatever this till still has to send.
  await first.key('F2');
  await first.press('ดูประวัติ');
  await first.sees('260312-K7M2QX4D');

  // The first till has just read the purchase back from the cloud, so the second one doesn't look
  // too early.
  await till.key('F2');
  await till.press('ดูประวัติ');
  await till.sees('(1) Cetirizine 10 mg กล่อง ฿615.00 2x ฿1,230.00', 'ion-modal');
  await till.press('เลือกลูกค้า', 'ion-modal');
  await till.sees('แพ้ยา Amoxicillin, Aspirin', FIELD);
  await backAtCounter(till);

  till.savanto.expectErrors(/161\.009|132\.001/);
  await server.stop();
  // The customer is still chosen, but her history has to come from the server, so the dialog opens
  // with its failure instead of an empty list.
  await act(till, 'ประวัติ');
  await opens(till, 'sv-customer-history-modal .sv-failed');
});

it('learns what another till notes during the day, and sells without waiting for it', async () => {
  const server = await Server.open();
  const first = await Till.newShop({ server });
  await stockPharmacy(first);
  // The second till joins only after the stock has gone out, or it could start without the goods
  // it is to sell.
  await allSent(first);
  const till = await Till.join({ server });
  await chooseBuyer(till, 'สมพร');
  await act(till, 'ยกเลิก');
  await backAtCounter(till);

  // The server is slow to tell of the allergy: the drug is being paid for by then.
  await first.write(allergy('1', 'Paracetamol'));
  await allSent(first);
  // The freeze has to come after the first till has sent the allergy, which then waits at the
  // server while the second till chooses the buyer and goes on to pay.
  server.freeze();
  await chooseBuyer(till, 'สมพร');
  await ringUp(till, STOCKED);
  await till.key('F4');
  await opens(till, 'sv-calculator-modal');
  // The answer now arrives with the payment open, and the warning has to come up over it.
  server.thaw();
  expect(await till.answer('เรียกดูข้อมูลการแพ้ยา')).toContain('สมพร');
  await till.sees('Paracetamol', 'sv-customer-drug-allergy-modal');
  await till.key('F8');
  await till.isGone('sv-customer-drug-allergy-modal');
  await till.press('ปิด', 'sv-calculator-modal');
  await backAtCounter(till);
  await till.sees('แพ้ยา Amoxicillin, Paracetamol', FIELD);
  await sell(till, []);

  await first.write(customer('wipa', 'วิภา มั่นคง'), allergy('wipa', 'Ibuprofen'));
  await allSent(first);
  await till.key('F2');
  // This customer was entered after the till had joined, and three letters must find her together
  // with her allergy.
  await till.type('วิภ');
  await till.click(`${MENU} .sv-row`, 'วิภา');
  await till.sees('วิภา มั่นคง แพ้ยา Ibuprofen', FIELD);
});
