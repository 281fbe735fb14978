/*
 * Works a document form as a person would: picks contacts and products, enters quantities, prices,
 * lots and discounts, and reads the totals. Picking waits until the name shows in the form, and
 * the steps that use the number pad wait until it has gone, so the next step does not run into an
 * open dialog. The steps share one page and its keyboard, so callers must await them one after
 * another.
 */
import { expect } from 'vitest';
import type { Till } from '../support';

/** A row of the form, counted from 1. */
export const formLine = (row: number): string => `sv-document-form-items tbody:nth-of-type(${row})`;

/** `field` is from, fromContact, to, toContact, shipTo or shipBy. One that asks where to look needs `among`. */
export async function pickParty(till: Till, field: string, name: string, among?: 'ผู้ติดต่อ' | 'ลูกค้า'): Promise<void> {
  const picker = `sv-document-form-header [data-name=${field}]`;
  await till.click(`${picker} button`);
  if (among) await till.press(`เลือกจากข้อมูล${among}`, 'ion-action-sheet');
  await till.click('sv-contact-selector .choose', name);
  await till.sees(name, picker);
}

/** In the picker, which the page's button has opened. */
export async function pickProducts(till: Till, ...names: string[]): Promise<void> {
  const picker = 'sv-item-selector-modal';
  for (const name of names) {
    await till.fill({ [`${picker} sv-search-item-selector-component input`]: name });
    await till.sees(name, `${picker} .line[role=checkbox]`);
    // Rows of the previous search may still be showing, so this waits until each row holds the
    // name. An empty list would pass too, which is why a row is awaited first.
    await expect
      .poll(async () => (await till.texts(`${picker} .line[role=checkbox]`)).every(row => row.includes(name)))
      .toBe(true);
    await till.click(`${picker} .line[role=checkbox]`, name);
    // The tick has to show before the next search replaces the rows.
    await till.sees(name, `${picker} [aria-checked=true]`);
  }
  // Confirmed once for all names, so the picker has to keep the ticks of earlier searches.
  await till.press('ยืนยัน', picker);
  for (const name of names) await till.sees(name, 'sv-document-form-items');
}

async function enterNumber(till: Till, amount: number): Promise<void> {
  // Keys typed before the pad is there would go elsewhere. String(1234.5) types 1234.5, with no
  // separators.
  await till.page.waitForSelector('sv-numpad-modal');
  await till.type(String(amount));
  await till.key('Enter');
  await till.isGone('ion-popover');
}

export async function setQuantity(till: Till, row: number, quantity: number): Promise<void> {
  await till.click(`${formLine(row)} sv-item-quantity > :nth-child(2)`);
  await enterNumber(till, quantity);
}

export async function setPrice(till: Till, row: number, price: number): Promise<void> {
  await till.click(`${formLine(row)} button.price`);
  await enterNumber(till, price);
}

/** Days are typed as DDMMYYYY. */
export async function setLot(
  till: Till,
  row: number,
  { lotNo, ...days }: { lotNo?: string; manufacturedDate?: string; expiredDate?: string },
): Promise<void> {
  // Only a missing lotNo leaves the field alone; an empty one is still passed to fill.
  if (lotNo !== undefined) await till.fill({ [`${formLine(row)} [name=lotNo]`]: lotNo });
  // The remaining keys serve as data-name, so { expiredDate: '31122030' } fills just the field of
  // that name.
  for (const [name, day] of Object.entries(days))
    await till.fill({ [`${formLine(row)} [data-name=${name}] input`]: day });
}

export async function setDiscount(till: Till, amount: number, unit: '%' | '฿' = '%'): Promise<void> {
  // Read before the pad opens. The arrow key changes the unit, so it is pressed only when the
  // wanted one is not showing: with ฿ on the form, the default % needs it.
  const isOtherUnit = !(await till.text('#document-discount')).includes(unit);
  await till.click('[data-name=discount] input');
  await till.type(String(amount));
  await till.page.waitForSelector('sv-numpad-modal');
  if (isOtherUnit) await till.key('ArrowRight');
  await till.key('Enter');
  await till.isGone('ion-popover');
}

export const chooseVat = (till: Till, choice: 'ไม่มีภาษี' | 'แยกภาษี' | 'รวมภาษี'): Promise<void> =>
  till.press(choice, 'sv-document-form-footer');

/** Subtotal, discount, VAT and grand total, of a form or a view. */
export const footOf = (till: Till): Promise<string[]> => till.texts('.sv-totals .sv-amount');
