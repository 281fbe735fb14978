/*
 * Keeps the records of customers and contacts: entering, correcting, deleting, reporting,
 * exporting and importing them, and who may do so. Most checks are made twice, on the screen and
 * in the stored records, because a list can look right while the data is not. The first test runs
 * on two tills of one shop and waits for the first one's records to go out before the second one
 * looks. The others start from a demo shop and add the people they need.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { PARACETAMOL, stockPharmacy } from '../pos/pharmacy';
import { backAtCounter, chooseBuyer, nextCustomer, opens, payCash, ringUp } from '../pos/steps';
import { Pdf, readCsv } from '../support/documents';
import { chooseFile, savedFile } from '../support/files';
import { Server } from '../support/server';
import { Till } from '../support/till';

const ROW = 'sv-party-row';
const HOME = '/database/customer';

const customer = (key: string, name: string, more = {}) => ({
  _id: `customers:${key}`,
  type: 'customer',
  name,
  ...more,
});

/**
 * The names on the screen are sorted before they are compared, so the expected ones must be given
 * in sorted order. The whole list has to match, which means that a row too many fails as well as
 * one that is missing.
 */
async function search(till: Till, text: string, found: string[]): Promise<void> {
  await till.fill({ 'sv-search-box input': text });
  await till.key('Enter');
  await expect.poll(async () => (await till.texts(`${ROW} .name`)).sort()).toEqual(found);
}

async function openCustomers(till: Till): Promise<void> {
  await till.goTo(HOME);
  await till.sees('สร้างลูกค้าใหม่');
}

/** A pull goes behind whatever the till still has to send. */
const sent = (till: Till) => till.savanto.call('cloud', 'pull', till.account, { collection: 'print', where: [] });

it('notes an allergy, warns of the drug that is in the cart already, and shows and prints the purchase at another till', async () => {
  const server = await Server.open();
  const till = await Till.newShop({ server });
  await stockPharmacy(till, {}, customer('malai', 'มาลัย มีสุข'));
  await chooseBuyer(till, 'มาลัย มีสุข');
  // The drug goes into the cart before the allergy is known, so the warning can't come from
  // ringing it up.
  await ringUp(till, PARACETAMOL);

  await openCustomers(till);
  await till.sees('คลินิกหมอวิชัย', ROW);
  await search(till, 'มาล', ['มาลัย มีสุข']);
  await till.click(ROW, 'มาลัย');
  await till.click('[role=tab]:nth-child(2)');
  await till.reaches(`${HOME}/view/customers:malai/drug_allergy`);
  // Runs twice with the same drug: the first time stores the allergy, the second must be refused
  // as a duplicate.
  const addAllergy = async () => {
    await till.click('sv-person-bar ion-button:not([fill=clear])');
    await till.page.waitForSelector('#allergic-drug:focus');
    await till.type('Paracetamol');
    await till.page.select('select[name=seriousness]', 'อันตรายถึงชีวิต');
    await till.fill({ 'input[name=symptom]': 'ผื่นขึ้น' });
    await till.key('Enter');
  };
  await addAllergy();
  await till.sees('ผื่นขึ้น', 'sv-customer-drug-allergy');
  await backAtCounter(till);
  await addAllergy();
  await till.sees('ของลูกค้ารายนี้อยู่แล้ว');
  await till.key('Escape');
  await backAtCounter(till);

  await till.goTo('/pos');
  // Coming back to the counter is enough for the warning, without another scan.
  expect(await till.answer('เรียกดูข้อมูลการแพ้ยา')).toContain('ตรวจพบการแพ้ยา Paracetamol');
  await till.sees('อันตรายถึงชีวิต', 'sv-customer-drug-allergy-modal');
  await opens(till, 'sv-customer-drug-allergy-modal');
  await till.key('Escape');
  await backAtCounter(till);
  // The warning leaves the cart as it was; selling the drug stays the decision of the person at
  // the counter.
  await till.sees('Paracetamol', 'sv-selected-items');
  await payCash(till);
  await nextCustomer(till);
  // The purchase must have left this till before the other one asks the cloud for it.
  await sent(till);

  const other = await Till.join({ server });
  await openCustomers(other);
  await other.click(ROW, 'มาลัย');
  await other.click('[role=tab]:nth-child(3)');
  await other.sees('Paracetamol', 'sv-customer-histories');

  // Noted while the other till has the customer open.
  await till.write({ _id: 'drug_allergies:customers:malai:aspirin', name: 'Aspirin', keyword: 'aspirin' });
  await sent(till);
  await other.click('[role=tab]:nth-child(2)');
  await other.sees('Aspirin', 'sv-customer-drug-allergy');

  await openCustomers(other);
  await other.press('พิมพ์รายงานประวัติลูกค้า');
  await other.click(`${ROW}[role=checkbox]`, 'มาลัย');
  // The second customer has bought nothing, which shows what the report does with an empty
  // history.
  await other.click(ROW, 'คลินิกหมอวิชัย');
  // The calendar opens on this month.
  await other.click('sv-daterange-picker-input button');
  await other.click('sv-daterange-picker .sv-bar ion-button:last-child');
  await other.sees(' - ', 'sv-daterange-picker-input');
  await other.press('พิมพ์รายงาน 2 รายการ');
  const pdf = new Pdf(await savedFile(other, () => other.click('#save-pdf')));
  // A form feed ends each page in the text, so the parts are the pages. Both say "Page 1 of 1", as
  // the numbering starts again with each customer.
  const [first, second] = pdf.text().split('\f');
  expect(pdf.pages).toBe(2);
  // One strip at 15 makes the total of 15.00. The s flag lets the dots run across line breaks.
  expect(first).toMatch(/มาลัย.*ทั้งหมด +15\.00.*Paracetamol 500 mg \(แผง\) +15 +1 +15.*Page 1 of 1/s);
  expect(second).toMatch(/คลินิกหมอ.*ขายส่ง.*ทั้งหมด +-.*Page 1 of 1/s);
  expect(second).not.toContain('Paracetamol');
});

