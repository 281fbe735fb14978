/*
 * Brings a new shop to the state in which the week begins: an owner, settings, a second branch,
 * products, people and promotions. Everything is done at the front till, one step after another,
 * since later steps use what earlier ones made; promotions, for one, need the imported products.
 * Stock and offers are entered in the books beside the step that enters them in the program. The
 * back till joins last.
 */
import { expect } from 'vitest';
import { addContact, addCustomer } from '../../people/steps';
import { VIEW as PROMOTION, createAddOn, createBundle, createDiscount, toPromotions } from '../../promotions/steps';
import { beginAs, choose, flip, openSettings, save, switchesOf } from '../../settings/steps';
import { chooseRows, cell, openImport, sendImport } from '../../stock-files/steps';
import { OWNER, OWNER_PIN, PrintQueue, Till, readCsv, savedFile, type Server } from '../../support';
import { Books, type Goods } from './books';
import * as shop from './shop';

const { AMOXICILLIN, BOX, FORMULA, PREDNISOLONE, SHOP, STRIP, VITAMIN } = shop;

/** What stands on the shelves on the first day. Formula is reordered at four tins. */
const SHELVES: [goods: Goods, cost: number, quantity: number, more?: Record<string, string>][] = [
  [STRIP, 8, 40, { หมวดหมู่: 'ยาสามัญ' }],
  [BOX, 75, 6, { หมวดหมู่: 'ยาสามัญ', ขนาดบรรจุ: '10' }],
  [VITAMIN, 61.25, 12, { ประเภทสินค้า: 'dietary_supplement' }],
  [FORMULA, 200, 6, { จุดสั่งซื้อ: '4' }],
  [AMOXICILLIN, 25, 0, { หมวดหมู่: 'ยาอันตราย', ชื่อสามัญทางยา: 'Amoxicillin' }],
  [PREDNISOLONE, 28, 0],
];

/** The owner registers and sets the shop up at the front till; then the back till signs in, and learns all of it. */
export async function openShop(server: Server): Promise<shop.Shop> {
  // Both tills print to this one queue.
  const [printer, books] = [await PrintQueue.open('slips'), new Books()];
  const front = await Till.open({ server, queue: printer });
  await front.register(...OWNER);
  await front.signIn(...OWNER);
  await front.beginAsOwner(OWNER_PIN);
  await front.closeKeyHelp();
  await setUp(front);
  await addBranch(front);
  await importProducts(front, books);
  await addPeople(front);
  await startPromotions(front, books);
  return { server, printer, books, front, back: await Till.join({ server, queue: printer }, SHOP), drawer: 0 };
}

async function setUp(till: Till): Promise<void> {
  await openSettings(till, 'โปรไฟล์ร้านค้า');
  await till.fill({ '[name=name]': SHOP, '[name=taxId]': shop.TAX_ID });
  await save(till);
  await openSettings(till, 'การคำนวณมูลค่าสินค้า');
  // The check below is on the state after the flip, so it also catches a switch that began in
  // another position than expected.
  await flip(till, 'ร้านค้าจดทะเบียน');
  // Registered for VAT, which the prices hold.
  expect((await switchesOf(till)).slice(0, 3)).toEqual([true, true, false]);
  await save(till);
  await openSettings(till, 'เครื่องพิมพ์และอุปกรณ์');
  await choose(till, 'sv-settings-section:nth-of-type(2)', 'slips');
  await flip(till, 'ระบบจะพิมพ์ใบเสร็จรับเงินอัตโนมัติ');
  await save(till);
}

async function addBranch(till: Till): Promise<void> {
  await till.click('sv-sidebar sv-profile button');
  await till.answer('เลือกโปรไฟล์');
  await till.pick('เจ้าของร้าน', 'เพิ่มสาขา');
  await till.fill({ 'sv-lock-page input': OWNER[1] });
  await till.key('Enter');
  await till.fill({ 'sv-profile-form-component input[type=text]': shop.MARKET });
  await till.key('Enter');
  await till.sees('เพิ่มสาขาใหม่สำเร็จ');
  // The work that follows belongs to the main shop, so the owner begins there again after adding
  // the market.
  await beginAs(till, 'เจ้าของร้าน', OWNER_PIN, SHOP);
}

async function importProducts(till: Till, books: Books): Promise<void> {
  await till.click('#inventory-button');
  await openImport(till);
  // The columns come from the program's own template, so the rows below follow its headings and
  // their order.
  const [header] = readCsv(await savedFile(till, () => till.press('ตัวอย่างเทมเพลตชุดข้อมูล')));
  const rows = SHELVES.map(([goods, cost, quantity, more]) => {
    // The extra cells are spread last and win over the common ones: the box replaces the pack size
    // 1 with 10. A quantity of 0 is left blank.
    const cells: Record<string, unknown> = {
      ...{ ชื่อสินค้า: goods.name, หน่วยนับ: goods.unit, ขนาดบรรจุ: 1, บาร์โค้ด: goods.barcode, ราคาขาย: goods.price },
      ...{ ภาษีมูลค่าเพิ่ม: goods.isFreeOfVat ? 'non_vat' : 'vat7', ทะเบียนบัญชี: goods.registers },
      ...{ ต้นทุน: cost, คงเหลือ: quantity || '', ...more },
    };
    // A column that has no value here becomes an empty cell. A list of registers is joined by
    // commas, so [9, 11] would read 9,11.
    return header.map(title => String(cells[title] ?? ''));
  });
  await chooseRows(till, [header, ...rows]);
  // Prednisolone is the last row, number 5 counted from 0, so once it shows the whole file has
  // been read.
  await till.sees(PREDNISOLONE.name, cell(rows.length - 1, 'displayName'));
  // The message counts products and not rows, as strip and box are units that can share a product.
  expect(await sendImport(till)).toContain(`เพิ่มสินค้าใหม่ ${shop.PRODUCTS.length} รายการ`);
  // This is opening stock, so it does not count as a purchase. Goods with a quantity of 0 get an
  // empty lot, which the books pass over when they list or sell.
  for (const [goods, cost, quantity] of SHELVES) books.stock({ goods, lotNo: '', cost, quantity });
}

async function addPeople(till: Till): Promise<void> {
  await addContact(till, shop.SUPPLIER);
  for (const name of [shop.WICHAI, shop.CLINIC]) await addCustomer(till, name);
  // Only this customer is entered together with a drug.
  await addCustomer(till, shop.SOMPORN, AMOXICILLIN.name);
}

async function startPromotions(till: Till, books: Books): Promise<void> {
  await toPromotions(till);
  await createDiscount(till, { name: 'Vitamin week', product: VITAMIN.name, price: 90 });
  // Holds from the first piece on, as no least quantity is given.
  books.offer(VITAMIN, 90);
  await till.press('ปิด', PROMOTION);
  await createBundle(till, { name: 'Three strips', product: STRIP.name, tiers: [[3, 20]] });
  // The books get the price that results, not the tier: from three strips on each costs 12, so
  // five cost 60, while two are sold at the usual price.
  books.offer(STRIP, 12, 3);
  // It is recorded, and changes no price.
  await createAddOn(till, { name: 'With formula', main: FORMULA.name, secondary: PREDNISOLONE.name, percentage: 50 });
}
