import Papa from 'papaparse';
import { chooseFile, readCsv, savedFile, type Till } from '../support';

export const SHEET = 'sv-import-sheet';
export const FAULTS = `${SHEET} [role=alert]`;

export const cell = (row: number, field: string) => `${SHEET} [row-index="${row}"] [col-id=${field}]`;

/** From the catalogue's cards. */
export async function openTask(till: Till, card: string, route: string): Promise<void> {
  await till.press(card, 'sv-item-nothing-component');
  await till.reaches(`/inventory/${route}`);
}

export async function openImport(till: Till): Promise<void> {
  await openTask(till, 'นำเข้า', 'import');
  await till.page.waitForSelector(cell(0, 'displayName'));
}

/** Chooses the rows as a spreadsheet program saves them: every cell quoted, every line ended with CR LF. */
export async function chooseRows(till: Till, rows: string[][]): Promise<void> {
  await chooseFile(till, 'นำเข้าชุดสินค้าโดย CSV', `\ufeff${Papa.unparse(rows, { quotes: true })}\r\n`);
}

/** Sends the grid, and gives the question that was asked. */
export async function sendImport(till: Till): Promise<string> {
  await till.press('ยืนยัน', `${SHEET} sv-page-bar`);
  const question = await till.answer('ยืนยันการนำเข้า/แก้ไขชุดสินค้า');
  await till.reaches('/inventory/nothing');
  await till.sees('นำเข้าชุดสินค้าสำเร็จ');
  return question;
}

/** With the export page open. */
export async function exportAll(till: Till): Promise<{ file: string; rows: string[][] }> {
  await till.page.waitForSelector('sv-export-items-component ion-checkbox');
  const file = await savedFile(till, () => till.press('ส่งออก', 'sv-export-items-component sv-page-bar'));
  return { file, rows: readCsv(file) };
}

/** The stored products, prices and lots by their ids, without what their way to the cloud changes. */
export async function catalogueOf(till: Till): Promise<Map<string, string>> {
  const records = await Promise.all(['items:', 'item_prices:', 'inventory_stocks:'].map(id => till.records(id)));
  const unstamped = { _rev: undefined, $syncedAt: undefined, _deleted: undefined };
  return new Map(records.flat().map(record => [record._id, JSON.stringify({ ...record, ...unstamped })]));
}

export const differences = (before: Map<string, string>, after: Map<string, string>): string[] =>
  [...new Set([...before.keys(), ...after.keys()])].filter(id => before.get(id) !== after.get(id));
