// The examination of the stock after a start, in a real window, while somebody scans. This shop is the worst case: a
// unit of every product is sold out and every lot has expired, which makes 40,000 entries.
import { makeShop } from './lib/shop.mjs';
import { ms } from './lib/tools.mjs';
import { openCounter, rowsWithin } from './lib/window.mjs';

export default async function measure(row) {
  const bench = await openCounter(makeShop({ receipts: 0 }));
  const examined = async what => {
    const { time, scans } = await bench.scansWhileExamined();
    row(`stock examined, ${what}`, '-', `${ms(time)} (${scans.length} scans meanwhile)`);
    return scans;
  };

  try {
    const first = await examined('for the first time');
    await bench.till.reload();
    const second = await examined('its lists up to date');
    rowsWithin(row)('scan to visible line meanwhile', 50, [...first, ...second]);
  } finally {
    await bench.close();
  }
}
