/*
 * Prints price tags, barcodes and drug labels from the inventory pages and reads the results back
 * as PDFs. Price tags and barcodes are taken from the preview, while the drug label comes out of a
 * print queue that a stored record names. The second test prints the tags of a larger stock, where
 * a run is split into parts, and checks that a failed or abandoned run leaves the till free for
 * the next.
 */
import { expect, it } from 'vitest';
import { ROWS, toCounter } from '../catalogue/steps';
import { AMOXICILLIN, PARACETAMOL, holdCalls, refuseCalls, stockPharmacy } from '../pos/pharmacy';
import { shelfProduct } from '../pos/shelf';
import { PrintQueue, Till, previewedPdf } from '../support';

async function openTask(till: Till, card: string, route: string): Promise<void> {
  await till.press(card, 'sv-nav-card-component');
  await till.reaches(`/inventory/${route}`);
  // Rows with a checkbox show that the list can be picked from, which `pick` relies on.
  await till.page.waitForSelector(`${ROWS}[role=checkbox]`);
}

async function pick(till: Till, name: string): Promise<void> {
  await till.click(ROWS, name);
  // Waiting for the checked row keeps the next step from running ahead of the choice.
  await till.sees(name, `${ROWS}[aria-checked=true]`);
}

it('prints price tags, barcodes and a drug label of picked products', async () => {
  const queue = await PrintQueue.open('labels');
  // The printer's name is the queue's, which is how the drug label gets there without a preview.
  const printer = { _id: 'print:contacts:profile:label', printer: { name: 'labels' } };
  const till = await stockPharmacy(await Till.newShop({ queue }), {}, printer);
  await till.click('#inventory-button');

  await openTask(till, 'พิมพ์ป้ายราคา', 'price_tag');
  await pick(till, 'Paracetamol');
  await pick(till, 'Amoxicillin');
  await till.click('ion-checkbox', 'วันหมดอายุ');
  await till.fill({ 'sv-sheet-frame sv-input-number input': '6' });
  // Two picked products make three tags, because Amoxicillin has one for its strip and one for its
  // box.
  await till.press('พิมพ์ป้ายราคา 3 รายการ');
  await till.sees('จำนวนป้ายต้องไม่เกิน 5');
  await till.fill({ 'sv-sheet-frame sv-input-number input': '1' });
  await till.key('Enter');
  const tags = await previewedPdf(till);
  expect(tags.codes().sort()).toEqual([AMOXICILLIN.strip, AMOXICILLIN.box, PARACETAMOL]);
  expect(tags.text()).toMatch(/45[^]*400[^]*15[^]*EXP:12\/3\/31/);
  // The stored quantity is the accepted 1, not the 6 that was refused before it.
  expect(await till.records('print:contacts:profile:priceTag')).toMatchObject([
    { quantity: 1, content_expired_date: true, paper: { width: 210 } },
  ]);
  await till.press('ปิด', 'sv-page-bar');

  await openTask(till, 'พิมพ์ป้ายบาร์โค้ด', 'barcode');
  await till.press('พิมพ์บาร์โค้ดสินค้าทั้งหมด');
  await till.answer('พิมพ์ทั้งหมด');
  const barcodes = await previewedPdf(till);
  // Page two must carry the code of the Amoxicillin box and no other, as the scan at the counter
  // uses it below.
  expect([barcodes.pages, Math.round(barcodes.width), barcodes.codes(2)]).toEqual([7, 128, [AMOXICILLIN.box]]);
  await till.press('ปิด', 'sv-page-bar');

  await openTask(till, 'พิมพ์ฉลากยา', 'label');
  await pick(till, 'Paracetamol');
  await pick(till, 'Amoxicillin');
  await till.fill({ '[formcontrolname=content_to]': 'สมพร', '[formcontrolname=content_from]': 'ภญ. อรทัย' });
  await till.key('Enter');
  const [label] = await queue.take();
  // The label writes the expiry date in full, 12/03/2031, where the price tag has 12/3/31.
  for (const text of ['Amoxicillin 500 mg', 'สมพร', 'อรทัย', 'EXP: 12/03/2031']) expect(label.text()).toContain(text);

  await toCounter(till);
  // The code scanned is the one read from the printed page, so 400 baht, the box's price, proves
  // that the printout works at the counter.
  await till.scan(barcodes.codes(2)[0]);
  await till.sees('฿400.00', 'sv-pos');
  expect(await till.records('print:contacts:profile:label')).toMatchObject([{ content_from: 'ภญ. อรทัย' }]);
});

it('goes through all products in parts, and ends a run that has failed or been left', async () => {
  const units = [{ name: 'แผง', sold: { irregular_customer: 5 } }];
  // Each call gives several records for one product, hence the flattening. With the pharmacy's own
  // goods, 95 balms are enough to need a second part.
  const many = Array.from({ length: 95 }, (_, index) => shelfProduct(`b${index}`, `Balm ${index}`, units)).flat();
  const till = await stockPharmacy(await Till.newShop(), {}, ...many);
  const printAll = async () => {
    await till.press('พิมพ์ป้ายราคาสินค้าทั้งหมด');
    await till.answer('พิมพ์ทั้งหมด');
  };
  await till.click('#inventory-button');
  await openTask(till, 'พิมพ์ป้ายราคา', 'price_tag');

  till.savanto.expectErrors(/labels not made/);
  await refuseCalls(till, 'item_prices');
  await printAll();
  await till.sees('ผิดพลาด', '#toast-container');
  // Without a name this ends the refusal, so that the runs below get their prices.
  await refuseCalls(till);

  // The page is left while the prices are held back. They are let go after the sheet has closed,
  // so the answer reaches a run that nobody waits for any more.
  const release = await holdCalls(till, 'item_prices');
  await printAll();
  await till.goTo('/inventory');
  await till.page.waitForSelector('sv-sheet-frame', { hidden: true });
  await release();
  await till.isFree();

  await openTask(till, 'พิมพ์ป้ายราคา', 'price_tag');
  await printAll();
  expect((await previewedPdf(till)).file).toMatch(/_1\.pdf$/);
  // The second part is made after this answer. Its text starts with Zinc, so the balms have not
  // been printed again.
  expect(await till.answer('ตกลง')).toContain('2 จาก 2');
  expect((await previewedPdf(till)).text()).toMatch(/^\s*Zinc/);
});
