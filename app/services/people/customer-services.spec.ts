/*
 * Runs the customer service in one test shop that is opened once, with a second till to show what
 * reaches the other computers. The tests share that database, so records of earlier tests are
 * still there: most tests look only at the ids or names they made, and the listing test deletes
 * every customer first. Logger.error is silenced throughout, because several tests provoke
 * failures on purpose.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { Logger } from '../../core/logger';
import { isAllergicTo } from '../../core/documents';
import { openTestShop, type TestShop, type TestTill } from '../../testing';
import { CustomerServices } from '.';

/**
 * The bytes are plain text, so a stored picture can be read back and compared as the words "a
 * face".
 */
const PICTURE = `data:image/png;base64,${btoa('a face')}`;

let shop: TestShop;
let other: TestTill;
let customers: CustomerServices;

beforeAll(async () => {
  vi.spyOn(Logger, 'error').mockImplementation(() => {});
  shop = await openTestShop();
  other = await shop.openTill();
  customers = shop.get(CustomerServices);
});

afterAll(() => shop.close());

/**
 * The service answers null when nothing could be stored. The assertion only quiets the type
 * checker, so a test may still expect null from here.
 */
const create = async (...[data, allergy]: Parameters<CustomerServices['createCustomer']>) =>
  (await customers.createCustomer(data, allergy))!;
const find = async (...search: Parameters<CustomerServices['findCustomersV1']>) =>
  (await customers.findCustomersV1(...search)).map(({ name }) => name);
/** Waits until the other till gets the record like this. */
const expectElsewhere = (id: string, record: object) =>
  vi.waitFor(async () => {
    // The collection is what stands before the first colon. An allergy's id holds further colons,
    // as in drug_allergies:customers:…, and still gives drug_allergies.
    await other.dbCloud.sync(id.slice(0, id.indexOf(':')), []);
    expect(await other.db.one(id)).toMatchObject(record);
  }, 30_000);

it('stores a new customer with the allergy, and both reach the other tills', async () => {
  const data = { name: 'Mali Dee', phoneNumber: '0812345678', avatar: PICTURE };
  // The blanks around the name must be gone from the record, and the id ends in the keyword made
  // from the trimmed name.
  const customer = await create(data, { name: ' Paracetamol ', symptom: 'ผื่น' });
  expect(customer).toMatchObject({ ...data, type: 'customer', _id: expect.stringMatching(/^customers:/) });

  const stored = await shop.db.one(customer._id);
  // The picture lies beside the record as an attachment, so the avatar field itself stays empty.
  expect(stored).toMatchObject({ avatar: '', keywords: 'mali dee:0812345678', _attachments: { 'avatar.jpg': {} } });
  const allergies = await customers.getDrugAllergies(customer._id);
  expect(allergies).toMatchObject([
    { _id: `drug_allergies:${customer._id}:paracetamol`, name: 'Paracetamol', symptom: 'ผื่น', seriousness: null },
  ]);
  await expectElsewhere(customer._id, { name: 'Mali Dee' });
  await expectElsewhere(allergies[0]!._id, { keyword: 'paracetamol' });
});

// The comparison has to be looser than equality, since a strength or a missing space must not hide
// the allergy. An empty common name must match nothing.
it.each([
  ['another spelling', 'PARACETAMOL', true],
  ['with its strength', 'Paracetamol 500 mg', true],
  ['written as one word', 'Paracetamol500mg', true],
  ['another drug', 'Ibuprofen', false],
  ['no common name', '', false],
])('warns of a drug that the customer does not tolerate: %s', async (_, commonName, warns) => {
  const { _id } = await create({ name: 'Allergic' }, { name: 'Paracetamol' });
  expect(isAllergicTo(commonName, await customers.getDrugAllergies(_id))).toBe(warns);
});

