import path from 'node:path';
import { openDesktop } from './desktop';
import { closeOpened } from './opened';
import { Till } from './till';

const STAMP = 'out_of_stocks_and_expired_date_stocks_contacts:profile';
/** Three scans a second. */
const PACE = 333;

export interface Examination {
  /** From the sale screen being usable to the end of the examination. */
  time: number;
  /** From each scan to its painted line, quickest first: while the examination runs, and after it. */
  during: number[];
  after: number[];
}

/** Starts a filled shop twice with its stock due, and scans the codes in turn meanwhile: empty lists, then full ones. */
export async function measureExaminations(codes: string[], fill: (folder: string) => void): Promise<Examination[]> {
  await openDesktop();
  const first = await Till.newShop();
  const { dataFolder } = first.savanto;
  await first.savanto.stop();
  fill(path.join(dataFolder, `savanto-${first.account}`));

  const examinations = [await examine(dataFolder, codes), await examine(dataFolder, codes)];
  await closeOpened();
  return examinations;
}

async function examine(dataFolder: string, codes: string[]): Promise<Examination> {
  const till = await Till.open({ dataFolder });
  await till.reaches('/pos');
  await till.isFree();
  const began = Date.now();
  const endedAt = () => till.page.evaluate(key => localStorage.getItem(key), STAMP);
  let scans = 0;
  const scan = async () => {
    const pause = new Promise(done => setTimeout(done, PACE));
    const time = await timeScan(till, codes[scans++ % codes.length]!);
    await pause;
    return time;
  };
  const during: number[] = [];
  const after: number[] = [];
  do during.push(await scan());
  while (!(await endedAt()));
  while (after.length < codes.length) after.push(await scan());
  const time = Date.parse((await endedAt())!) - began;
  await till.page.evaluate(key => localStorage.removeItem(key), STAMP);
  await till.savanto.stop();
  return { time, during: during.sort((a, b) => a - b), after: after.sort((a, b) => a - b) };
}

async function timeScan(till: Till, code: string): Promise<number> {
  const watch = await till.page.evaluateHandle(() => {
    const cart = document.querySelector('sv-selected-items')!;
    const before = cart.textContent;
    const painted = new Promise<number>(done => {
      const look = () =>
        cart.textContent === before ? requestAnimationFrame(look) : setTimeout(() => done(Date.now()));
      look();
    });
    return { painted };
  });
  // All the keys of a scan are sent at once.
  const entered = Date.now();
  await till.scan(code);
  return (await watch.evaluate(({ painted }) => painted)) - entered;
}
