// The product list of a full shop, in a real window, from the key or the scroll to the painted result.
import { makeShop } from './lib/shop.mjs';
import { load, ms } from './lib/tools.mjs';

const LIST = 'sv-item-inventory-list';

/** What is typed, and what a row then says: beginnings of names, several words, and the middle of names. */
const SEARCHES = [
  ['para', 'Paracetamol'],
  ['อะม็อก', 'อะม็อกซีซิลลิน'],
  ['ibuprofen 400', 'Ibuprofen 400'],
  ['ฟ้าทะลาย', 'ฟ้าทะลายโจร'],
  ['z', 'Zinc'],
  ['metformin 500 siam', 'Metformin 500'],
  ['วิตามินซี 100', 'วิตามินซี 100'],
  ['amlo andaman', 'Amlodipine'],
  ['ล้านนา', 'ล้านนาเวชภัณฑ์'],
  ['simva andaman', 'Simvastatin'],
];

export default async function measure(row) {
  const { buildPages, buildPrograms } = await import('../scripts/build.mjs');
  await Promise.all([buildPrograms(), buildPages()]);
  const { AccountDatabase } = await load('host/database/account-database.ts');
  const { CounterBench } = await load('tests/support/counter-bench.ts');
  const bench = await CounterBench.open(folder => {
    const db = new AccountDatabase(folder, true);
    for (const docs of Object.values(makeShop())) db.write(docs);
    db.close();
  }, []);
  const { till } = bench;

  const within = (what, goal, times) => {
    const sorted = times.toSorted((one, other) => one - other);
    const [middle, usual] = [0.5, 0.95].map(share => sorted[Math.ceil(sorted.length * share) - 1]);
    row(what, `95 % within ${goal} ms`, `${ms(usual)} (half within ${ms(middle)})`, usual <= goal);
  };

  try {
    await till.click('#inventory-button');
    await till.page.waitForSelector(`${LIST} .sv-row`);
    within('next page of the product list', 50, await bench.pages(40, LIST));

    const searches = [];
    for (const [typed, text] of [1, 2, 3, 4].flatMap(() => SEARCHES)) {
      await till.page.$eval('sv-inventory sv-search-box input', field => field.select());
      await till.page.keyboard.sendCharacter(typed);
      // Enter ends the typing pause at once.
      searches.push(await bench.timed({ selector: `${LIST} .sv-row`, text }, () => till.key('Enter')));
    }
    within('search of the product list, after the typing pause', 50, searches);
  } finally {
    await bench.close();
  }
}
