import { readdirSync } from 'node:fs';
import path from 'node:path';
import { Counter } from '../start/steps';
import openDesktop from './desktop';
import { Savanto } from './savanto';

/** How long it takes, each time, from starting the program until the sale page takes clicks. */
export async function measureStarts(starts: number, fill: (accountFolder: string) => void): Promise<number[]> {
  const closeDesktop = await openDesktop();
  const first = Savanto.start();
  const { dataFolder } = first;
  const counter = new Counter(await first.ready());
  await counter.register('bench@shop.test', 'opensesame');
  await counter.signIn('bench@shop.test', 'opensesame');
  await counter.beginAsOwner('4821');
  await first.stop({ keepData: true });

  const account = readdirSync(dataFolder).find(name => name.startsWith('savanto-'));
  if (!account) throw new Error('The shop has no local database.');
  fill(path.join(dataFolder, account));

  const times: number[] = [];
  for (let start = 1; start <= starts; start++) {
    const began = performance.now();
    const savanto = Savanto.start({ dataFolder });
    const counter = new Counter(await savanto.ready());
    await counter.reaches('/pos');
    await counter.isFree();
    times.push(performance.now() - began);
    await savanto.stop({ keepData: start < starts });
  }
  await closeDesktop();
  return times.sort((one, other) => one - other);
}
