/*
 * Checks the way of customer data through CSV files: `readCustomerFile` refuses a file as a whole
 * or returns its rows, `customerFaults` judges single fields, and `customerRecords` sorts the rows
 * into added and changed records. Exports are read back in to show that a round trip loses or
 * invents nothing beyond the commas that the export drops. `NOBODY` stands for a shop without
 * stored customers; the later group passes the stored ones, against which rows are compared. The
 * last test covers the export of contacts by kind.
 */
import Papa from 'papaparse';
import { describe, expect, it } from 'vitest';
import { customerFaults, customerRecords, readCustomerFile, type CustomerRow, type Known } from './customer-rows';
import { CUSTOMER_CSV_COLUMNS, contactFile, customerFile, customerTemplate } from './party-csv';

const NAMES: Record<string, string> = { irregular_customer: 'ลูกค้าทั่วไป', best_friend: 'เพื่อนสนิท' };
/**
 * A key without a name here comes back unchanged.
 */
const text = (key: string) => NAMES[key.replace('customer.type.', '')] ?? key;
const english = (key: string) => `English ${key}`;
const NOBODY: Known = new Map();
const TIME = '2026-03-12T03:00:00.000Z';

const HEADER = Object.values(CUSTOMER_CSV_COLUMNS);
/**
 * Gives a row in full width and in the order of the columns, with '' for fields that are not
 * given.
 */
const line = (cells: CustomerRow) => Object.keys(CUSTOMER_CSV_COLUMNS).map(field => cells[field as 'name'] ?? '');
const parsed = (file = '') => Papa.parse<string[]>(file).data;
const many = (count: number) => Array.from({ length: count }, (_, no) => line({ name: `Name ${no}` }));

// Rows are counted from 1 after the header, empty lines included: the short row comes second,
// hence 2. Names are compared without outer spaces and case, and a duplicate is reported by the
// name of the first row.
it.each([
  ['a short row, counting empty lines', [[''], ['a', 'b']], 'alert.invalid', 2],
  ['a row without a name', [line({ phoneNumber: '02' })], 'alert.name', 1],
  ['one name twice', [line({ name: 'Anan' }), line({ name: ' ANAN ' })], 'toast.duplicate', 'Anan'],
  ['one id twice', ['Anan', 'Boon'].map(name => line({ _id: 'customers:1', name })), 'toast.duplicate', 'Anan'],
  ['nothing but commas', [line({})], 'toast.notFoundCustomers', undefined],
  ['101 customers', many(101), 'alert.max', 100],
])('refuses a file with %s', (_, lines, key, value) => {
  expect(readCustomerFile([HEADER, ...lines], [text], NOBODY)).toEqual({ key, values: value && { value } });
});

// 98 + 2 = 100, just within the limit. Unlike names, the branches 'A' and 'a' differ by case.
it('takes 100 customers, and one name at two branches', () => {
  const branches = ['A', 'a'].map(branchName => line({ name: 'Anan', branchName }));
  expect(readCustomerFile([HEADER, ...many(98), ...branches], [text], NOBODY)).toHaveLength(100);
});

// ' Abc ' is too short although it has five characters with its spaces, and 'First' with five
// passes: the length counts after trimming.
it.each<[CustomerRow, string[]]>([
  [{ name: 'Dr. A (B-C)', phoneNumber: '08 123-4', email: 'A.b@Shop.co.th' }, []],
  [{ phoneNumber: '+66', email: 'a@b' }, ['name required', 'phoneNumber specialChars', 'email email']],
  [{ name: ' Abc ', taxId: '1' }, ['name min', 'taxId min']],
  [{ name: 'A & B', postalCode: '1'.repeat(61) }, ['name specialChars', 'postalCode max']],
  [{ name: 'first' }, ['name duplicate']],
])('finds the faults of the row %j', (cells, expected) => {
  // The blank row yields no fault but keeps its place, so the row under test is number 2, counted
  // from 0. Of two equal names only the later one is faulty.
  const faults = customerFaults([{ name: 'First' }, {}, cells], NOBODY);
  expect(faults.map(({ row, field, key }) => `${row} ${field} ${key.slice('toast.'.length)}`)).toEqual(
    expected.map(fault => `2 ${fault}`),
  );
});

it('reads its own template without a fault', () => {
  const rows = readCustomerFile(parsed(customerTemplate()), [text], NOBODY) as CustomerRow[];
  expect(customerFaults(rows, NOBODY)).toEqual([]);
  expect(customerRecords(rows, text, NOBODY, TIME).added).toMatchObject([
    { _id: `customers:${TIME}:0000`, customerType: 'irregular_customer', $createdAt: TIME },
    { _id: `customers:${TIME}:0001`, customerType: 'best_friend' },
  ]);
});

