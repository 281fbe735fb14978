import type { Till } from '../support';

export const ROWS = 'sv-item-component';
export const VIEW = 'sv-item-view-component';

const field = (form: string, name: string) =>
  `${form} :is(input[formcontrolname=${name}], [formcontrolname=${name}] input)`;

/** Fills a form's fields by the names of their controls. */
export function fillForm(till: Till, form: string, values: Record<string, string>): Promise<void> {
  return till.fill(Object.fromEntries(Object.entries(values).map(([name, text]) => [field(form, name), text])));
}

export const valueOf = (till: Till, form: string, name: string): Promise<string> =>
  till.page.$eval(field(form, name), input => (input as HTMLInputElement).value);

/** Picks from a drop-down. */
export async function choose(till: Till, name: string, option: string): Promise<void> {
  await till.click(`ion-select[formcontrolname=${name}]`);
  await till.press(option, 'ion-alert');
  await till.press('ตกลง', 'ion-alert');
  await till.isGone('ion-alert');
}

/** Finds a product by its name and opens one of its tabs. */
export async function openProduct(till: Till, name: string, tab = 'ข้อมูลทั่วไป'): Promise<void> {
  await till.click('#inventory-button');
  await till.fill({ 'sv-inventory sv-search-box input': name });
  await till.key('Enter');
  await till.click(ROWS, name);
  await till.sees(name, `${VIEW} h1`);
  await till.press(tab, `${VIEW} .sv-tabs`);
}

/** Enter sends the dialog's form; this waits until it has been stored. */
export async function saveDialog(till: Till): Promise<void> {
  await till.key('Enter');
  await till.isGone('ion-modal');
}

export async function toCounter(till: Till): Promise<void> {
  await till.click('#pos-button');
  await till.page.waitForSelector('sv-pos[aria-busy=false]', { visible: true });
}
