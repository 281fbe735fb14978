// A pharmacy of any size, the same at every run: products with their units, prices and lots, and the receipts of two
// years. Records have the fields and the weight of real ones.

const DRUGS = [
  ['Paracetamol', 'พาราเซตามอล'],
  ['Amoxicillin', 'อะม็อกซีซิลลิน'],
  ['Ibuprofen', 'ไอบูโพรเฟน'],
  ['Cetirizine', 'เซทิริซีน'],
  ['Loratadine', 'ลอราทาดีน'],
  ['Omeprazole', 'โอเมพราโซล'],
  ['Metformin', 'เมตฟอร์มิน'],
  ['Amlodipine', 'แอมโลดิพีน'],
  ['Simvastatin', 'ซิมวาสแตติน'],
  ['Dextromethorphan', 'เดกซ์โทรเมทอร์แฟน'],
  ['Vitamin C', 'วิตามินซี'],
  ['Andrographis', 'ฟ้าทะลายโจร'],
  ['Activated charcoal', 'ผงถ่าน'],
  ['Povidone iodine', 'โพวิโดนไอโอดีน'],
  ['Calcium carbonate', 'แคลเซียม'],
  ['Zinc', 'ซิงค์'],
];
const MAKERS = [
  'Siam Pharma',
  'Chao Phraya Labs',
  'สยามเภสัช',
  'Bangkok Drug',
  'ล้านนาเวชภัณฑ์',
  'Andaman Health',
  'ไทยโอสถ',
];
const FORMS = ['เม็ด', 'แคปซูล', 'ขวด', 'หลอด', 'ซอง'];
const CUSTOMERS = ['irregular_customer', 'regular_customer', 'member', 'wholesale', 'clinic'];
const BRANCH = { _id: 'contacts:profile', branchId: 'contacts:profile', branchName: 'สำนักงานใหญ่' };
const OPENED = Date.parse('2024-01-01T02:00:00.000Z');
const MINUTE = 60_000;