it('says that an allergy is saved only when it is', async () => {
  const customer = await create({ name: 'Nok' });
  const aspirin = { name: 'Aspirin', keyword: 'aspirin', seriousness: 'พิการ' };
  expect(await customers.createDrugAllergy(customer, aspirin)).toBe(true);
  // The keyword is the same, so the second record is refused and the first one keeps its
  // seriousness, which the next check confirms.
  expect(await customers.createDrugAllergy(customer, { ...aspirin, seriousness: 'ไม่ร้ายแรง' })).toBe(false);
  const [stored] = await customers.getDrugAllergies(customer._id);
  expect(stored).toMatchObject(aspirin);

  // Empty keyword and name are left out of the change. If they were written, the allergy would
  // lose its drug and stop warning.
  expect(await customers.updateDrugAllergy({ _id: stored!._id, keyword: '', name: '', symptom: 'บวม' })).toBe(true);
  expect(await customers.getDrugAllergies(customer._id)).toMatchObject([{ ...aspirin, symptom: 'บวม' }]);
  // No record has this id, so the read before the change fails and the answer is false.
  expect(await customers.updateDrugAllergy({ _id: `${stored!._id}-2`, symptom: 'บวม' })).toBe(false);

  expect(await customers.deleteDrugAllergy({})).toBe(false);
  expect(await customers.deleteDrugAllergy(stored!)).toBe(true);
  expect(await customers.getDrugAllergies(customer._id)).toEqual([]);
});

it('takes a drug for recorded only while the customer has it', async () => {
  const customer = await create({ name: 'Changed' }, { name: 'Amoxicillin' });
  const [first] = await customers.getDrugAllergies(customer._id);
  // Only the name is given, so the keyword becomes ibuprofen, while the id still ends in
  // amoxicillin.
  await customers.updateDrugAllergy({ _id: first!._id, name: 'Ibuprofen' });
  const add = (name: string) => customers.createDrugAllergy(customer, { name });
  // The calls run one after the other. The first finds no amoxicillin keyword but its id taken, so
  // it gets a time suffix; the second meets that new record, the third the renamed one.
  expect([await add('Amoxicillin'), await add('Amoxicillin'), await add('Ibuprofen')]).toEqual([true, false, false]);
  const allergies = await customers.getDrugAllergies(customer._id);
  expect(allergies.map(({ keyword }) => keyword)).toEqual(['ibuprofen', 'amoxicillin']);
});

it('tells a failed read from "no allergies", and stores no customer without the allergy', async () => {
  const { _id } = await create({ name: 'Somsri' }, { name: 'Aspirin' });
  // With the database closed, reads must reject, while the methods that answer with a boolean or
  // null report the failure that way.
  await shop.db.close();
  try {
    await expect(customers.getDrugAllergies(_id)).rejects.toThrow();
    await expect(customers.getCustomersByCharIndex()).rejects.toThrow();
    expect(await customers.createDrugAllergy({ _id }, { name: 'Ibuprofen' })).toBe(false);
    expect(await create({ name: 'Nobody' }, { name: 'Aspirin' })).toBeNull();
  } finally {
    // Reopened even when a check fails, because the later tests use the same database.
    await shop.db.reconnect();
  }
  expect(await customers.getDrugAllergies(_id)).toHaveLength(1);
  expect(await find('Nobody')).toEqual([]);
});

it('lays a change over the customer as he is now', async () => {
  const { _id } = await create({ name: 'Wichai', phoneNumber: '021112222', taxId: '99' });
  // Name and tax number come from the stored record, and the keywords are worked out again from
  // the merged one, so the old phone number is gone from them.
  const saved = await customers.updateCustomer(_id, { phoneNumber: '023334444' });
  expect(saved).toMatchObject({ _id, name: 'Wichai', keywords: 'wichai:023334444:99' });
  expect(await customers.updateCustomerRemark(_id, 'pays late')).toBe(true);
  expect(await shop.db.one(_id)).toMatchObject({ phoneNumber: '023334444', remark: 'pays late' });
  expect(await customers.updateCustomerRemark('customers:nobody', '')).toBe(false);
  expect(await customers.updateCustomer('customers:nobody', { name: 'X' })).toBeNull();
});

