// The product list of a full shop, in a real window, from the key or the scroll to the painted result.
import { openCounter, rowsWithin } from './lib/window.mjs';

const LIST = 'sv-item-inventory-list';

/** What is typed, and what a row then says: beginnings of names, several words, and the middle of names. */
const SEARCHES = [
  ['para', 'Paracetamol'],
  ['อะม็อก', 'อะม็อกซีซิลลิน'],
  ['ibuprofen 400', 'Ibuprofen 400'],
  ['ฟ้าทะลาย', 'ฟ้าทะลายโจร'],
  ['z', 'Zinc'],
  ['metformin siam', 'Metformin'],
  ['วิตามินซี 100', 'วิตามินซี 100'],
  ['amlo andaman', 'Amlodipine'],
  ['ล้านนา', 'ล้านนาเวชภัณฑ์'],
  ['simva andaman', 'Simvastatin'],
];

export default async function measure(row) {
  const bench = await openCounter();
  const { till } = bench;
  const within = rowsWithin(row);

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
