/*
 * Follows whole sales from the first scan to what they leave behind: receipt, slip, label, drawer
 * signal, customer display and stock. The first two tests run one till beside a second window for
 * the customer and a print queue that keeps the papers for inspection. The last one uses two tills
 * on one server and cuts the connection between them. Amounts are compared in several places,
 * because screen, paper and record each have to show the same sale.
 */
import { format, startOfYesterday } from 'date-fns';
import { expect, it } from 'vitest';
import { CashDrawer } from '../support/cash-drawer';
import { Person } from '../support/person';
import { PrintQueue } from '../support/print-queue';
import { Server } from '../support/server';
import { Till } from '../support/till';
import { AMOXICILLIN, PARACETAMOL, stockPharmacy, WHOLESALER } from './pharmacy';
import * as steps from './steps';

const { backAtCounter, cartOf, chooseBuyer, lastReceipt, nextCustomer, opens, payCash, ringUp, tilesOf, totalOf } =
  steps;

// Outside a production run the customer display opens on a computer with one screen, too.
const env = { NODE_ENV: 'development' };

/**
 * The kind is part of the id, so receipt and label each have their own record and can go to
 * different printers.
 */
const printing = (kind: 'receipt' | 'label', printer: string, fields?: object) => ({
  _id: `print:contacts:profile:${kind}`,
  printer: { name: printer },
  isPrintAfterPaid: true,
  ...fields,
});

async function openDisplay(till: Till): Promise<Person> {
  await till.savanto.say('app-menu', { id: 'openCustomerDisplay' });
  const customer = new Person(await till.savanto.page('customer_display'));
  await customer.sees('ร้านยาตัวอย่าง', 'header');
  // The display opens as a page of its own, and the till needs to be in front again before keys
  // are sent to it.
  await till.page.bringToFront();
  return customer;
}

it('goes from two scans to the change, the papers, the drawer and the next customer', async () => {
  const [queue, drawer] = [await PrintQueue.open('slips', 'labels'), await CashDrawer.open()];
  const cable = { cashDrawerByUSB: true, cashDrawerPortName: drawer.port };
  const till = await Till.demo({ queue, env });
  // The drawer's port goes with the receipt printer's settings; the label printer gets none.
  await stockPharmacy(till, {}, printing('receipt', 'slips', cable), printing('label', 'labels'));
  const customer = await openDisplay(till);

  await ringUp(till, AMOXICILLIN.strip, AMOXICILLIN.strip);
  expect(await cartOf(till)).toEqual(['Amoxicillin 500 mg แผง 2x ฿90.00 ลูกค้าทั่วไป']);
  await customer.sees('฿90.00', 'footer');
  await payCash(till, '100');
  await till.sees('เงินทอน ฿10.00', 'sv-thankyou-modal');
  await customer.sees('เงินทอน ฿10.00');

  const receipt = await lastReceipt(till);
  expect(receipt).toMatchObject({ grandTotal: 90, cash: 100, change: 10, paymentChannel: { cash: 100 } });
  const [[label], [slip]] = [await queue.take(1, 'labels'), await queue.take(1, 'slips')];
  // Name and expiry date may come in either order on the label, and [^]* also matches across line
  // breaks.
  expect(label.text()).toMatch(/Amoxicillin 500 mg[^]*12\/03\/2031|12\/03\/2031[^]*Amoxicillin 500 mg/);
  expect(slip.text()).toContain(receipt.documentNo);
  await till.key('F12');
  await expect.poll(() => drawer.received).not.toBe('');

  await till.key('Enter');
  await till.sees('ตะกร้าสินค้า #2');
  expect(await cartOf(till)).toEqual([]);
  expect(await till.texts('sv-receipts .has-items')).toEqual([]);
  // 86 strips were in stock and two were sold.
  await expect.poll(async () => (await tilesOf(till, 'Amoxicillin'))[0]).toContain('84 แผง');
  await customer.noLongerSees('฿');

  // The choice of staff closes the display; one that is set to show at the start comes back with the next person.
  await till.savanto.say('app-menu', { id: 'showOnStartup' });
  await till.goTo('/profile');
  // Waiting for the close matters: otherwise the page found at the end could still be the old
  // display.
  await expect.poll(() => customer.page.isClosed()).toBe(true);
  await till.pick('เจ้าของร้าน', 'ร้านยาตัวอย่าง');
  await till.enterPin('1234', 'ระบุรหัส PIN');
  await new Person(await till.savanto.page('customer_display')).sees('ร้านยาตัวอย่าง', 'header');
});

