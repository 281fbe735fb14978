import type { Till } from '../support/till';
import { beginReport } from './steps';

/** Fills in the form of an inventory report: of the whole stock, or of the lots that expire within so many days. */
export async function beginInventoryReport(till: Till, name: string, days?: 30 | 60 | 90 | 180 | 240): Promise<void> {
  await beginReport(till, 'Inventory Report', name);
  await till.page.waitForSelector('sv-multiple-category-selector ion-checkbox');
  if (days) await till.click('sv-report-form .sv-chip', ` ${days} `);
}

/** Fills in the form of a report of goods receipts, with the names of its supplier and receiver if it has them. */
export async function beginGoodsReceiptReport(
  till: Till,
  name: string,
  days: [Date, Date],
  parties: { from?: string; to?: string } = {},
): Promise<void> {
  await beginReport(till, 'Goods Receipt Report', name, days);
  for (const [field, party] of Object.entries(parties)) {
    const picker = `sv-report-form [data-name=${field}]`;
    await till.click(`${picker} button`);
    await till.click('sv-contact-selector .choose', party);
    await till.sees(party, picker);
  }
}
