import { chooseDays } from '../stock-files/steps';
import { readCsv, type Pdf } from '../support/documents';
import { savedFile } from '../support/files';
import { previewedPdf } from '../support/pdf-preview';
import type { Till } from '../support/till';

/** The English line of each report's card. */
export type ReportCard =
  'Sales Report' | 'Product Sales Report' | 'Sale Price Report' | 'Inventory Report' | 'Goods Receipt Report';

const FORM = 'sv-report-form';
const VIEW = 'sv-report-view';

/** From the sidebar to the form of a kind of report, with its name and, where it has one, its period. */
export async function beginReport(till: Till, card: ReportCard, name: string, days?: [Date, Date]): Promise<void> {
  await till.click('#database-button');
  await till.click('.sv-card', card);
  await till.fill({ [`${FORM} [name=name]`]: name });
  if (days) await chooseDays(till, ...days);
}

/** Sends the form, and gives the document that opens by itself. The report's view stays open. */
export async function addReport(till: Till): Promise<Pdf> {
  await till.click('#add-report');
  return previewedPdf(till);
}

/** What the view shows, by label: `{ ยอดรวมสุทธิ: '฿695.25' }`. */
export async function figuresOf(till: Till): Promise<Record<string, string>> {
  await till.page.waitForSelector(`${VIEW} dd`, { visible: true });
  const [labels, values] = [await till.texts(`${VIEW} dt`), await till.texts(`${VIEW} dd`)];
  return Object.fromEntries(labels.map((label, place) => [label, values[place]]));
}

/** The open report's CSV file, its heading first. */
export async function exportReport(till: Till): Promise<string[][]> {
  return readCsv(await savedFile(till, () => till.click('#export-report')));
}

export async function deleteReport(till: Till): Promise<void> {
  await till.click('#delete-report');
  await till.answer('ลบรายงาน');
  await till.page.waitForSelector(FORM, { visible: true });
}
