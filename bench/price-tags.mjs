// The price tags of a full shop, in a real window: from each press to its finished sheet in the preview.
import { makeShop } from './lib/shop.mjs';
import { ms } from './lib/tools.mjs';
import { openCounter } from './lib/window.mjs';

const GOAL = 5000;
const TAGS = 1000;
const PRODUCTS_PER_PART = 100;

export default async function measure(row) {
  const shop = makeShop();
  // Counts tags by the average: with two units to a product, 100 products make about 200 tags, so
  // that 1,000 tags need five parts. The result may be a fraction, and only the number of parts is
  // rounded up.
  const tagsPerPart = (PRODUCTS_PER_PART * shop.items.flatMap(({ units }) => units).length) / shop.items.length;
  const parts = Math.ceil(TAGS / tagsPerPart);
  const bench = await openCounter(shop);
  const { till } = bench;

  try {
    await till.click('#inventory-button');
    await till.press('พิมพ์ป้ายราคา', 'sv-nav-card-component');
    await till.press('พิมพ์ป้ายราคาสินค้าทั้งหมด');
    let taken = 0;
    for (let part = 0; part < parts; part++) {
      const button = part ? 'ตกลง' : 'พิมพ์ทั้งหมด';
      // Adds up the waits for the finished sheets alone; closing the preview between two parts
      // isn't counted.
      taken += await bench.timed({ selector: 'sv-pdf-preview iframe.whole' }, () => till.press(button, 'ion-alert'));
      await till.press('ปิด', 'sv-pdf-preview');
      // The old preview has to be gone before the next press, or its finished sheet would be taken
      // for that of the next part.
      await till.page.waitForSelector('sv-pdf-preview', { hidden: true });
    }
    const what = `about ${Math.round(parts * tagsPerPart)} price tags, three copies of each, in ${parts} parts`;
    row(what, `within ${ms(GOAL)}`, ms(taken), taken <= GOAL);
  } finally {
    await bench.close();
  }
}
