// The price list of a full shop, in a real window: made, shown and exported, and then made again while the till sells.
import { makeShop } from './lib/shop.mjs';
import { load, ms, time } from './lib/tools.mjs';
import { openCounter, rowsWithin, watched } from './lib/window.mjs';

const CARD = 'Sale Price Report';
const LINE = 'sv-selected-items .selected-item-row';
/**
 * A third of a second, in milliseconds. The pause begins when the line of the last scan is there,
 * so the till gets somewhat fewer than three scans a second.
 */
const SCAN_INTERVAL = 1000 / 3;

export default async function measure(row) {
  const shop = makeShop({ receipts: 0 });
  const bench = await openCounter(shop);
  const { till } = bench;
  const steps = await load('tests/reports/steps.ts');
  const within = (what, goal, taken) => row(what, `within ${ms(goal)}`, ms(taken), taken <= goal);
  // The rows that the report must have: one for each unit of a product and one for each lot that
  // still has a quantity. The CSV file is held against this number further down.
  const rows = shop.items.flatMap(({ units }) => units).length + shop.lots.filter(({ quantity }) => quantity).length;

  try {
    await steps.beginReport(till, CARD, 'ราคาทั้งร้าน');
    const sights = ['sv-report-view', 'sv-pdf-preview iframe', 'sv-pdf-preview iframe.whole'];
    const { times, still } = await watched(till, sights, () => till.click('#add-report'));
    // All three times count from the same press, so the time of the made report is taken off the
    // other two: made after 4,000 ms and first page after 4,600 ms gives 600 ms for the page.
    const [made, firstPage, whole] = times;
    // The goals are those of a month's sales, which has little more than half as many rows.
    within(`the sale prices of the full shop (${rows.toLocaleString('en')} rows): made`, 10_000, made);
    within('their first page', 1000, firstPage - made);
    within('their whole PDF', 15_000, whole - made);
    within('the longest standstill of the window meanwhile', 200, still);
    await till.press('ปิด', 'sv-pdf-preview');
    await till.isGone('sv-pdf-preview');
    let lines;
    const taken = await time(async () => (lines = (await steps.exportReport(till)).length - 1));
    row('their CSV file', 'every row', `${lines.toLocaleString('en')} in ${ms(taken)}`, lines === rows);

    // The word of success from the first report must have left the window, because the loop below
    // takes the same words as the sign that the second report is done.
    await till.noLongerSees('เพิ่มรายงานสำเร็จ');
    await steps.beginReport(till, CARD, 'ระหว่างขาย');
    await till.click('#add-report');
    await till.click('#pos-button');
    await till.reaches('/pos');
    const scans = [];
    for (const { units } of shop.items.filter(({ status }) => status === 'public').slice(0, 100)) {
      // The scanned products differ, so the sale grows by a line with each scan: the first waits
      // for one line, the tenth for ten.
      scans.push(await bench.timed({ selector: LINE, count: scans.length + 1 }, () => till.scan(units[0].barcode)));
      // Scanning ends with the report, so that the times are from while it was made; 100 products
      // are the limit if it takes longer.
      if ((await till.text()).includes('เพิ่มรายงานสำเร็จ')) break;
      await new Promise(done => setTimeout(done, SCAN_INTERVAL));
    }
    rowsWithin(row)(`scan to visible line while they are made (${scans.length} scans)`, 200, scans);
  } finally {
    await bench.close();
  }
}