it('brings an export back as changes, with line breaks and quotes, and takes no other record for a customer', () => {
  const stored = [
    { _id: 'customers:1', name: 'Anan', customerType: 'best_friend', address: '12/3, "Baan"\nMoo 4' },
    { _id: 'contacts:profile', name: 'Boon' },
    { _id: 'customers:3', name: 'Chai', customerType: 'grab' },
  ];
  // Boon has no type and is exported with the irregular customers; Chai's type isn't asked for.
  const file = customerFile(stored, ['best_friend', 'irregular_customer'], text);
  const { added, changed } = customerRecords(
    readCustomerFile(parsed(file), [text], NOBODY) as CustomerRow[],
    text,
    NOBODY,
    TIME,
  );
  expect(changed).toMatchObject([{ ...stored[0], address: '12/3 "Baan"\nMoo 4' }]);
  // An id from another collection isn't taken over, so Boon becomes a new customer. The number in
  // the new id is the row's place, 0001, not a count of those added.
  expect(added).toMatchObject([{ _id: `customers:${TIME}:0001`, name: 'Boon' }]);
  expect(customerFile(stored, ['shopee'], text)).toBeUndefined();
});

describe('an export that comes back', () => {
  // Holds values that a new row could not have: '&' in a name, '+' in a number, an overlong remark
  // and one name twice. Unchanged, they must pass.
  const stored = [
    { _id: 'customers:1', name: 'A & B Co., Ltd.', phoneNumber: '+6681, 02', customerType: 'best_friend' },
    { _id: 'customers:2', name: 'Anan', address: '12/3, "Baan"\nMoo 4,', remark: 'x'.repeat(320) },
    { _id: 'customers:3', name: 'Anan', phoneNumber: '0812345678', taxId: '0105556012345' },
  ];
  const known = new Map(stored.map(customer => [customer._id, customer]));
  const file = customerFile(stored, ['best_friend', 'irregular_customer'], english)!;
  // The type names are tried in both languages, since the file was written in English.
  const read = (file: string) => readCustomerFile(parsed(file), [text, english], known) as CustomerRow[];

  it('is accepted in the other language too, and changes only what was changed in it', () => {
    const rows = read(file.replace('x'.repeat(320), ''));
    expect(customerFaults(rows, known)).toEqual([]);
    // An unchanged row gives its id alone. The commas lost in the export don't count as a change,
    // while the emptied remark is stored as ''.
    expect(customerRecords(rows, text, known, TIME)).toEqual({
      added: [],
      changed: [{ _id: 'customers:1' }, { _id: 'customers:2', remark: '' }, { _id: 'customers:3' }],
    });
  });

  it('keeps the numbers that a spreadsheet program has shortened', () => {
    // Index 2 is the third customer, whose numbers are replaced in the file.
    const changeOf = (phone: string, taxId: string) =>
      customerRecords(read(file.replace('0812345678', phone).replace('0105556012345', taxId)), text, known, TIME)
        .changed[2];
    // A lost leading zero and a rounded 1.05556E+11 still match the stored numbers, so these are
    // kept. One different digit or an emptied cell is a real change.
    expect(changeOf('812345678', '1.05556E+11')).toEqual({ _id: 'customers:3' });
    expect(changeOf('812345679', '')).toEqual({ _id: 'customers:3', phoneNumber: '812345679', taxId: '' });
  });

  it('is judged where it was changed', () => {
    expect(customerFaults(read(file.replace('+6681', '+6682')), known)).toMatchObject([{ field: 'phoneNumber' }]);
    // The two stored customers named Anan may stay, but a third renamed to Anan is refused. The
    // name is searched without its comma, as the export writes it.
    expect(read(file.replace('A & B Co. Ltd.', 'Anan'))).toMatchObject({ key: 'toast.duplicate' });
  });
});

it.each([
  [['pharmacist'], ['Dao pharmacist', 'Fah pharmacist']],
  [['staff'], ['Ek staff']],
  [
    ['branch', 'contact'],
    ['Fah pharmacist', 'Main branch', 'Siam contact'],
  ],
])('exports the contacts of the kinds %j', (kinds, expected) => {
  // A pharmacist's name makes a pharmacist of a user and a branch alike, yet Fah is also exported
  // when branches are asked for. Without a type a record is a contact, and the nameless branch is
  // left out.
  const contacts = [
    { name: 'Dao', contactType: 'user', pharmacistName: 'Dao' },
    { name: 'Ek', contactType: 'user' },
    { name: 'Fah', contactType: 'branch', pharmacistName: 'Fah' },
    { name: 'Main', contactType: 'branch' },
    { name: 'Siam' },
    { contactType: 'branch' },
  ];
  const [, ...rows] = parsed(contactFile(contacts, kinds, key => key.replace('contact.type.', '')));
  expect(rows.map(cells => `${cells[4]} ${cells[1]}`)).toEqual(expected);
});