it('changes only the customer who is open, and adds, refuses and deletes people', async () => {
  const till = await Till.demo();
  const people = ['Anan', 'Boon', 'Chai'].map(name => customer(name, `${name} Jaidee`));
  await till.write(...people);
  // Gives one entry for each of the three people still stored, an empty text where there is no
  // phone number, and nothing for a deleted one. The result ['', '', '0812345678'] therefore says
  // that all three exist and that the last alone has a number.
  const phones = async () =>
    (await till.records<{ _id: string; phoneNumber?: string }>('customers:')).flatMap(({ _id, phoneNumber }) =>
      people.some(one => one._id === _id) ? (phoneNumber ?? '') : [],
    );

  await openCustomers(till);
  await search(till, 'Jaidee', ['Anan Jaidee', 'Boon Jaidee', 'Chai Jaidee']);
  // Clicks all the rows within one call in the page, too fast for each to open in turn. The last
  // click has to win, and the edit below must reach Chai and not one of the others.
  await till.page.$$eval(ROW, rows => rows.forEach(row => (row as HTMLElement).click()));
  await till.sees('Chai Jaidee', 'sv-person-bar');
  await till.click('sv-person-bar ion-button:not([fill=clear])');
  // Differs from Anan's name only in its capitals, and still counts as the same name.
  await till.fill({ 'input[name=name]': 'anan jaidee' });
  await till.key('Enter');
  await till.sees('ชื่อลูกค้าซ้ำกับที่มีในระบบ');
  await till.click(ROW, 'Boon');
  // Closing the question keeps the edited form, so the next fields are still those of Chai
  // although Boon was clicked.
  expect(await till.answer('ปิด')).toContain('แบบฟอร์มมีการแก้ไข');
  await till.fill({ 'input[name=phoneNumber]': '0812345678', 'input[name=name]': 'Chai Jaidee' });
  await till.key('Enter');
  await till.sees('0812345678', 'sv-party-information');
  await till.sees('UPDATED', ROW);
  expect(await phones()).toEqual(['', '', '0812345678']);

  // No other record opens as a customer, and nobody stays on the screen in its place.
  await till.goTo(`${HOME}/view/contacts:profile/drug_allergy`);
  await till.sees('ไม่พบข้อมูลลูกค้ารายนี้');
  expect(await till.text('main.beside')).not.toContain('Chai');

  // Ticks outlast a search.
  await openCustomers(till);
  await till.press('ลบข้อมูลลูกค้า');
  await till.click(ROW, 'Anan');
  await search(till, 'Boon', ['Boon Jaidee']);
  await till.click(ROW, 'Boon');
  // Anan is ticked but no longer listed when the button is pressed. Both must go, so one phone
  // number is left, that of Chai.
  await till.click('sv-customer-nothing-component ion-button[color=danger]');
  await till.answer('ลบ');
  await till.sees('DELETED', ROW);
  expect(await phones()).toEqual(['0812345678']);

  await till.press('สร้างลูกค้าใหม่');
  await till.fill({ 'input[name=name]': 'Dao Jaidee' });
  await till.key('Enter', 'Enter');
  await till.sees('Dao Jaidee', 'sv-person-bar');
  // The search finds the new customer beside the one who was left, and neither of the two deleted.
  await search(till, 'Jaidee', ['Chai Jaidee', 'Dao Jaidee']);

  await till.goTo('/database/contact');
  await till.press('เพิ่มผู้ติดต่อ', 'sv-nav-card-component');
  await till.fill({ 'input[name=name]': 'Siam Pharma' });
  await till.key('Enter', 'Enter');
  await till.sees('Siam Pharma', 'sv-person-bar');
  await till.click('sv-person-bar ion-button:not([fill=clear])');
  await till.fill({ 'input[name=phoneNumber]': '021234567' });
  await till.key('Enter');
  await till.sees('021234567', 'sv-party-information');
  await till.sees('021234567', ROW);
  await till.goTo('/database/contact/export');
  await till.sees('เภสัชกร', 'sv-checkbox-grid');
  const rows = readCsv(await savedFile(till, () => till.press('ส่งออก', 'sv-page-bar')));
  // The columns used are the kind in row[1], the name in row[4] and the phone number in row[5].
  // One row is expected, with the number that was added after the contact was made.
  expect(rows.filter(row => row[4] === 'Siam Pharma').map(row => [row[1], row[5]])).toEqual([['ผู้ติดต่อ', '021234567']]);
  await till.click(ROW, 'Siam Pharma');
  await till.click('sv-person-bar ion-button:not([fill=clear])');
  await till.click('sv-contact-form .remove');
  await till.answer('ลบ');
  await till.reaches('/database/contact');
  await till.noLongerSees('Siam Pharma', ROW);
});

