// What the topics that are measured in a real window share.
import { makeShop } from './shop.mjs';
import { load, ms } from './tools.mjs';

let built;

/** The program as it ships, built once for all topics. */
export function buildProgram() {
  return (built ??= import('../../scripts/build.mjs').then(({ buildPages, buildPrograms }) =>
    Promise.all([buildPrograms(), buildPages()]),
  ));
}

/** What writes the full shop into an account's folder. */
export async function filling(shop = makeShop()) {
  const { AccountDatabase } = await load('host/database/account-database.ts');
  return folder => {
    const db = new AccountDatabase(folder, true);
    for (const docs of Object.values(shop)) db.write(docs);
    db.close();
  };
}

/** A till at the sale screen of the full shop. */
export async function openCounter(shop = makeShop()) {
  await buildProgram();
  const { CounterBench } = await load('tests/support/counter-bench.ts');
  const barcodes = shop.items.filter(({ status }) => status === 'public').map(({ units }) => units[0].barcode);
  return CounterBench.open(await filling(shop), barcodes);
}

/** Makes the row of a goal that 95 % of the times must meet. */
export const rowsWithin = row => (what, goal, times) => {
  const sorted = times.toSorted((one, other) => one - other);
  const [middle, usual] = [0.5, 0.95].map(share => sorted[Math.ceil(sorted.length * share) - 1]);
  row(what, `95 % within ${goal} ms`, `${ms(usual)} (half within ${ms(middle)})`, usual <= goal);
};

/** By the page's own clock: when each of the selectors is first met after the press, and its longest standstill. */
export async function watched({ page }, selectors, press) {
  const watch = await page.evaluateHandle(selectors => {
    const seen = new Promise(pressed => addEventListener('click', pressed, { capture: true, once: true }));
    const follow = async ({ timeStamp }) => {
      const times = [];
      let [last, still] = [timeStamp, 0];
      while (times.length < selectors.length) {
        await new Promise(done => setTimeout(done, 5));
        const now = performance.now();
        [last, still] = [now, Math.max(still, now - last)];
        if (now - timeStamp > 150_000)
          throw new Error(`Never seen: ${selectors[times.length]}, after ${times.map(Math.round)} ms`);
        if (document.querySelector(selectors[times.length])) times.push(now - timeStamp);
      }
      return { times, still };
    };
    return { result: seen.then(follow) };
  }, selectors);
  await press();
  return watch.evaluate(({ result }) => result);
}
