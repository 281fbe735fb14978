const named = (...names: string[]): readonly { readonly name: string }[] => names.map(name => ({ name }));

/** Therapeutic classes of medicines. A product stores the names. */
export const TREATMENT_CLASSES: readonly { readonly _id: string; readonly name: string }[] = [
  'ระบบทางเดินอาหาร',
  'ระบบหัวใจและหลอดเลือด',
  'ระบบทางเดินหายใจ',
  'ระบบประสาท',
  'ยาปฏิชีวนะ ยาฆ่าเชื้อ',
  'ระบบต่อมไร้ท่อ',
  'ระบบสูตินรีเวช',
  'มะเร็งและยากดภูมิคุ้มกัน',
  'สารอาหารและผลิตภัณฑ์เกี่ยวกับเลือด',
  'กระดูก กล้ามเนื้อ และข้อ',
  'ตา',
  'หู คอ จมูก และช่องปาก',
  'ผิวหนัง',
  'วัคซีนและภูมิคุ้มกัน',
  'ยาดมสลบ',
  'อื่นๆ ที่เป็นยา',
].map(name => ({ _id: `treatment_classes:${name}`, name }));

/** The walk-in customer: the price class wherever none is given. */
export const WALK_IN = 'irregular_customer';

/** Price classes. `name` is a translation key. */
export const CUSTOMER_TYPES: readonly { readonly name: string; readonly value: string }[] = [
  WALK_IN,
  'regular_customer',
  'wholesale_customer',
  'best_friend',
  'shopee',
  'lazada',
  'food_panda',
  'grab',
  'line_man',
].map(value => ({ name: `customer.type.${value}`, value }));

export const ITEM_TYPES: readonly { readonly name: string; readonly value: string }[] = [
  { name: 'ยารักษาโรค', value: 'medicine' },
  { name: 'ผลิตภัณฑ์เสริมอาหาร', value: 'dietary_supplement' },
  { name: 'ผลิตภัณฑ์เสริมความงาม', value: 'beauty_product' },
  { name: 'อุปกรณ์ทางการแพทย์', value: 'medical_equipment' },
  { name: 'อุปกรณ์อื่นๆ', value: 'other_equipment' },
  { name: 'อาหาร/เครื่องดื่ม', value: 'food_drink' },
  { name: 'สินค้าต้นทุน/การโฆษณา', value: 'cost_goods' },
];

/** In a choice of categories, the entry for products that have none. */
export const NO_CATEGORY_ID = 'categories:none';

/** How serious a drug allergy is. */
export const ALLERGY_SERIOUSNESS = named(
  'ไม่ร้ายแรง',
  'อันตรายถึงชีวิต',
  'เสียชีวิต',
  'พิการ',
  'เป็นเหตุให้เกิดความผิดปกติ',
  'ทำให้เพิ่มระยะเวลาการรักษา',
  'ต้องได้รับการรักษาในโรงพยาบาล',
);

/** Suggested names of units of measure; a unit may bear any other. A number in brackets is the pack's size. */
export const UNIT_NAMES = named(
  ...['PC', 'AMP', 'BT', 'BX', 'CAP', 'GALL', 'KG', 'PACK', 'SET', 'TAB', 'VIAL'],
  ...['กระป๋อง', 'กระปุก', 'กล่อง', 'ก้อน', 'แกลลอน', 'ขวด', 'คัน', 'คู่', 'เครื่อง', 'ชิ้น', 'ชุด', 'ซอง', 'ดวง'],
  ...['ด้าม', 'ตลับ', 'ตัว', 'ตู้', 'ถุง', 'ท่อ', 'แท่ง', 'ใบ', 'ปอนด์', 'ผืน', 'แผง', 'แผ่น', 'แพ็ค', 'แพ็คคู่'],
  ...['ม้วน', 'ลัง', 'ลูก', 'เส้น', 'หน่วย', 'หลอด', 'ห่อ', 'โหล', 'อัน'],
  ...['กล่อง(25)', 'กล่อง(100)', 'กล่อง(5)', 'กล่อง(10)', 'กล่อง(12)', 'กล่อง(6)', 'กล่อง(3)', 'กล่อง(24)'],
  ...['กล่อง(60)', 'กุรุส', 'PACK(3)', 'PACK(4)', 'PACK(5)', 'PACK(8)', 'PACK(15)', 'PACK(30)', 'PACK(100)'],
  ...['กล่อง(45)', 'PACK(10)', 'กล่อง(20)', 'PACK(6)', 'PACK(25)', 'PACK(50)', 'กล่อง(40)', 'กล่อง(150)'],
  ...['กล่อง(15)', 'กล่อง(36)', 'กล่อง(140)'],
);

/** Stored as a number when the whole total went through one channel. */
export enum PaymentChannel {
  CASH = 1,
  CREDIT = 2,
  QRCODE = 3,
  HALFHALF = 4,
}

/** One pixel of #F4F6FC: stands in while a picture loads, or where there is none. */
export const PLACEHOLDER_PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP48u3PfwAJrgPmcnigfgAAAABJRU5ErkJggg==';