/** A small generator of numbers from 0 up to 1; the same seed gives the same numbers. */
export function numbers(seed) {
  // The state belongs to the returned function, so each generator runs on its own and a draw from
  // one doesn't move another.
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // `>>> 0` makes the signed number an unsigned one below 2 ** 32, so the result stays below 1
    // and `Math.floor(next() * length)` is a valid index of any list that isn't empty.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/**
 * By default 10,000 products, 50,000 prices, 30,000 lots and 20,000 receipts. Products, lots and
 * receipts draw from one generator in this order, so one more draw anywhere shifts whatever is
 * drawn after it.
 */
export function makeShop({ products = 10_000, receipts = 20_000 } = {}) {
  const next = numbers(1);
  const pick = list => list[Math.floor(next() * list.length)];
  const items = Array.from({ length: products }, (_, index) => product(index, pick, next));
  return {
    items,
    prices: items.flatMap((item, index) => CUSTOMERS.map((type, place) => price(item, type, index, place))),
    lots: items.flatMap((item, index) => [0, 1, 2].map(place => lot(item, index, place, next))),
    receipts: Array.from({ length: receipts }, (_, index) => receipt(index, items, pick, next)),
  };
}

/**
 * Ids are built from these stamps, so two records of a kind need different minutes or another part
 * that tells them apart.
 */
const stamp = minutes => new Date(OPENED + minutes * MINUTE).toISOString();
const stamps = at => ({ $createdAt: at, $updatedAt: at, $syncedAt: at });

function product(index, pick, next) {
  const [english, thai] = pick(DRUGS);
  // From 25 to 1000 in steps of 25: a draw of 0.5 gives 25 * 21 = 525.
  const strength = 25 * (1 + Math.floor(next() * 40));
  const maker = pick(MAKERS);
  // About half the products bear a Thai name, while `commonName` is English for all of them.
  const name = next() < 0.5 ? `${english} ${strength} mg (${maker})` : `${thai} ${strength} มก. (${maker})`;
  const at = stamp(index);
  const _id = `items:${at}`;
  // Ten apart, which leaves room for the units: product 3 has barcodes ending in 030 and 031, and
  // no two products share one.
  const code = 8_850_000_000_000 + index * 10;
  // The single piece is the default, and the pack of ten costs ten times as much: at a strength of
  // 100 the prices are 100 and 1000, the costs 70 and 700.
  const units = [1, 10].map((contains, place) => ({
    _id: `item_units:${_id}:${at}:${place}`,
    name: place ? 'แผง' : pick(FORMS),
    ...{
      contains,
      relateContains: contains,
      isDefault: !place,
      unitPOSDisplay: true,
      min: 10,
      sku: `SKU${index}-${place}`,
    },
    ...{ barcode: String(code + place), pricePerUnit: strength * contains, costPerUnit: strength * contains * 0.7 },
    ...{ shelf: `A${index % 40}`, rows: index % 7, weight: '', weightUnit: '' },
  }));
  const barcodes = units.map(({ barcode }) => barcode);
  return {
    ...{
      _id,
      type: 'item',
      name,
      displayName: name,
      commonName: english,
      shortName: english.slice(0, 4).toUpperCase(),
    },
    ...{ manufacturer: maker, itemType: 'medicine', vatType: 'vat7', status: next() < 0.95 ? 'public' : 'private' },
    category: { _id: `categories:${index % 16}`, name: `หมวด ${index % 16}` },
    ...{ barcodes, units, keywords: [name, ...barcodes].join(':').toLowerCase(), slug: `${english}:${at}` },
    content: {
      dosage: 1,
      times: 3,
      hours: '',
      beforeMeals: false,
      afterMeals: true,
      numBreakfast: 1,
      numLunch: 1,
      numDinner: 1,
    },
    remarks: { remark: '', customer: 'รับประทานหลังอาหาร ดื่มน้ำตามมาก ๆ', seller: '', distributor: '' },
    ...{ reports: ['report9'], treatmentClasses: [], noticeExpireBeforeDays: [90], isPrintLabelAfterPaid: true },
    ...{ dosageUnitName: 'เม็ด', pictureURL: '', sumInStock: null, _deleted: false, ...stamps(at) },
  };
}

/**
 * One price for each type of customer, lower by 5 % of the full price with each place: 100, 95,
 * 90, 85 and 80. The id ends with the place, as the rest of it is the same for all five.
 */
function price(item, customerType, index, place) {
  const [unit] = item.units;
  const at = stamp(index);
  return {
    _id: `item_prices:${item._id}:contacts:profile:${unit._id}:${at}:${place}`,
    ...{ type: 'item_price', itemId: item._id, unitId: unit._id, unitName: unit.name, branch: BRANCH, customerType },
    ...{
      isDefault: !place,
      name: 'ราคาหน้าร้าน',
      pricePerUnit: unit.pricePerUnit * (1 - place / 20),
      date: at,
      ...stamps(at),
    },
  };
}

function lot(item, index, place, next) {
  const [unit] = item.units;
  // A product's three lots are 1000 minutes apart, and this alone tells their ids apart, which
  // don't hold the place: product 5 has minutes 5, 1005 and 2005.
  const at = stamp(index + place * 1000);
  // From 0 to 199 of the 200 once added, so a lot can be sold out.
  const quantity = Math.floor(next() * 200);
  return {
    _id: `inventory_stocks:${item._id}:contacts:profile:${unit._id}:${at}:0`,
    ...{ type: 'inventory_stock', itemId: item._id, unitId: unit._id, unitName: unit.name, branch: BRANCH },
    unit: { _id: unit._id, unitId: unit._id, name: unit.name, min: 10, noticeExpireBeforeDays: [90] },
    ...{ quantity, addedQuantity: 200, date: at, createdAt: at, lotNo: `L${index}${place}`, orderIndex: place },
    ...{ manufacturedDate: at, expiredDate: stamp(index + 1_000_000), costPerUnit: unit.costPerUnit, pricePerUnit: '' },
    ...{ _deleted: false, ...stamps(at) },
  };
}

/**
 * Receipts follow each other every 45 minutes, so 20,000 of them fill 625 days. The index alone
 * sets the id, while `pick` and `next` decide on the one to four lines.
 */
export function receipt(index, items, pick, next) {
  const at = stamp(index * 45);
  const lines = Array.from({ length: 1 + Math.floor(next() * 4) }, () => {
    const { _id, name, displayName, commonName, category, vatType, barcodes, units } = pick(items);
    const quantity = 1 + Math.floor(next() * 3);
    const { pricePerUnit } = units[0];
    return {
      ...{ _id, name, displayName, commonName, category, vatType, barcode: barcodes[0], unit: units[0], quantity },
      ...{ pricePerUnit, subtotal: pricePerUnit * quantity, discount: '', itemType: 'medicine', childItem: false },
    };
  });
  const grandTotal = lines.reduce((sum, line) => sum + line.subtotal, 0);
  // The day as six digits, then the index as six: index 7 gives `R240101000007`.
  const documentNo = `R${at.slice(2, 10).replaceAll('-', '')}${String(index).padStart(6, '0')}`;
  return {
    ...{ _id: `receipts:contacts:profile:${at}`, type: 'receipt', documentNo, refNo: '', status: 'paid', date: at },
    ...{
      paidAt: at,
      branch: BRANCH,
      user: { _id: 'contacts:owner', name: 'เจ้าของร้าน' },
      items: lines,
      subtotal: grandTotal,
    },
    ...{ grandTotal, payment: { channel: 'cash', cash: grandTotal, change: 0 }, keywords: documentNo.toLowerCase() },
    ...{ inventoryUpdatedAt: at, reportUpdatedAt: at, _deleted: false, ...stamps(at) },
  };
}
