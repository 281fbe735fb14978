/*
 * Presses keys sooner than the till can finish its work, and checks that nothing is confirmed,
 * added or lost because of it. The first test holds Enter down across a dialog and presses it
 * again after a sale. The second delays the allergy lookup with holdCalls, works on while it
 * hangs, and then lets it go.
 */
import { expect, it } from 'vitest';
import { Till } from '../support/till';
import { ALLERGIC, AMOXICILLIN, holdCalls, PARACETAMOL, stockPharmacy, WHOLESALER } from './pharmacy';
import { shelfProduct } from './shelf';
import { backAtCounter, cartOf, chooseBuyer, goToSlot, nextCustomer, opens, ringUp } from './steps';

it('takes no Enter too many for a transfer or a tile, and gives nothing away unasked', async () => {
  const UNPRICED = '8850000002011';
  // The empty price list is the point: this product goes into the cart without a selling price,
  // and that triggers the low-price question at payment.
  const gauze = shelfProduct('gauze', 'Gauze', [{ name: 'ม้วน', barcode: UNPRICED, sold: {} }]);
  const till = await stockPharmacy(await Till.demo(), {}, ...gauze);
  await till.tap('.sv-tile-body', 'Amoxicillin');
  await ringUp(till, UNPRICED);
  await till.key('F4');
  expect(await till.answer('ดำเนินการชำระสินค้า')).toContain('ราคาขายต่ำกว่าปกติ');

  // The Enter that pays by PromptPay is still down when the cashier is asked whether the money has come.
  await opens(till, 'sv-calculator-modal');
  await till.key('ArrowDown', 'ArrowDown');
  await till.page.keyboard.down('Enter');
  await till.page.waitForSelector('ion-alert .alert-button:focus');
  // A second down without an up in between reaches the page as the repeat of a held key. The
  // question must survive it, or the next answer would find no dialog.
  await till.page.keyboard.down('Enter');
  await till.page.keyboard.up('Enter');
  await till.answer('เปลี่ยนวิธีชำระใหม่');
  await till.key('F4');
  await till.answer('ดำเนินการชำระสินค้า');
  await opens(till, 'sv-calculator-modal');
  await till.key('Enter');
  await nextCustomer(till);
  // The cash is 45, one strip plus an unpriced roll. A scan whose Enter had pressed the tapped
  // tile again would have made it 90.
  expect(await till.records('receipts:')).toMatchObject([{ paymentChannel: { cash: 45, qrcode: 0 } }]);

  await till.key('Enter');
  await ringUp(till, PARACETAMOL);
  // The lone Enter before the scan must not have pressed the tile tapped in the previous sale.
  expect(await cartOf(till)).toEqual([expect.stringContaining('Paracetamol')]);
});

it('has the buyer on the receipt before the next key, however slowly the allergies are read', async () => {
  const till = await stockPharmacy(await Till.demo());
  // The hold has to be in place before the buyer is chosen, since the choice sets off the lookup.
  let release = await holdCalls(till, 'drug_allergies');
  await chooseBuyer(till, WHOLESALER);
  await goToSlot(till, 2);
  await release();
  // The lookup finished while slot 2 was open, yet the buyer belongs to slot 1, where the choice
  // was made.
  await goToSlot(till, 1);
  await till.sees(WHOLESALER, 'sv-contact');

  await goToSlot(till, 2);
  await ringUp(till, AMOXICILLIN.strip);
  release = await holdCalls(till, 'drug_allergies');
  await chooseBuyer(till, ALLERGIC);
  await till.key('F4');
  await release();
  await till.answer('เรียกดูข้อมูลการแพ้ยา');
  await opens(till, 'sv-customer-drug-allergy-modal');
  // F4 was pressed before the allergies were known. Payment has to wait behind the warning, and
  // opens by itself once that is closed.
  expect(await till.texts('sv-calculator-modal')).toEqual([]);
  await till.key('Escape');
  await opens(till, 'sv-calculator-modal');
  await till.key('Escape');
  await backAtCounter(till);
});