it('imports the template, and takes a changed export back without doubling anybody', async () => {
  const till = await Till.demo();
  const stored = () => till.records<{ name: string; phoneNumber: string; $createdAt: string }>('customers:');
  const send = () => till.press('เพิ่มชุดลูกค้า', 'sv-import-sheet sv-page-bar');
  // Waits until the grid shows a value from the new file before sending, or the rows of the file
  // before it could be sent instead.
  const load = async (file: string, shown: string) => {
    await chooseFile(till, 'นำเข้าชุดลูกค้าโดย CSV', file);
    await till.sees(shown, 'ag-grid-angular');
    await send();
  };

  // The form allows what a file doesn't, and the export drops the comma.
  await till.write(customer('firm', 'เอ & บี, จำกัด', { phoneNumber: '+6621234567', customerType: 'lazada' }));
  await openCustomers(till);
  await till.press('นำเข้า');
  const template = await savedFile(till, () => till.press('ตัวอย่างเทมเพลตชุดข้อมูล'));
  await load(readFileSync(template, 'utf8'), 'สมชาย ใจดี');
  expect(await till.answer('ยืนยันการนำเข้า')).toContain('จำนวนลูกค้าเพิ่มใหม่ 2 รายการ');
  await till.sees('สมหญิง รักสุขภาพ', ROW);
  // Taken after the first import, as the state that a refused file must leave alone and an
  // accepted one may change in one place.
  const before = await stored();

  await till.press('ส่งออก');
  const exported = readFileSync(await savedFile(till, () => till.press('ส่งออกข้อมูลลูกค้า', 'sv-page-bar')), 'utf8');
  await till.goTo(`${HOME}/import`);
  // The file holds one good change and one fault: without its @ the address reads
  // somyingexample.com. The new phone number in the other row must not be stored either, so a file
  // is taken whole or not at all.
  await load(exported.replace('0811111111', '0899999999').replace('somying@', 'somying'), '0899999999');
  await till.sees('อีเมล somyingexample.com ของลูกค้าลำดับที่ 2 ไม่ถูกต้อง');
  expect(await stored()).toEqual(before);

  // Starts from the untouched export again, so nothing of the refused file is carried over. A
  // replace with a plain text changes the first match alone.
  await load(exported.replace('0811111111', '0877777777').replace('เพื่อนสนิท', 'Best Friend'), '0877777777');
  // The count covers the rows of the file and not the differences: three are reported as edited,
  // while the records after the first come out equal to what they were.
  expect(await till.answer('ยืนยันการนำเข้า')).toContain('จำนวนลูกค้าแก้ไข 3 รายการ');
  await till.sees('0877777777', ROW);
  const [changed, ...others] = await stored();
  // The same creation time shows that the record was updated in place and not deleted and made
  // anew.
  expect(changed).toMatchObject({ name: 'สมชาย ใจดี', phoneNumber: '0877777777', $createdAt: before[0].$createdAt });
  expect(others).toEqual(before.slice(1));
});

