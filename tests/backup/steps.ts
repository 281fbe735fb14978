import { expect } from 'vitest';
import { OWNER, OWNER_PIN, Till, type TillOptions } from '../support/till';
import { until } from '../support/until';

/** Starts the program anew, which is when a backup that is due is made, and waits until the server has it. */
export async function backUp(before: Till): Promise<Till> {
  const till = await before.restart();
  const device = await till.page.evaluate(() => localStorage.getItem('device_id'));
  await until(() => till.savanto.call('cloud', 'get', till.account, 'backups', `database:${device}`), 'the backup');
  return till;
}

/** A computer without data signs in, is seen to unpack the shop's backup, and asks who works there. */
export async function restore(options: TillOptions, branch = 'ร้านค้า'): Promise<Till> {
  const till = await Till.open(options);
  const titles = await till.page.evaluateHandle(() => {
    const seen = new Set<string>();
    const note = () => seen.add(document.querySelector('sv-preloader')?.textContent ?? '');
    new MutationObserver(note).observe(document.body, { subtree: true, childList: true, characterData: true });
    return seen;
  });
  await till.signIn(...OWNER);
  await till.pick('เจ้าของร้าน', branch);
  expect(await titles.evaluate(seen => [...seen].join())).toContain('ระบบกำลังถอดรหัสข้อมูล...');
  await till.enterPin(OWNER_PIN, 'ระบุรหัส PIN');
  await till.reaches('/pos');
  await till.isFree();
  return till;
}
