/*
 * Takes one product in two units through a CSV round trip in a new shop. The filled template is
 * refused once, corrected in the grid, and imported. A sale then lowers the stock, which the
 * printed stock card and the export must both show. The exported rows finally go back in with one
 * price changed. Each stage relies on the quantities the one before has left, so the order
 * matters.
 */
import path from 'node:path';
import { expect, it } from 'vitest';
import { toCounter } from '../catalogue/steps';
import { sell } from '../pos/steps';
import { Server, Till, previewedPdf, readCsv, savedFile } from '../support';
import {
  FAULTS,
  SHEET,
  catalogueOf,
  cell,
  chooseDays,
  chooseRows,
  differences,
  exportAll,
  openImport,
  openTask,
  sendImport,
} from './steps';

const NAME = 'ไอบูโพรเฟน 400 มก.';
const STRIP_CODE = '0851234567893';

it('imports a filled template, sells from it, prints its stock card, and takes its own export back', async () => {
  // Taken before the shop opens, so that the report's days still cover the import if the test runs
  // past midnight.
  const began = new Date();
  const till = await Till.newShop({ server: await Server.open() });
  await till.click('#inventory-button');
  await openImport(till);
  const template = await savedFile(till, () => till.press('ตัวอย่างเทมเพลตชุดข้อมูล'));
  expect(path.basename(template)).toBe('sample_item_data.csv');
  const [header = []] = readCsv(template);
  // Cells are looked up by the template's own titles, so they follow its column order. A title
  // without a value gives an empty cell, and row({}) holds just the product's name.
  const row = (cells: Record<string, string>) => header.map(title => ({ ชื่อสินค้า: NAME, ...cells })[title] ?? '');
  const strip = row({ หน่วยนับ: 'แผง', ขนาดบรรจุ: '1', ราคาขาย: '25', คงเหลือ: '1,200', บาร์โค้ด: '1' });
  const box = row({ หน่วยนับ: 'กล่อง', ขนาดบรรจุ: '10', ราคาขาย: '220', คงเหลือ: '-3', ต้นทุน: '150 บาท' });

  // The second and third products have no selling price. The refusal describes the second, and
  // counts the third as one more.
  await chooseRows(till, [header, strip, row({ หน่วยนับ: 'กล่อง' }), row({})]);
  expect(await till.answer('ตกลง')).toMatch(/ราคาขายของสินค้าลำดับที่ 2 .*ตัวเลขล้วน.*อีก 1 รายการ.*ลำดับที่ 3/);
  await chooseRows(till, [header, strip, box]);
  await till.sees(NAME, cell(1, 'displayName'));

  await till.press('ยืนยัน', `${SHEET} sv-page-bar`);
  // Two cells are at fault: the comma in "1,200" and the word after 150 in the box's cost. The
  // box's quantity of -3 is a number and passes.
  await till.sees('1 จาก 2 สินค้าลำดับที่ 1 "คงเหลือ" ต้องเป็นตัวเลข', FAULTS);
  await till.sees('1,200', `${SHEET} .sv-faulty`);
  await till.type('1200');
  await till.key('Enter');
  await till.sees('1 จาก 1 สินค้าลำดับที่ 2 "ต้นทุน"', FAULTS);
  // A scan fills a barcode's cell and leaves any other alone.
  await till.click(cell(0, 'barcode'));
  await till.scan(STRIP_CODE, 'th');
  await till.sees(STRIP_CODE, cell(0, 'barcode'));
  await till.click(cell(0, 'contains'));
  await till.scan(STRIP_CODE);
  await till.press('ปิด', `${SHEET} sv-page-bar`);
  // The sheet is still there after this answer, and the next steps go on in it.
  expect(await till.answer('ปิด')).toContain('มีการแก้ไขข้อมูล');
  await till.press('ไปที่ช่องนี้');
  // The cell is left open: sending takes its text.
  await till.type('150');
  expect(await sendImport(till)).toContain('เพิ่มสินค้าใหม่ 1 รายการ, ไม่มีสินค้าที่ถูกแก้ไข');
  await till.sees(NAME, 'sv-item-component');

  await toCounter(till);
  expect(await sell(till, [STRIP_CODE])).toMatchObject({ grandTotal: 25 });
  // Pending records share the prefix that the next line reads, so they must be gone first. One
  // strip sold from 1200 leaves 1199, and the boxes stay at -3.
  await expect.poll(() => till.records('inventory_stocks:pending:')).toEqual([]);
  await expect.poll(() => till.records('inventory_stocks:')).toMatchObject([{ quantity: 1199 }, { quantity: -3 }]);

  await till.click('#inventory-button');
  await openTask(till, 'รายงาน', 'report');
  await till.press('พิมพ์รายงาน');
  // Asked for before a product and days are chosen, the report gives a message instead of a
  // preview.
  expect(await till.answer('ตกลง')).toContain('31 วัน');
  await till.click('sv-item-component', NAME);
  await chooseDays(till, began, new Date());
  await till.press('พิมพ์รายงาน');
  const statement = await previewedPdf(till);
  expect(path.basename(statement.file)).toMatch(/_\d{8}_\d{8}\.pdf$/);
  const lines = statement.text().replace(/ +/g, ' ');
  // The strip opens at 0, takes in 1,200 and sells 1, which leaves 1,199. The box's import of -3
  // is printed as a movement of 3 with a balance of -3.
  expect(lines).toMatch(/ยอดยกมา.* 0\n+.*import_stock.* 1,200 1,200\n+.*sale.* 1 1,199\n/);
  expect(lines).toMatch(/ยอดยกมา.* 0\n+.*import_stock.* 3 -3\n/);

  await till.press('ปิด', 'sv-page-bar');
  await openTask(till, 'ส่งออก', 'export');
  const file = await exportAll(till);
  const rows = readCsv(file);
  expect(path.basename(file)).toMatch(/^\d{4}-\d\d-\d\d_[\da-f-]{36}\.csv$/);
  const column = (title: string) => header.indexOf(title);
  // The export writes 1199 without a thousands separator, since the import faults a comma. Columns
  // are found by the template's titles, which also proves that both files share their layout.
  expect(rows.slice(1).map(row => ['หน่วยนับ', 'ราคาขาย', 'ต้นทุน', 'คงเหลือ'].map(title => row[column(title)]))).toEqual([
    ['แผง', '25', '', '1199'],
    ['กล่อง', '220', '150', '-3'],
  ]);

  const before = await catalogueOf(till);
  rows[2]![column('ราคาขาย')] = '210';
  await till.press('ปิด', 'sv-page-bar');
  await openImport(till);
  await chooseRows(till, rows);
  await till.sees(NAME, cell(1, 'displayName'));
  expect(await sendImport(till)).toContain('แก้ไขสินค้า 1 รายการ, ไม่มีสินค้าใหม่');
  const after = await catalogueOf(till);
  // The comparison covers products, prices and lots, and the list must have exactly one entry. An
  // import that rewrote an unchanged row or its stock would make it longer.
  expect(differences(before, after).map(id => JSON.parse(after.get(id)!))).toMatchObject([
    { type: 'item_price', unitName: 'กล่อง', pricePerUnit: 210 },
  ]);
});
