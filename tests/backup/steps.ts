import type { Till } from '../support/till';
import { until } from '../support/until';

/** Starts the program anew, which is when a backup that is due is made, and waits until the server has it. */
export async function backUp(before: Till): Promise<Till> {
  const till = await before.restart();
  const device = await till.page.evaluate(() => localStorage.getItem('device_id'));
  await until(() => till.savanto.call('cloud', 'get', till.account, 'backups', `database:${device}`), 'the backup');
  return till;
}
