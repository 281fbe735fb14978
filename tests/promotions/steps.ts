/*
 * Drives the promotion pages for tests: opens the list, fills the forms for discounts, bundles and
 * add-ons, edits a promotion and drags one to the top. The create functions share the same path:
 * name and days, then products, then prices or percentages, and last savePromotion, which waits
 * for the stored promotion's view. They end on that view, so a test that creates another must
 * close it first. createDiscount and createBundle start from the cards that toPromotions waits
 * for.
 */
import { until, type Till } from '../support';

export const FORM = 'sv-promotion-form';
export const VIEW = 'sv-promotion-view-component';
const ROWS = 'sv-promotions-component .sv-row';
const PICKER = 'sv-item-selector-modal';

/** Counted from today, which is 0; up to four weeks ahead. */
type Days = [first: number, last: number];

/** The names in the list, top to bottom: for `expect.poll`. */
export const promotionNames = (till: Till): Promise<string[]> => till.texts(`${ROWS} .name`);

export async function toPromotions(till: Till): Promise<void> {
  await till.click('#promotion-button');
  await till.page.waitForSelector('sv-promotion-nothing-component', { visible: true });
}

/** In a form that is open. */
async function nameAndDays(till: Till, name: string, days: Days): Promise<void> {
  await till.fill({ [`${FORM} [name=name]`]: name });
  await till.click(`${FORM} sv-daterange-picker-input button`);
  // The days are looked up only once the calendar has taken the focus, which shows that it is
  // open.
  await till.page.waitForSelector('calendar-month:focus-within');
  for (const day of days) {
    // Days that cannot be chosen are disabled, so the first enabled button is today and [7, 13]
    // picks the eighth and the fourteenth. The buttons sit in shadow roots, which >>> looks into.
    // They are looked up again for each day, as the calendar may redraw after a click.
    const offered = () => till.page.$$('calendar-month >>> button:not(:disabled)');
    await (
      await until(async () => (await offered())[day], 'the day in the calendar')
    ).evaluate(button => button.click());
  }
  // The choice counts only when it is confirmed with the last button of the bar.
  await till.click('sv-daterange-picker .sv-bar ion-button:last-child');
  await till.isGone('ion-popover');
}

/** Ticks the first unit of each product. */
async function addProducts(till: Till, names: string[], section = FORM): Promise<void> {
  // A product has one row per unit, and a click by name takes the first that matches.
  const rows = `${PICKER} .line[role=checkbox]`;
  await till.press('เพิ่มสินค้า', `${section} .sv-heading`);
  for (const name of names) {
    await till.fill({ [`${PICKER} sv-search-box input`]: name });
    await till.click(rows, name);
    // Waits for the tick before the next search replaces the rows.
    await till.sees(name, `${PICKER} [aria-checked=true]`);
  }
  await till.press('ยืนยัน', PICKER);
  await till.isGone('ion-modal');
}

/** Enter in a field; the promotion is stored once its view is shown. */
export async function savePromotion(till: Till, name: string): Promise<void> {
  // The key goes to the field that has the focus, so call this right after filling one, while the
  // form is open.
  await till.key('Enter');
  await till.sees(name, `${VIEW} h1`);
}

/** A price for walk-in customers. The product's prices for other types lose their tick. */
export async function createDiscount(
  till: Till,
  { name, product, price, days = [0, 6] }: { name: string; product: string; price: number; days?: Days },
): Promise<void> {
  await till.press('โปรโมชั่นส่วนลด', 'sv-promotion-nothing-component');
  await nameAndDays(till, name, days);
  await addProducts(till, [product]);
  // The price lines appear only after a product is added, and the types below are read just once.
  await till.page.waitForSelector(`${FORM} [data-customer-type]`);
  const types = await till.page.$$eval('[data-customer-type]', lines =>
    lines.map(line => line.getAttribute('data-customer-type')),
  );
  // A product sold to walk-in and wholesale customers has two lines; the wholesale one is
  // unticked, so that it needs no price.
  for (const type of types)
    if (type !== 'irregular_customer') await till.click(`[data-customer-type=${type}] [type=checkbox]`);
  await till.fill({ '[data-customer-type=irregular_customer] input[name=discountedPrice]': String(price) });
  await savePromotion(till, name);
}

