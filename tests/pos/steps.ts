import type { KeyInput } from 'puppeteer-core';
import type { StoredReceipt } from '../../contracts/rules';
import type { Till } from '../support/till';
import { until } from '../support/until';

export const CART = 'sv-selected-items';
export const LINES = `${CART} .selected-item-row`;

/** The words of each line of the cart, such as "Paracetamol แผง 2x ฿30.00 ราคาหน้าร้าน": for `expect.poll`. */
export const cartOf = (till: Till): Promise<string[]> => till.texts(LINES);

/** Such as "฿30.00"; "-" before anything was rung up. */
export const totalOf = (till: Till): Promise<string> => till.text('sv-price-information .sv-total-grand .sv-amount');

/** The words on the tiles of a product, its stock among them. */
export const tilesOf = async (till: Till, name: string): Promise<string[]> =>
  (await till.texts('.sv-tile-text')).filter(tile => tile.includes(name));

/** Scans each code and waits for its piece in the cart. */
export async function ringUp(till: Till, ...codes: string[]): Promise<void> {
  const pieces = async () =>
    (await till.texts(`${CART} sv-item-quantity`)).reduce((sum, text) => sum + parseFloat(text), 0);
  for (const code of codes) {
    const before = await pieces();
    await till.scan(code);
    await until(async () => (await pieces()) > before, `${code} in the cart`);
  }
}

/** Waits until a dialog can take keys. */
export async function opens(till: Till, selector: string): Promise<void> {
  await till.page.waitForSelector(selector, { visible: true });
}

/** Waits until no dialog, popover or alert is left. */
export async function backAtCounter(till: Till): Promise<void> {
  await till.page.waitForFunction(() => !document.querySelector('ion-modal, ion-popover, ion-alert'));
}

/** F4, the cash handed over (none: the exact amount) and Enter. The after-sale dialog stays open. */
export async function payCash(till: Till, cash = ''): Promise<void> {
  await till.key('F4');
  await opens(till, 'sv-calculator-modal');
  await till.type(cash);
  await till.key('Enter');
  await opens(till, 'sv-thankyou-modal');
}

/** Closes the after-sale dialog, and waits for the next empty receipt. */
export async function nextCustomer(till: Till): Promise<void> {
  await till.click('sv-thankyou-modal .sv-foot ion-button');
  await backAtCounter(till);
  await until(async () => !(await cartOf(till)).length, 'an empty cart');
}

/** A whole cash sale, by scanner and keys. Gives the receipt as it is stored. */
export async function sell(till: Till, codes: string[], cash = ''): Promise<StoredReceipt> {
  await ringUp(till, ...codes);
  await payCash(till, cash);
  await nextCustomer(till);
  return lastReceipt(till);
}

export async function lastReceipt(till: Till): Promise<StoredReceipt> {
  return until(async () => (await till.records<StoredReceipt>('receipts:')).at(-1), 'a stored receipt');
}

/** F2 and the customer's row. A question that this raises is the caller's to answer. */
export async function chooseBuyer(till: Till, name: string): Promise<void> {
  await till.key('F2');
  await till.click('sv-contact-selector .sv-row', name);
  await till.sees(name, 'sv-contact');
}

/** Puts the receipt of a slot, 1 to 8, on the counter. */
export async function goToSlot(till: Till, slot: number): Promise<void> {
  await till.click(`sv-receipts .slot:nth-child(${slot})`);
  await till.sees(`#${slot}`, '.sv-cart h1');
}

export async function withControl(till: Till, key: KeyInput): Promise<void> {
  await till.page.keyboard.down('Control');
  await till.key(key);
  await till.page.keyboard.up('Control');
}
