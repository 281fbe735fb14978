// The product file of a full shop, in a real window: out, back in unchanged, and 2,000 new products.
import SQLite from 'better-sqlite3';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import Papa from 'papaparse';
import { openCounter } from './lib/window.mjs';
import { load, ms, time } from './lib/tools.mjs';

const GOAL = 5000;
const ROWS = 2000;
/**
 * Places of the columns in an exported row, counted from 0. They have to follow the order of the
 * exported file, because the rows are changed by place and not by the names in the header.
 */
const [ID, NAME, PRICE, SKU, BARCODE] = [0, 1, 8, 13, 14];

/** Products, prices and lots, straight from the file: so many would take minutes through the window. */
function catalogueOf(till) {
  const file = path.join(till.savanto.dataFolder, `savanto-${till.account}`, 'records.db');
  const db = new SQLite(file, { readonly: true });
  const rows = db.prepare('SELECT id, body FROM documents').raw().all();
  db.close();
  // The raw rows are pairs of id and body, which is the form that Map takes, so that two
  // catalogues can be compared id by id.
  return new Map(rows.filter(([id]) => /^(items|item_prices|inventory_stocks):/.test(id)));
}

export default async function measure(row) {
  const bench = await openCounter();
  const { till } = bench;
  const steps = await load('tests/stock-files/steps.ts');
  const within = (what, taken) => row(what, `within ${ms(GOAL)}`, ms(taken), taken <= GOAL);

  /** From choosing the file to the word of success, and what differs afterwards. */
  async function bringIn(rows) {
    // Both readings of the database stay outside the timed part, so that only the choice of the
    // file, its first row on the screen and the sending count.
    const before = catalogueOf(till);
    await steps.openImport(till);
    const taken = await time(async () => {
      await steps.chooseRows(till, rows);
      await till.sees('1', steps.cell(0, 'no'));
      await steps.sendImport(till);
    });
    return { taken, changed: steps.differences(before, catalogueOf(till)) };
  }

  try {
    await till.click('#inventory-button');
    await steps.openTask(till, 'ส่งออก', 'export');
    let file;
    const taken = await time(async () => (file = await steps.exportAll(till)));
    // The header is kept apart, so that the count is of products alone, and is put back in front
    // of the rows for each import.
    const [header, ...all] = Papa.parse(readFileSync(file, 'utf8')).data;
    within(`export of all products (${all.length.toLocaleString('en')} rows)`, taken);
    await till.press('ปิด', 'sv-page-bar');

    const own = all.slice(0, ROWS);
    const same = await bringIn([header, ...own]);
    within('import of 2,000 exported rows', same.taken);
    row('records changed by them', 'none', String(same.changed.length), !same.changed.length);

    // Arrays' with() gives a changed copy. The exported rows themselves stay as they were, and the
    // new products below are made from them too.
    const { changed } = await bringIn([header, ...own.with(0, own[0].with(PRICE, '1234.5'))]);
    // One changed record isn't enough: its id must also be that of a price of the first product,
    // whose row got the other price.
    const isThePrice = changed.length === 1 && changed[0].startsWith(`item_prices:${own[0][ID]}:`);
    row('records changed by them with one other price', 'that price', String(changed.length), isThePrice);

    // An empty id and SKU, a name of its own and a barcode of its own make each row a new product.
    // The barcodes have 13 digits and run from 2000000000000 to 2000000001999; the other columns
    // are those of the first exported row.
    const fresh = own.map((_, index) =>
      own[0]
        .with(ID, '')
        .with(NAME, `New product ${index}`)
        .with(SKU, '')
        .with(BARCODE, `${2e12 + index}`),
    );
    within('import of 2,000 new products with their stock', (await bringIn([header, ...fresh])).taken);
  } finally {
    await bench.close();
  }
}
