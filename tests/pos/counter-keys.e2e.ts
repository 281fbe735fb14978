/*
 * Drives the counter by keyboard and scanner and checks what cart, slots, search field and totals
 * show afterwards. The first test mixes scans with shortcut keys in one long session, so each step
 * builds on the cart the step before left behind. The second follows one sale through discount and
 * VAT changes, then restarts the page to see which setting is kept. Most checks poll, because the
 * screen catches up with the keys a moment later.
 */
import { expect, it } from 'vitest';
import { Till } from '../support/till';
import { AMOXICILLIN, MILK, PARACETAMOL, stockPharmacy, TWINS } from './pharmacy';
import { backAtCounter, cartOf, goToSlot, lastReceipt, opens, ringUp, totalOf, withControl } from './steps';

const quantities = (till: Till) => till.texts('sv-selected-items sv-item-quantity');
const searchText = (till: Till) => till.page.$eval('sv-search-bar input', field => field.value);

it('works cart, slots and search by keys, and no scan is taken for one of them', async () => {
  const till = await stockPharmacy(await Till.demo(), { disallowNegativeStockInventory: true });
  await till.key('F3');
  await till.scan(PARACETAMOL, 'th');
  await till.scan(MILK);
  await till.scan(MILK);
  await expect.poll(() => quantities(till)).toEqual(['1x', '2x']);
  expect(await searchText(till)).toBe('');
  // Two cartons are in stock and both are in the cart, so with negative stock disallowed the third
  // scan must raise the alert.
  await till.scan(MILK);
  expect(await till.answer('ตกลง')).toContain('สต๊อกสินค้าไม่เพียงพอ');

  // The Thai layout types a minus for the digit 3.
  await till.key('F11');
  await till.scan(PARACETAMOL, 'th');
  await expect.poll(() => quantities(till)).toEqual(['2x', '2x']);
  await till.key('F11');
  await till.type('+');
  // Only the plus sign may count here: the scan after the previous F11 added one piece, from 1x to
  // 2x, and this adds the third.
  await expect.poll(() => quantities(till)).toEqual(['3x', '2x']);
  await till.key('F11', 'ArrowUp');
  // The first minus takes the milk from 2x to 1x. The second brings up a dialog, and closing it
  // leaves the line at 1x.
  await till.type('--');
  await till.answer('ปิด');
  await expect.poll(() => quantities(till)).toEqual(['3x', '1x']);
  await till.key('F11', 'ArrowDown', 'Delete');
  // Delete took the milk line away, which leaves 3 × 15 = 45.
  await expect.poll(() => totalOf(till)).toBe('฿45.00');

  await withControl(till, 'F11');
  // Scanned while the keys are on the slots, the milk must still land in the cart that is open.
  await till.scan(MILK);
  await expect.poll(() => quantities(till)).toEqual(['3x', '1x']);
  await withControl(till, 'F11');
  await withControl(till, 'F11');
  await till.key('Enter');
  await till.sees('#2', '.sv-cart h1');

  // A misread doesn't hold up the next scan.
  await till.scan('8850000009999');
  await till.sees('ไม่พบสินค้าที่มีบาร์โค้ด 8850000009999');
  await ringUp(till, PARACETAMOL);
  await till.answer('ตกลง');
  await till.key('F5');
  await till.answer('รีเซ็ตสินค้า/ลูกค้า');
  // The reset emptied slot 2 alone; the sale in slot 1 still has its lines.
  await expect.poll(() => till.texts('sv-receipts .has-items')).toEqual(['1']);

  // F4 right behind a scan waits for its line.
  await till.scan(AMOXICILLIN.strip);
  await till.key('F4');
  // One strip costs 45, so this sum appears only if the scanned line was in the cart before
  // payment opened.
  await till.sees('฿45.00', 'sv-calculator-modal');
});

it('offers the products of a shared barcode, and keeps discount and VAT apart where lines are taxed unlike', async () => {
  const till = await stockPharmacy(await Till.demo(), { hasVAT: true, includeVAT: false });
  const discount = async (...keys: Parameters<Till['key']>) => {
    await till.click('sv-price-information .discount');
    await opens(till, 'sv-numpad-modal');
    await till.key(...keys);
    await backAtCounter(till);
  };
  await till.scan(TWINS);
  await expect.poll(() => till.texts('.sv-tile-name')).toEqual(['Wipes', 'Zinc']);
  await till.tap('.sv-tile-body', 'Zinc');
  await expect.poll(() => searchText(till)).toBe('');
  await discount('1', '0', 'Enter');
  // VAT goes on top of the discounted price: 90 − 9 = 81, and 81 × 1.07 = 86.67.
  await expect.poll(() => totalOf(till)).toBe('฿86.67');
  await discount('ArrowLeft', '5', 'Escape');
  // 101 percent is refused, and the 5 typed before Escape was dropped, so the 10 percent from the
  // first call still stands.
  await discount('1', '0', '1', 'Enter');
  await till.sees('ไม่สามารถกำหนดส่วนลดมากกว่าราคาสินค้าได้');
  await till.sees('(10%) -฿9.00', 'sv-price-information');

  await ringUp(till, MILK);
  // Milk bears no VAT, so the lines are now taxed unlike and the discount is gone: 90 × 1.07 + 13
  // = 109.30.
  await expect.poll(() => totalOf(till)).toBe('฿109.30');
  await till.tap('sv-price-information .discount');
  await till.sees('จึงไม่สามารถดำเนินการปรับส่วนลด');
  // With VAT switched off the lines are alike again, and a discount can be entered.
  await till.click('sv-price-information .vat7');
  await discount('1', '0', '0', 'Enter');
  await expect.poll(() => totalOf(till)).toBe('฿0.00');
  await till.key('F10', 'Tab', 'Tab', 'Tab', 'Enter');
  expect(await till.answer('ดำเนินการชำระสินค้า')).toContain('ราคาขายต่ำกว่าปกติ');
  await opens(till, 'sv-thankyou-modal');
  expect(await lastReceipt(till)).toMatchObject({ grandTotal: 0, hasVAT: false });

  // The till's switch outlasts a restart.
  await till.reload();
  await goToSlot(till, 4);
  await ringUp(till, PARACETAMOL);
  // With VAT still on, one strip would come to 15 × 1.07 = 16.05.
  expect([await cartOf(till), await totalOf(till)]).toEqual([[expect.stringContaining('฿15.00')], '฿15.00']);
});
