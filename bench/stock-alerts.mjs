// The examination of the stock after a start, in a real window, while somebody scans. This shop is the worst case: a
// unit of every product is sold out and every lot has expired, which makes 40,000 entries.
import { makeShop } from './lib/shop.mjs';
import { load, ms } from './lib/tools.mjs';

const LINES = 30;

const usual = times => times[Math.ceil(times.length * 0.95) - 1];

export default async function measure(row) {
  const { buildPages, buildPrograms } = await import('../scripts/build.mjs');
  await Promise.all([buildPrograms(), buildPages()]);
  const { AccountDatabase } = await load('host/database/account-database.ts');
  const { measureExaminations } = await load('tests/support/stock-alerts-bench.ts');
  const shop = makeShop({ receipts: 0 });
  const onSale = shop.items.filter(({ status }) => status === 'public');
  const codes = onSale.slice(0, LINES).map(({ barcodes }) => barcodes[0]);
  const examinations = await measureExaminations(codes, folder => {
    const db = new AccountDatabase(folder, true);
    for (const docs of Object.values(shop)) db.write(docs);
    db.close();
  });
  for (const [place, { time, during, after }] of examinations.entries()) {
    row(`stock examined, ${place ? 'its lists up to date' : 'for the first time'}`, '-', ms(time));
    const measured = `${ms(usual(during))} (${during.length} scans; ${ms(usual(after))} afterwards)`;
    row('scan to visible line meanwhile', '95 % within 50 ms', measured, usual(during) <= 50);
  }
}