it('agrees to the satang on screen, slip and record: wholesale, another unit, 5 % off, yesterday, two channels', async () => {
  const queue = await PrintQueue.open('slips');
  const till = await Till.demo({ queue, env });
  await stockPharmacy(till, { hasVAT: true, includeVAT: false, qrCode: '0812345678' }, printing('receipt', 'slips'));
  const customer = await openDisplay(till);

  // Rung up before the buyer is known, at the retail price of 15. Choosing the wholesaler then
  // asks whether to reprice it, which gives 12.
  await ringUp(till, PARACETAMOL);
  await chooseBuyer(till, WHOLESALER);
  expect(await till.answer('เปลี่ยนราคาขายใหม่')).toContain('ไม่ตรงกับประเภทลูกค้า');
  await ringUp(till, AMOXICILLIN.box);
  // Scanned after the buyer was chosen, the box gets its wholesale price of 350 without a
  // question.
  await till.sees('กล่อง 1x ฿350.00', steps.CART);
  await till.click(`${steps.LINES} .title`, 'Amoxicillin');
  await till.click('sv-item-detail-popover .units .sv-chip', 'แผง');
  await till.sees('฿38.35', 'sv-item-detail-popover .prices [aria-pressed=true]');
  await till.click('#submit-button');
  await backAtCounter(till);
  await till.sees('แผง 1x ฿38.35', steps.CART);
  // The customer's display has to follow the change of unit as well, so the box must vanish there.
  await customer.noLongerSees('กล่อง');

  await till.click('sv-price-information .discount');
  await opens(till, 'sv-numpad-modal');
  await till.type('5');
  await till.key('Enter');
  await backAtCounter(till);
  // (12 + 38.35) × 0.95 × 1.07 = 51.180775
  await expect.poll(() => totalOf(till)).toBe('฿51.18');

  const yesterday = startOfYesterday();
  await till.click('sv-receipts .date');
  // The >>> looks inside the calendar's shadow root; keys sent before today's cell is visible
  // could be lost.
  await till.page.waitForSelector('calendar-month >>> [part~=today]', { visible: true });
  await till.page.$eval('calendar-date', calendar => (calendar as HTMLElement).focus());
  await till.key('ArrowLeft', 'Enter');
  await backAtCounter(till);
  await till.sees(`ย้อนหลัง ${format(yesterday, 'd/M')}`, 'sv-receipts');

  const payHalfAndHalf = async () => {
    await till.key('F4');
    expect(await till.answer('ยืนยันการขายย้อนหลัง')).toContain(format(yesterday, 'dd/MM/yy'));
    await opens(till, 'sv-calculator-modal');
    // 25.59 in cash and 25.59 by PromptPay make 51.18, the rounded total. Two steps down lead from
    // the one field to the other.
    await till.type('25.59');
    await till.key('ArrowDown', 'ArrowDown');
    await till.type('25.59');
    await till.key('Enter');
    await customer.sees('฿25.59', '.payment');
  };
  // Paid twice on purpose: the first time the cashier goes back to choose another way to pay, and
  // no receipt may be left from it.
  await payHalfAndHalf();
  await till.answer('เปลี่ยนวิธีชำระใหม่');
  await customer.sees('฿51.18', 'footer');
  expect(await till.records('receipts:')).toEqual([]);
  await payHalfAndHalf();
  expect(await till.answer('ตรวจสอบเรียบร้อย')).toContain('฿25.59');
  await till.sees('รับชำระพอดี', 'sv-thankyou-modal');

  const receipt = await lastReceipt(till);
  // The record keeps the unrounded total, while the money taken is in whole satang. The second
  // item carries the strip's barcode although the box was scanned, because the unit was changed.
  expect(receipt).toMatchObject({
    to: { name: WHOLESALER },
    paidAt: yesterday.toISOString(),
    documentNo: expect.stringMatching(`^${format(yesterday, 'yyMMdd')}-`),
    grandTotal: expect.closeTo(51.180775, 6),
    cash: 51.18,
    change: 0,
    paymentChannel: { cash: 25.59, qrcode: 25.59 },
    items: [{ pricePerUnit: 12 }, { pricePerUnit: 38.35, unit: { name: 'แผง' }, barcode: AMOXICILLIN.strip }],
  });
  const [slip] = await queue.take();
  // The discount is 50.35 × 0.05 = 2.5175, printed as 2.52. VAT is 47.8325 × 0.07 = 3.348…,
  // printed as 3.35.
  for (const amount of ['12.00', '38.35', '2.52', '3.35', '51.18']) expect(slip.text()).toContain(amount);
  await nextCustomer(till);
  // The date in the past and the buyer apply to one sale only; the next starts with today and
  // nobody.
  await till.sees('วันนี้', 'sv-receipts');
  await till.noLongerSees(WHOLESALER, 'sv-contact');
});

it('sells on while the server is off; afterwards the stock is settled and the other till follows', async () => {
  const server = await Server.open();
  const front = await stockPharmacy(await Till.newShop({ server }));
  const back = await Till.join({ server });
  const paracetamol = async (till: Till) => (await tilesOf(till, 'Paracetamol'))[0];
  // The second till must have the opening stock before the server stops, so that a later 90 can
  // only come from the sales.
  await expect.poll(() => paracetamol(back)).toContain('100 แผง');

  await server.stop();
  for (let sale = 0; sale < 10; sale++) await steps.sell(front, [PARACETAMOL]);
  expect(await front.records('receipts:')).toHaveLength(10);
  // With the server off, the till already counts its own ten sales: 100 − 10 = 90.
  await expect.poll(() => paracetamol(front)).toContain('90 แผง');

  await server.start();
  // Reconnecting can take a while, hence the long timeout.
  await expect.poll(() => paracetamol(back), { timeout: 120_000 }).toContain('90 แผง');
  await expect.poll(() => front.records('inventory_stocks:pending:')).toEqual([]);
  // The pending entries are gone and the stock record itself now says 90. The front till must
  // still show 90 after that, not 80, which would mean the sales were taken off twice.
  expect(await front.records('inventory_stocks:items:paracetamol')).toMatchObject([{ quantity: 90 }]);
  await expect.poll(() => paracetamol(front)).toContain('90 แผง');
});
