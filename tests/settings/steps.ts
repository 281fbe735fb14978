/*
 * Steps shared by the settings tests: going between the counter and the settings, working switches
 * and selects, saving, and changing who uses the till. Steps that lead to another page wait until
 * it is ready, so the caller can act at once. save leans on toast for its proof of success, and
 * handOver on beginAs for the way back to the counter.
 */
import type { StoredDocument } from '../../contracts/database';
import type { Till } from '../support';

export const MAIN_BRANCH = 'contacts:profile';
export const STAFF = {
  _id: 'contacts:nok',
  type: 'contact',
  contactType: 'user',
  role: 'employee',
  name: 'นก',
  pin: '1357',
};
export const SECOND_BRANCH = { _id: 'contacts:market', type: 'contact', contactType: 'branch', name: 'สาขาตลาด' };

export const SUBMIT = 'sv-settings-bar ion-button:last-child';
export const DISCARD = 'ยืนยันที่จะไม่บันทึก';

/** By the sidebar and the menu. */
export async function openSettings(till: Till, entry: string): Promise<void> {
  // Inside the settings the menu is already there, so the sidebar's button is needed only from
  // elsewhere.
  if (!till.page.url().includes('#/setting')) await till.click('#setting-button');
  await till.click('sv-setting-page nav .sv-row', entry);
  await till.sees(entry, 'sv-setting-page [aria-current=true]');
  await till.page.waitForSelector('sv-settings-section, article');
}

export async function toCounter(till: Till): Promise<void> {
  await till.click('#pos-button');
  await till.page.waitForSelector('sv-pos[aria-busy=false]', { visible: true });
}

/**
 * Turns switches over instead of setting them, so the caller must know their state. The order of
 * the labels counts where one switch puts out another.
 */
export async function flip(till: Till, ...labels: string[]): Promise<void> {
  for (const label of labels) await till.click('ion-toggle, ion-checkbox', label);
}

/** The page's switches from top to bottom. */
export const switchesOf = (till: Till): Promise<boolean[]> =>
  till.page.$$eval('ion-toggle, ion-checkbox', switches => switches.map(one => one.checked));

export async function choose(till: Till, select: string, option: string): Promise<void> {
  await till.click(`${select} ion-select`);
  await till.click('ion-alert .alert-radio-button', option);
  await till.press('ตกลง', 'ion-alert');
  await till.isGone('ion-alert');
}

/** Waits for a toast of that kind, puts it away and gives its words. */
export async function toast(till: Till, kind: 'success' | 'error' | 'warning'): Promise<string> {
  const shown = await till.page.waitForSelector(`.toast-${kind}`);
  const words = await shown!.evaluate(element => {
    (element as HTMLElement).click();
    return element.textContent.trim();
  });
  // Waits for this very element to leave the page; otherwise the next wait for the same kind could
  // find the old toast.
  await till.page.waitForFunction(element => !element!.isConnected, {}, shown);
  return words;
}

export async function save(till: Till): Promise<void> {
  await till.click(SUBMIT);
  await toast(till, 'success');
}

export async function contact(till: Till, id = MAIN_BRANCH): Promise<StoredDocument> {
  return (await till.records(id))[0];
}

export async function handOver(till: Till, user: string, pin: string, branch?: string): Promise<void> {
  await till.click('sv-sidebar sv-profile button');
  await till.answer('เลือกโปรไฟล์');
  await beginAs(till, user, pin, branch);
}

/**
 * The user is chosen before the branch, which is the main shop when handOver passes none.
 */
export async function beginAs(till: Till, user: string, pin: string, branch = 'ร้านค้า'): Promise<void> {
  for (const name of [user, branch]) await till.press(name, 'sv-profile-page');
  await till.enterPin(pin, 'ระบุรหัส PIN');
  await till.page.waitForSelector('sv-pos[aria-busy=false]', { visible: true });
  await till.isFree();
}
