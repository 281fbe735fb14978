// From the command to the sale page, in a real window, with a full shop on the computer.
import { makeShop } from './lib/shop.mjs';
import { load, ms } from './lib/tools.mjs';

const STARTS = 5;

export default async function measure(row) {
  const { buildPages, buildPrograms } = await import('../scripts/build.mjs');
  await Promise.all([buildPrograms(), buildPages()]);
  const { AccountDatabase } = await load('host/database/account-database.ts');
  const { measureStarts } = await load('tests/support/start-bench.ts');
  const times = await measureStarts(STARTS, folder => {
    const db = new AccountDatabase(folder, true);
    for (const docs of Object.values(makeShop())) db.write(docs);
    db.close();
  });
  const middle = times[Math.floor(STARTS / 2)];
  row('start to a usable sale screen with its tiles', '2 s', `${ms(middle)} (${STARTS} starts)`, middle <= 2000);
}
