// From one page to another, in a real window with a full shop: from the key to the painted result.
import { openCounter, rowsWithin } from './lib/window.mjs';

const ROUNDS = 7;
const TILES = { selector: 'sv-pos[aria-busy=false] sv-item-list[aria-busy=false] #item-selector-0' };

/** The sidebar's entries that have a page, and what shows when it can be used. */
const PAGES = {
  inventory: { selector: 'sv-item-inventory-list .sv-row' },
  promotion: { selector: 'sv-promotion-page :is(.sv-row, .sv-empty)' },
  category: { selector: 'sv-category :is(sv-categories-component, .sv-empty)' },
  receipts: { selector: 'sv-today-receipts :is(.sv-row, .sv-empty)' },
  database: { selector: 'sv-database-nav-page .sv-card' },
  setting: { selector: 'sv-setting-page .identity' },
  pos: TILES,
};

export default async function measure(row) {
  const bench = await openCounter();
  const { till } = bench;
  const [pages, pins] = [[], []];
  try {
    for (let round = 0; round < ROUNDS; round++) {
      for (const [entry, sight] of Object.entries(PAGES))
        pages.push(await bench.timed(sight, () => till.click(`#${entry}-button`)));

      await till.click('sv-profile button');
      await till.answer('เลือกโปรไฟล์');
      await till.pick('เจ้าของร้าน', 'ร้านค้า');
      await till.enterPin('482', 'ระบุรหัส PIN');
      pins.push(await bench.timed(TILES, () => till.key('1')));
      await till.isFree();
    }
  } finally {
    await bench.close();
  }
  rowsWithin(row)('last digit of the PIN to a usable sale screen', 500, pins);
  rowsWithin(row)('a page from the sidebar', 500, pages);
}
