/*
 * Sells through the real counter page and checks the tiles, the cart, the payment dialog, the
 * customer's screen and the stored receipt. One test uses scanner and keys alone, one uses taps
 * alone, and one walks through a long search. Each opens a shop of its own, so stock counts and
 * receipts start afresh. The expected amounts build on each other within a test, so a changed
 * price or step shifts the figures that follow.
 */
import { expect, it } from 'vitest';
import type { StoredReceipt, StoredReceiptLine } from '../../contracts/rules';
import { Person } from '../support/person';
import type { Till } from '../support/till';
import { counterShop, STRIP } from './counter-shop';
import { shelfProduct } from './shelf';
import { backAtCounter, LINES, opens } from './steps';

const MARKED = '.sv-tile[aria-current=true]';
const PAYMENT = 'sv-calculator-modal';
const DETAILS = 'sv-item-detail-popover';

const tile = (index: number) => `#item-selector-${index}`;
/**
 * Polls until nothing matches the selector, so it can follow directly on the action that closes
 * something.
 */
const gone = (till: Till, selector: string) => expect.poll(() => till.page.$(selector)).toBeNull();

/**
 * Only fits a test that has sold once: no receipt, or a second one, fails it.
 */
async function onlyReceipt(till: Till) {
  const receipts = await till.records<StoredReceipt & { items: StoredReceiptLine[] }>('receipts:');
  expect(receipts).toHaveLength(1);
  return receipts[0];
}

it('sells by scanner and keys alone, and the customer follows on the second screen', async () => {
  // Outside a production run the customer display opens on a computer with one screen, too.
  const till = await counterShop({ env: { NODE_ENV: 'development' } });
  await till.sees('แผง ฿25.00 1,240 แผง A2 (3)', tile(0));
  await till.sees('฿210.00* 3 กล่อง', tile(1));
  await till.sees('฿180.00 ฿162.00 หมด', tile(2));

  await till.key('F1');
  await till.sees('(F4)', 'sv-pos-tooltip-modal');
  // The first two keys would mark a tile and ring it up if they reached the counter behind the
  // dialog. The empty list below shows that they did not.
  await till.key('ArrowDown', 'Enter', 'F1');
  await backAtCounter(till);
  expect(await till.texts(`${MARKED}, ${LINES}`)).toEqual([]);

  // The first arrow marks tile 0 and the second tile 1, the box at ฿210.00.
  await till.key('ArrowRight', 'ArrowRight', 'Enter');
  await till.sees('฿210.00', LINES);
  // The scanner's Enter adds no second box, though its tile is marked.
  await till.scan(STRIP);
  // 210 for the box and 25 for the strip. A second box would have made it 445.
  await till.sees('฿235.00', '.sv-pay');

  await till.savanto.say('app-menu', { id: 'openCustomerDisplay' });
  const customer = new Person(await till.savanto.page('customer_display'));
  await customer.sees('2 รายการ ฿235.00', 'footer');
  await customer.sees('ร้านยาตัวอย่าง', 'header');
  // The customer's screen is a page of its own; the keys that follow are meant for the till.
  await till.page.bringToFront();

  await till.key('F3');
  await till.type('aac');
  await till.sees('Aac', tile(0));
  await till.key('ArrowDown', 'ArrowDown');
  await till.sees('Aac', MARKED);
  await till.key('+');
  await customer.sees('1 ซอง × ฿6.00', 'li[aria-current=true]');

  // Opens the line of the box, the first one rung up, although Aac was added last.
  await till.key('F11', 'Enter');
  await till.sees('คงเหลือ 3 กล่อง', DETAILS);
  // Each try of the poll presses Tab once and reads what now has the focus, so polling is what
  // moves the focus on to the discount row.
  const onward = () => till.key('Tab').then(() => till.text(`${DETAILS} :focus`));
  await expect.poll(onward).toContain('ส่วนลดสินค้า (฿)');
  await till.key('Enter');
  await opens(till, 'sv-numpad-modal');
  await till.type('10');
  await till.key('Enter');
  await till.sees('฿10.00', `${DETAILS} .discount`);
  await till.key('Enter');
  await customer.sees('ลด ฿10.00 ฿200.00', 'li');
  await backAtCounter(till);

  await till.key('F4');
  // 210 − 10 for the box, 25 for the strip and 6 for the sachet make 231.
  await till.sees('฿231.00', `${PAYMENT} .sv-entry`);
  // A product code scanned during payment must not be taken for an amount: the entry still shows
  // the full ฿231.00 in cash.
  await till.scan('123456');
  await till.sees('เงินสด ฿231.00', `${PAYMENT} .sv-entry`);
  // Typing replaces the suggested 231. As 100.50 does not cover the total, Enter gives a message
  // instead of a sale.
  await till.type('100.5');
  await till.sees('฿100.5', `${PAYMENT} .sv-entry`);
  await till.key('Enter');
  await till.sees('ยอดรับเงินน้อยกว่ายอดชำระสินค้า');
  // Moves from cash to the QR channel; the 100.50 already entered stays. With 150 more, 250.50 is
  // paid and 19.50 is the change.
  await till.key('ArrowDown', 'ArrowDown');
  await till.type('150');
  await till.sees('฿19.50', '.sv-figure-change');
  await till.key('Enter');
  await customer.sees('฿150.00', '.payment:has(sv-qr-code)');
  // Enter goes to whatever has the focus, so the alert's button must have it first.
  await till.page.waitForSelector('ion-alert .alert-button:focus');
  await till.key('Enter');
  await customer.sees('เงินทอน ฿19.50');
  await till.sees('฿19.50', 'sv-thankyou-modal');
  await till.key('Enter');
  await customer.sees('ยินดีต้อนรับ');

  expect(await onlyReceipt(till)).toMatchObject({
    cash: 250.5,
    change: 19.5,
    paymentChannel: { cash: 100.5, qrcode: 150 },
  });
  await till.sees('1,239 แผง', tile(0));
});

