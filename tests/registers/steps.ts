import { previewedPdf, readCsv, savedFile, type Pdf, type Till } from '../support';

export const REGISTER_VIEW = 'sv-report-view';
export const MONTHS = 'sv-reports-component .sv-row';

/** From anywhere to the months of form ข.ย.9 to ข.ย.13. */
export async function openRegister(till: Till, form: number): Promise<void> {
  await till.click('#database-button');
  await till.press(`ข.ย.${form}`, 'sv-nav-card-component');
  await till.sees(`รายงาน ข.ย.${form}`, 'sv-report-page');
}

export async function chooseYear(till: Till, year: number): Promise<void> {
  await till.click('sv-report-page .sv-page-list .sv-bar ion-button:last-child');
  await till.press(`ปี ${year}`, 'sv-year-selector-popover');
  await till.isGone('ion-popover');
}

/** The latest month, unless one is named. */
export async function openMonth(till: Till, name = ''): Promise<void> {
  await till.click(MONTHS, name);
  await till.sees(name || 'ข.ย.', `${REGISTER_VIEW} sv-record-facts`);
}

export async function printRegister(till: Till, layout: 'by date' | 'by product'): Promise<Pdf> {
  await till.press('พิมพ์เอกสาร', REGISTER_VIEW);
  await till.press(layout === 'by date' ? 'แบบรวมสินค้า' : 'แบบแยกสินค้า', 'sv-report-print-options');
  return previewedPdf(till);
}

/** The heading and the lines of the open month, without the blank rows. */
export async function exportRegister(till: Till): Promise<string[][]> {
  return readCsv(await savedFile(till, () => till.press('ส่งออก CSV', REGISTER_VIEW))).filter(([no]) => no);
}
