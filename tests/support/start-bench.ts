import path from 'node:path';
import { openDesktop } from './desktop';
import { closeOpened } from './opened';
import { Till } from './till';

/** How long it takes, each time, from starting the program until the sale screen takes clicks and shows its tiles. */
export async function measureStarts(starts: number, fill: (accountFolder: string) => void): Promise<number[]> {
  await openDesktop();
  const first = await Till.newShop();
  const { dataFolder } = first.savanto;
  await first.savanto.stop();
  fill(path.join(dataFolder, `savanto-${first.account}`));

  const times: number[] = [];
  for (let start = 1; start <= starts; start++) {
    const began = performance.now();
    const till = await Till.open({ dataFolder });
    await till.reaches('/pos');
    await till.isFree();
    await till.page.waitForSelector('sv-pos[aria-busy=false] .sv-tile', { visible: true });
    times.push(performance.now() - began);
    await till.savanto.stop();
  }
  await closeOpened();
  return times.sort((one, other) => one - other);
}