it('sells by touch alone: promotions, another unit, a discount', async () => {
  const till = await counterShop();
  await till.tap('.sv-sale-search .sv-chip');
  await expect.poll(() => till.texts('sv-item-row h3')).toEqual(['ลดรับหน้าฝน', 'ยกโหล']);
  await till.tap(`${tile(1)} .sv-plain`, 'ข้อมูลโปรโมชั่น');
  await till.sees('ซื้อครบจำนวน 12 ชิ้น รับส่วนลด 15%', 'sv-promotion-detail-modal');
  await till.tap('sv-promotion-detail-modal ion-button', 'ปิด');
  await till.tap(`${tile(0)} .sv-tile-body`);
  await till.sees('฿162.00', '.sv-pay');
  // A second tap on the chip lifts the promotion filter, and the box is tile 1 again.
  await till.tap('.sv-sale-search .sv-chip');
  await till.tap(`${tile(1)} .sv-tile-body`, '3 กล่อง');

  // Opens the number pad from a row of the details, taps the digits one by one and confirms. The
  // details stay open for the next step.
  const enter = async (row: string, digits: string) => {
    await till.tap(`${DETAILS} button`, row);
    for (const digit of digits) await till.tap('sv-numpad-modal .sv-pad button', digit);
    await till.tap('sv-numpad-modal ion-button', 'ยืนยัน');
    await gone(till, 'ion-popover');
  };
  await till.tap(`${LINES} button`, '฿210.00');
  await enter('จำนวนสินค้า', '2');
  await till.tap('#submit-button');
  await till.tap(`${LINES} button`, '฿420.00');
  await enter('ส่วนลดสินค้า (฿)', '42');
  // The discount counts per piece and keeps its share of the price when the unit changes: 42 of
  // 210 is 20%, and 20% of 25 is 5.
  await till.tap(`${DETAILS} .units button`, 'แผง');
  await till.sees('฿5.00', `${DETAILS} .discount`);
  // 26 is more than the 25 that one strip costs, so it is refused and the 5 stays, although two
  // strips together cost 50.
  await enter('ส่วนลดสินค้า (฿)', '26');
  await till.sees('ไม่สามารถกำหนดส่วนลดมากกว่าราคาสินค้าได้');
  await till.tap('#submit-button');

  // 162 for the promoted product and 2 × (25 − 5) for the strips make 202.
  await till.tap('.sv-pay', '฿202.00');
  await till.tap('.sv-channel', 'บัตรเครดิต');
  await till.tap(`${PAYMENT} .submit`);
  await till.tap('sv-thankyou-modal .sv-foot ion-button');
  const { paymentChannel, items } = await onlyReceipt(till);
  expect(paymentChannel).toMatchObject({ cash: 0, credit: 202 });
  expect(items[1]).toMatchObject({ unit: { name: 'แผง' }, quantity: 2, pricePerUnit: 25, discountPrice: 5 });
  // Two strips left the stock of 1,240. The boxes are still 3, as the line was changed to strips
  // before it was paid.
  await till.sees('1,238 แผง', tile(0));
  await till.sees('3 กล่อง', tile(1));
});

it('pages through a search to its end, keeping the marked tile in view', async () => {
  const till = await counterShop();
  // Zinc 100 to Zinc 189: with three digits each, the order by name is also the order by number,
  // so the last name belongs on tile 89.
  const names = Array.from({ length: 90 }, (_, place) => `Zinc ${100 + place}`);
  await till.write(
    ...names.flatMap(name => shelfProduct(name, name, [{ name: 'ขวด', sold: { irregular_customer: 9 } }])),
  );
  await till.key('F3');
  await till.type('zinc');
  await till.sees('Zinc 100', tile(0));
  await till.key('F10');
  // One step down for each try of the poll, so the whole walk has to fit into the poll's time
  // limit.
  const further = () => till.key('ArrowDown').then(() => till.text(MARKED));
  await expect.poll(further).toContain('Zinc 189');
  expect(await (await till.page.$(MARKED))!.isIntersectingViewport({ threshold: 0.99 })).toBe(true);
  expect(await till.page.$eval(MARKED, ({ id }) => `#${id}`)).toBe(tile(89));
  // Of the 90 results fewer than 40 tiles exist at a time, although the last one keeps its index
  // of 89.
  expect((await till.texts('.sv-tile')).length).toBeLessThan(40);

  await till.key('F3');
  // F3 goes back to the search without clearing it, so the letter is added to "zinc".
  await till.type('q');
  await till.sees('ไม่พบรายการสินค้าที่ค้นหา "zincq"', 'sv-item-list');
});
