import { CUSTOMER_TYPES, WALK_IN, type Customer } from '../../core/records';
import { csvFile, csvList, csvText } from '../../widgets/csv';

/** Gives the text of a translation key in the language of the pages. */
export type Translate = (key: string) => string;

type Exported = Partial<Pick<Customer, keyof typeof CUSTOMER_CSV_COLUMNS | keyof typeof ContactCsvColumns>>;

const DETAILS = {
  phoneNumber: 'โทรศัพท์',
  email: 'อีเมล',
  address: 'ที่อยู่/ที่ตั้ง',
  province: 'จังหวัด',
  postalCode: 'รหัสไปรษณีย์',
  taxId: 'เลขประจำตัวผู้เสียภาษี',
  branchName: 'สาขา',
  branchCode: 'รหัสสาขา',
};

/** The fields and their headers, in the order of the file. The headers are Thai in both languages. */
export const CUSTOMER_CSV_COLUMNS = {
  _id: 'ID',
  customerType: 'ประเภทลูกค้า',
  name: 'ชื่อลูกค้า',
  ...DETAILS,
  remark: 'หมายเหตุ',
};

const ContactCsvColumns = {
  _id: 'ID',
  contactType: 'ประเภทผู้ติดต่อ',
  pharmacistName: 'ชื่อเภสัชกร',
  licenseNo: 'เลขที่ใบอนุญาต',
  name: 'ชื่อผู้ติดต่อ',
  ...DETAILS,
};

/** In this order: the first that fits a contact names its kind in the file. */
export const CONTACT_TYPES: { value: string; name: string; fits(contact: Exported): boolean }[] = [
  { value: 'pharmacist', name: 'contact.type.pharmacist', fits: ({ pharmacistName }) => !!pharmacistName },
  { value: 'staff', name: 'contact.type.staff', fits: one => one.contactType === 'user' && !one.pharmacistName },
  { value: 'branch', name: 'contact.type.branch', fits: ({ contactType }) => contactType === 'branch' },
  { value: 'contact', name: 'contact.type.contact', fits: one => !['user', 'branch'].includes(one.contactType ?? '') },
];

const SAMPLE_CUSTOMERS: Exported[] = [
  {
    customerType: 'ลูกค้าทั่วไป',
    name: 'สมชาย ใจดี',
    phoneNumber: '0811111111',
    email: 'somchai@example.com',
    address: '99/1 ถนนสุขุมวิท แขวงคลองเตย เขตคลองเตย',
    province: 'กรุงเทพมหานคร',
    postalCode: '10110',
    taxId: '1111111111111',
    remark: 'แพ้ยาเพนิซิลลิน',
  },
  {
    customerType: 'เพื่อนสนิท',
    name: 'สมหญิง รักสุขภาพ',
    phoneNumber: '0822222222',
    email: 'somying@example.com',
    address: '12 หมู่ 3 ตำบลสุเทพ อำเภอเมืองเชียงใหม่',
    province: 'เชียงใหม่',
    postalCode: '50200',
    taxId: '2222222222222',
    remark: 'แพ้ยาแอสไพริน',
  },
];

function cell(value: unknown): string {
  const text = String(value || '').trim();
  // Spreadsheet programs differ on a quote in a bare cell; within quotes all of them read it alike.
  return text.includes('"') ? csvList([text]) : csvText(text);
}

function fileOf(columns: Partial<Record<keyof Exported, string>>, rows: readonly Exported[], lineEnd?: '\r\n'): string {
  const fields = Object.keys(columns) as (keyof Exported)[];
  return csvFile([Object.values(columns), ...rows.map(row => fields.map(field => cell(row[field])))], lineEnd);
}

export const customerTemplate = (): string => fileOf(CUSTOMER_CSV_COLUMNS, SAMPLE_CUSTOMERS, '\r\n');

/** The file of the customers of these types; nothing when there are none. */
export function customerFile(all: readonly Exported[], types: readonly string[], text: Translate): string | undefined {
  const rows = all
    .filter(({ name, customerType }) => name && types.includes(customerType || WALK_IN))
    .map(customer => {
      const type = CUSTOMER_TYPES.find(({ value }) => value === customer.customerType);
      return { ...customer, customerType: type ? text(type.name) : WALK_IN };
    });
  return rows.length ? fileOf(CUSTOMER_CSV_COLUMNS, rows) : undefined;
}

/** The file of the contacts of these kinds; nothing when there are none. */
export function contactFile(all: readonly Exported[], types: readonly string[], text: Translate): string | undefined {
  const rows = all.flatMap(contact => {
    const kinds = CONTACT_TYPES.filter(({ fits }) => fits(contact));
    const isWanted = contact.name && kinds.some(({ value }) => types.includes(value));
    return isWanted ? { ...contact, contactType: text(kinds[0].name) } : [];
  });
  return rows.length ? fileOf(ContactCsvColumns, rows) : undefined;
}