it('tells a customer who does not exist from one who cannot be read', async () => {
  expect(await customers.getCustomer('customers:nobody')).toBeNull();
  // Only the next read fails, and without a 404 status, so it must not be taken for a missing
  // customer.
  vi.spyOn(shop.db, 'one').mockRejectedValueOnce(new Error('disk'));
  await expect(customers.getCustomer('customers:nobody')).rejects.toThrow('disk');
});

it('keeps, replaces and removes the picture', async () => {
  const { _id } = await create({ name: 'Ploy', avatar: PICTURE });
  const save = (avatar?: string) => customers.updateCustomer(_id, { name: 'Ploy', avatar });
  const picture = async () => (await shop.db.getAttachment(_id, 'avatar.jpg')).text();
  const shown = (await customers.getCustomer(_id))!.avatar!;
  expect(shown).toMatch(/^blob:/);

  // An address yields no file but isn't empty either, which means "keep the picture". Undefined
  // and a file path are treated alike.
  expect(await save(shown)).toMatchObject({ avatar: shown });
  await save(undefined);
  await save('/files/customers/1/avatar.jpg');
  expect(await picture()).toBe('a face');
  // The address belongs to this window: in the record it would be a broken picture everywhere else.
  expect(await shop.db.one(_id)).toMatchObject({ avatar: '' });

  // Base64 without the data URL prefix counts as a picture too.
  await save(btoa('a new face'));
  expect(await picture()).toBe('a new face');
  const inCloud = () => shop.dbCloud.downloadStorage('customers', _id.slice('customers:'.length), 'avatar.jpg');
  // The picture has to be in the cloud before it is removed, or the 404 below would prove nothing.
  await vi.waitFor(inCloud, 30_000);

  // An empty string, unlike undefined, removes the picture, here and in the cloud.
  await save('');
  await expect(picture()).rejects.toMatchObject({ status: 404 });
  await expect(inCloud()).rejects.toMatchObject({ status: 404 });
  expect((await customers.getCustomer(_id))!.avatar).toBe('');
});

it('imports customers and changes of them together', async () => {
  // Generated ids end in the position within the list, so the third row gets 0002 although the
  // second brought its own id.
  const rows = [{ name: 'One' }, { name: 'Two', _id: 'customers:own' }, { name: 'Three' }];
  const created = await customers.importCustomers(rows);
  expect(created.map(({ _id }) => _id)).toEqual([
    expect.stringMatching(/Z:0000$/),
    'customers:own',
    expect.stringMatching(/Z:0002$/),
  ]);
  const { $createdAt } = await shop.db.one('customers:own');
  // Only the first change may take effect, and without its $createdAt. The second has no stored
  // record, and the third is dropped for its prefix although that contact exists.
  const changes = [
    { _id: 'customers:own', name: 'Second', $createdAt: '2001-01-01T00:00:00.000Z' },
    { _id: 'customers:gone', name: 'Gone' },
    { _id: 'contacts:supplier', name: 'No customer' },
  ];
  await shop.db.add('contacts', { _id: 'contacts:supplier', name: 'Supplier' });
  expect(await customers.importCustomers([], changes)).toHaveLength(1);
  const changed = { name: 'Second', keywords: 'second', $createdAt };
  expect(await shop.db.one('customers:own')).toMatchObject(changed);
  await expectElsewhere('customers:own', changed);
  expect(await customers.importCustomers([], [changes[1]!])).toEqual([]);
  const { _rev } = await shop.db.one(created[0]!._id);
  // A change that holds nothing but the id writes nothing: the record comes back with the revision
  // it had.
  expect(await customers.importCustomers([], [{ _id: created[0]!._id }])).toMatchObject([{ name: 'One', _rev }]);
  const renaming = [{ _id: created[0]!._id, name: 'Four' }];
  // The id customers:own is taken, so the whole commit fails. Both the new customer and the
  // renamed one would be called Four, so finding none shows that neither was written.
  await expect(customers.importCustomers([{ name: 'Four' }, rows[1]!], renaming)).rejects.toBeDefined();
  expect(await find('Four')).toEqual([]);
});