it('scrolls on within a search, lets the owner correct an allergy, and keeps the owner’s tasks from staff', async () => {
  const till = await Till.demo();
  // Odd numbers are called Siam and even ones Thai, so a search for Siam has 20 matches that end
  // with Siam 139.
  const suppliers = Array.from({ length: 40 }, (_, index) => ({
    _id: `contacts:s${index}`,
    type: 'contact',
    name: `${index % 2 ? 'Siam' : 'Thai'} ${100 + index}`,
  }));
  const allergy = { _id: 'drug_allergies:customers:anan:aspirin', name: 'Aspirin', keyword: 'aspirin' };
  await till.write<{ _id: string }>(...suppliers, customer('anan', 'Anan Jaidee'), allergy);

  await till.goTo('/database/contact');
  await till.fill({ 'sv-search-box input': 'Siam' });
  await till.key('Enter');
  await expect
    .poll(async () => {
      // A virtual list keeps just the rows near the visible part in the page, so the last name
      // read moves on with each scroll. Polling repeats the scroll until the end is reached.
      await till.page.$eval('sv-party-list cdk-virtual-scroll-viewport', list => list.scrollBy(0, 300));
      return (await till.texts(`${ROW} .name`)).at(-1);
    })
    .toBe('Siam 139');
  expect(await till.text(ROW)).not.toContain('Thai');

  await till.goTo(`${HOME}/view/customers:anan/drug_allergy`);
  await till.press('แก้ไขข้อมูล', 'sv-customer-drug-allergy');
  await till.page.waitForSelector('input[name=symptom]:focus');
  // The stored allergy has no seriousness, so confirming it unchanged is refused until one is
  // selected.
  await till.key('Enter');
  await till.sees('โปรดระบุ', 'sv-drug-allergy-modal .sv-fault');
  await till.page.select('select[name=seriousness]', 'พิการ');
  await till.key('Enter');
  await till.sees('พิการ', 'sv-customer-drug-allergy');
  // The id is compared too: the correction changes the same record and adds no second one.
  expect(await till.records('drug_allergies:customers:anan:')).toMatchObject([{ ...allergy, seriousness: 'พิการ' }]);
  await backAtCounter(till);
  await till.press('แก้ไขข้อมูล', 'sv-customer-drug-allergy');
  await till.click('sv-drug-allergy-modal .remove');
  await till.answer('ลบ');
  await till.noLongerSees('Aspirin', 'sv-customer-drug-allergy');
  expect(await till.records('drug_allergies:customers:anan:')).toEqual([]);

  // An empty prefix reads all the records, from which those with the role of leader are picked.
  // Clearing that role turns the user of this till into staff. The allergy was deleted above and
  // is written again for the checks that follow.
  const owners = (await till.records<{ _id: string; role?: string }>('')).filter(({ role }) => role === 'leader');
  await till.write<{ _id: string }>(allergy, ...owners.map(({ _id }) => ({ _id, role: '' })));
  // Starts the app afresh, so that what follows runs with the role as it is now stored.
  await till.reload();
  for (const address of ['customer/import', 'contact/export', 'customer/report']) {
    await till.goTo(`/database/${address}`);
    // Each address leads back to its own list: customer/import ends at /database/customer,
    // contact/export at /database/contact.
    await till.reaches(`/database/${address.split('/')[0]}`);
  }
  await till.goTo(`${HOME}/view/customers:anan/drug_allergy`);
  await till.sees('Aspirin', 'sv-customer-drug-allergy');
  // Staff can still read the allergy, which they need at the counter, but get no button to change
  // it.
  expect(await till.texts('sv-customer-drug-allergy button')).toEqual([]);
  await till.goTo('/database/contact/edit/contacts:profile');
  await till.sees('สำหรับเจ้าของร้านค้าเท่านั้น');
  expect(await till.texts('sv-contact-edit ion-button')).toEqual(['ปิด']);
});
