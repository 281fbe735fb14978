import { isThisMonth } from 'date-fns';
import Papa from 'papaparse';
import { chooseFile, savedFile, type Till } from '../support';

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

export async function chooseDays(till: Till, ...days: [Date, Date]): Promise<void> {
  await till.click('sv-daterange-picker-input button');
  if (!isThisMonth(days[0])) await till.click('calendar-range [slot=previous]');
  for (const day of days) {
    const name = day.toLocaleDateString('th-TH-u-ca-gregory', { month: 'long', day: 'numeric' });
    await till.page.locator(`calendar-month >>> button[aria-label="${name}"]:not([part~=outside])`).click();
  }
  await till.click('ion-popover .sv-bar ion-button:last-child');
  await till.isGone('ion-popover');
}

/** With the export page open. Gives the file's path. */
export async function exportAll(till: Till): Promise<string> {
  await till.page.waitForSelector('sv-export-items-component ion-checkbox');
  return savedFile(till, () => till.press('ส่งออก', 'sv-export-items-component sv-page-bar'));
}

/** The stored products, prices and lots by their ids, without what their way to the cloud changes. */
export async function catalogueOf(till: Till): Promise<Map<string, string>> {
  const records = [...(await till.records('item')), ...(await till.records('inventory_stocks:'))];
  const unstamped = { _rev: undefined, $syncedAt: undefined, _deleted: undefined };
  return new Map(records.map(record => [record._id, JSON.stringify({ ...record, ...unstamped })]));
}

export const differences = (before: Map<string, string>, after: Map<string, string>): string[] =>
  [...new Set([...before.keys(), ...after.keys()])].filter(id => before.get(id) !== after.get(id));