/** A field of a bundle's tier, counted from 1. */
export const tierField = (tier: number, name: 'quantity' | 'discountedPercentage'): string =>
  `${FORM} .tier:nth-of-type(${tier}) input[name=${name}]`;

export async function createBundle(
  till: Till,
  { name, product, tiers }: { name: string; product: string; tiers: [quantity: number, percentage: number][] },
): Promise<void> {
  await till.press('ส่วนลดเมื่อซื้อครบจำนวน', 'sv-promotion-nothing-component');
  await nameAndDays(till, name, [0, 6]);
  await addProducts(till, [product]);
  for (const [index, [quantity, percentage]] of tiers.entries()) {
    // The form starts with one tier, so the button is pressed from the second tier on: two tiers
    // need one press.
    if (index) await till.press('เพิ่มส่วนลดใหม่', FORM);
    await till.fill({
      [tierField(index + 1, 'quantity')]: String(quantity),
      [tierField(index + 1, 'discountedPercentage')]: String(percentage),
    });
  }
  await savePromotion(till, name);
}

/** By its address: no card leads to this form. */
export async function createAddOn(
  till: Till,
  { name, main, secondary, percentage }: { name: string; main: string; secondary: string; percentage: number },
): Promise<void> {
  await till.goTo('/promotion/add_on/create');
  await nameAndDays(till, name, [0, 6]);
  // The form has two product lists with the same button, so each call names its section.
  await addProducts(till, [main], '[list=main_product]');
  await till.fill({ [`${FORM} input[name=quantity]`]: '1' });
  // Confirms the main products before the secondary list is filled.
  await till.click('[list=main_product] .sv-foot ion-button');
  await addProducts(till, [secondary], '[list=secondary_product]');
  await till.fill({ [`${FORM} input[name=discountedPercentage]`]: String(percentage) });
  await savePromotion(till, name);
}

/**
 * Goes from the list through the view to the form, and returns once the form shows the promotion's
 * name. Call it with the list on screen.
 */
export async function editPromotion(till: Till, name: string): Promise<void> {
  await till.click(ROWS, name);
  await till.sees(name, `${VIEW} h1`);
  await till.press('แก้ไขโปรโมชั่น', VIEW);
  await till.sees(name, `${FORM} h1`);
}

/** In the rearrange mode, by its handle. */
export async function dragToTop(till: Till, name: string): Promise<void> {
  // The handles work only in the rearrange mode, which the caller has to switch on. Saving the new
  // order is also left to the caller.
  await till.page.waitForSelector('sv-promotions-component ion-reorder-group.reorder-enabled');
  const place = (await promotionNames(till)).indexOf(name);
  // nth-child counts from 1 and indexOf from 0. A name that is not in the list gives nth-child(0),
  // which matches nothing, so the wait fails.
  const handle = await till.page.waitForSelector(`${ROWS}:nth-child(${place + 1}) ion-reorder`, { visible: true });
  const { x, y } = await handle!.clickablePoint();
  const top = await till.page.$eval(ROWS, row => row.getBoundingClientRect().top);
  // How far the row lies below the first one: with rows 60 pixels high, the second has to rise by
  // 60.
  const rise = (await till.page.$eval(`${ROWS}:nth-child(${place + 1})`, row => row.getBoundingClientRect().top)) - top;
  const { mouse } = till.page;
  await mouse.move(x, y);
  await mouse.down();
  // Goes 12 pixels beyond the first row's place, so that the row clearly passes it, and in ten
  // small moves, so that the page sees a drag and not a jump.
  await mouse.move(x, y - rise - 12, { steps: 10 });
  // The first row gets a transform when it makes room. Letting go before that could drop the row
  // where it was.
  await till.page.waitForFunction(rows => document.querySelector<HTMLElement>(rows)?.style.transform, {}, ROWS);
  await mouse.up();
  await until(async () => (await promotionNames(till))[0] === name, `${name} at the top`);
}