it('lists names in order, marks each new letter once and finds people by all that is known of them', async () => {
  for (const { _id } of await customers.getCustomersByCharIndex())
    expect(await customers.deleteCustomer(_id)).toMatchObject({ _id });
  const people = [
    { name: 'Somchai Jaidee', phoneNumber: '0891112222' },
    { name: 'anan', email: 'anan@shop.test' },
    { name: 'Jaidee Trading', taxId: '0105500000001' },
    { name: 'Arun' },
    { name: 'มาลี ใจดี' },
    { name: 'Boon' },
    { name: 'Jaidee', $deletedAt: '2026-01-01T00:00:00.000Z' },
  ];
  await customers.importCustomers(people);

  // B is passed as already marked, so Boon gets no letter; Arun gets none because anan has opened
  // the A. The person with $deletedAt is left out.
  const list = await customers.getCustomersByCharIndex(['B']);
  expect(list.map(({ name, charIndex }) => [name, charIndex])).toEqual([
    ['anan', 'A'],
    ['Arun', null],
    ['Boon', null],
    ['Jaidee Trading', 'J'],
    ['Somchai Jaidee', 'S'],
    ['มาลี ใจดี', 'ม'],
  ]);
  // The page starts at Arun's key and skips Arun, so it holds the two names behind, numbered from
  // 2.
  const range = { startkey: list[1]!._key, skip: 1, limit: 2, startIndex: 2 };
  const next = await customers.getCustomersByCharIndex([], range);
  expect(next.map(({ name, index }) => [name, index])).toEqual([
    ['Boon', 2],
    ['Jaidee Trading', 3],
  ]);

  expect(await find('JAIDEE')).toEqual(['Jaidee Trading', 'Somchai Jaidee']);
  // Punctuation is ignored and both words must match, which rules out Jaidee Trading.
  expect(await find('somchai, (jaidee)')).toEqual(['Somchai Jaidee']);
  expect(await find('ใจดี')).toEqual(['มาลี ใจดี']);
  expect(await find('1112222')).toEqual(['Somchai Jaidee']);
  expect(await find('anan@shop.test')).toEqual(['anan']);
  expect(await find('?')).toEqual([]);
  expect(await find('a', { limit: 2 })).toEqual(['anan', 'Arun']);
  // The first two of the list, anan and Arun, count as shown already, so the page holds the other
  // matches.
  expect(await find('a', { limit: 2 }, list.slice(0, 2))).toEqual(['Somchai Jaidee', 'Jaidee Trading']);
});

it('reads what a customer has bought from the cloud, newest first when asked', async () => {
  const days = [1, 2, 3, 4].map(day => `2026-05-0${day}T03:00:00.000Z`);
  const batch = shop.dbCloud.batch();
  for (const [index, createdAt] of days.entries()) {
    const history = {
      customerId: 'customers:a',
      createdAt,
      branch: { _id: `contacts:${index % 2}` },
      title: createdAt,
    };
    // The fourth entry is marked as deleted and must never come back. Branches alternate, so
    // contacts:0 has the first and third day.
    batch.set(shop.dbCloud.getDocRef('customer_histories', createdAt), { ...history, _deleted: index === 3 });
  }
  await batch.commit();
  const read = async (...rest: [branch?: string | null, range?: object, limit?: number, order?: 'asc' | 'desc']) =>
    (await customers.getCustomerHistoriesByOnline('customers:a', ...rest)).map(({ title }) => title);
  expect(await read()).toEqual(days.slice(0, 3));
  expect(await read(null, {}, 1, 'desc')).toEqual([days[2]]);
  // The first day lies before the range, the second belongs to the other branch and the fourth is
  // deleted, which leaves the third.
  expect(await read('contacts:0', { start: new Date(days[1]!), end: new Date(days[3]!) })).toEqual([days[2]]);
});
