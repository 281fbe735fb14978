/*
 * Checks that open sales, allergy warnings and paid receipts survive kills, reloads and refused
 * calls. The tests ring up sales in several slots, break something on purpose, and compare cart,
 * buyer and receipt with what went in. refuseCalls makes chosen lookups or writes fail, while
 * heldPieces reads the browser's own store to tell when a sale is really kept.
 */
import { expect, it } from 'vitest';
import { Till } from '../support/till';
import { ALLERGIC, AMOXICILLIN, MILK, PARACETAMOL, refuseCalls, stockPharmacy, TRAMADOL, WHOLESALER } from './pharmacy';
import * as steps from './steps';

const { backAtCounter, cartOf, chooseBuyer, goToSlot, lastReceipt, nextCustomer, opens, payCash, ringUp, totalOf } =
  steps;

const ALLERGIES = 'sv-customer-drug-allergy-modal';
const VIEW_ALLERGIES = 'เรียกดูข้อมูลการแพ้ยา';

/**
 * Leaves the till back at the counter with the warning read, so the caller can carry on with keys
 * and scans.
 */
async function readsWarning(till: Till): Promise<void> {
  expect(await till.answer(VIEW_ALLERGIES)).toContain(`ตรวจพบการแพ้ยา Amoxicillin 500 mg ของลูกค้า ${ALLERGIC}`);
  await till.sees('Amoxicillin', ALLERGIES);
  await till.press('ปิด', ALLERGIES);
  await backAtCounter(till);
}

/** The pieces of each open sale, as the next start would find them. */
const heldPieces = (till: Till) =>
  till.page.evaluate(async () => {
    // IndexedDB reports through events, so each request is wrapped in a promise. Only success is
    // handled: a failing request would leave the test waiting until it times out.
    const done = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>(answer => (request.onsuccess = () => answer(request.result)));
    const { name = '' } = (await indexedDB.databases()).find(({ name }) => name?.startsWith('cache-storage'))!;
    const database = await done(indexedDB.open(name));
    // The name of the object store isn't fixed here; the first one in the database is taken.
    const [store] = database.objectStoreNames;
    const entries = await done(database.transaction(store).objectStore(store).getAll());
    database.close();
    // With no entry for open sales yet, the list counts as empty and the caller's poll simply
    // tries again.
    const held = entries.find(entry => entry?.name?.startsWith('cache:pos:receipts:'))?.data.list ?? [];
    return (held as { items: { quantity: number }[] }[]).flatMap(({ items }) => items.map(({ quantity }) => quantity));
  });

it('finds three open sales as they were after a power cut, and warns again', async () => {
  let till = await stockPharmacy(await Till.demo());
  await ringUp(till, PARACETAMOL, PARACETAMOL);
  await goToSlot(till, 3);
  await ringUp(till, AMOXICILLIN.strip);
  await chooseBuyer(till, ALLERGIC);
  await readsWarning(till);
  await goToSlot(till, 8);
  // The remark belongs to the buyer in slot 3 and must not follow the cashier into slot 8.
  await till.noLongerSees('ขอถุงกระดาษ');
  await ringUp(till, MILK, AMOXICILLIN.box);
  await till.click('sv-price-information .discount');
  await opens(till, 'sv-numpad-modal');
  await till.type('10');
  await till.key('Enter');
  await backAtCounter(till);
  // Leaving the page straight after a scan loses nothing either.
  await ringUp(till, MILK);
  await till.goTo('/notifications');
  await till.page.waitForSelector('sv-pos', { hidden: true });
  await till.goTo('/pos');
  // Slot by slot: two of paracetamol, one strip, then two milk and one box. The kill below may
  // come only after the last milk scan has reached the store.
  await expect.poll(() => heldPieces(till)).toEqual([2, 1, 2, 1]);

  till = await till.restart({ kill: true });
  expect(await till.texts('sv-receipts .has-items')).toEqual(['1', '3', '8']);
  await goToSlot(till, 8);
  expect(await cartOf(till)).toEqual([expect.stringContaining('2x ฿26.00'), expect.stringContaining('1x ฿400.00')]);
  // (2 × 13 + 400) × 0.9 = 383.40, so the discount came back with the lines.
  expect(await totalOf(till)).toBe('฿383.40');
  await goToSlot(till, 3);
  await readsWarning(till);
  await till.sees('แพ้ยา', steps.LINES);
  await till.sees('ขอถุงกระดาษ');

  // Paying one sale leaves the others their buyers.
  await goToSlot(till, 2);
  await chooseBuyer(till, WHOLESALER);
  await goToSlot(till, 1);
  await till.noLongerSees(WHOLESALER, 'sv-contact');
  await payCash(till);
  await nextCustomer(till);
  // Slot 2 holds a buyer but no lines, and it is where the till goes after slot 1 is paid.
  await till.sees('#2', '.sv-cart h1');
  await till.sees(WHOLESALER, 'sv-contact');
  const receipt = await lastReceipt(till);
  // 2 × 15 = 30, with no buyer: the one chosen in slot 2 must not end up on this receipt.
  expect([receipt.grandTotal, receipt.to]).toEqual([30, undefined]);
  await till.reload();
  expect(await till.texts('sv-receipts .has-items')).toEqual(['3', '8']);
});

it('warns of an allergy whichever comes first, and sells a register drug to nobody without a name', async () => {
  const till = await stockPharmacy(await Till.demo());
  await ringUp(till, TRAMADOL);
  await till.key('F4');
  await till.sees('Tramadol 50 mg เป็นสินค้าต้องระบุข้อมูลผู้ซื้อตามบัญชียา ข.ย.9,ข.ย.11');
  await chooseBuyer(till, ALLERGIC);

  await till.scan(AMOXICILLIN.strip);
  // The next scan has to arrive while the alert has the focus, because the scanner's Enter could
  // otherwise press its button.
  await till.page.waitForSelector('ion-alert .alert-button:focus');
  await till.scan(PARACETAMOL);
  await till.sees(`ยังไม่ได้เพิ่มสินค้า ${PARACETAMOL}`);
  expect(await till.answer('ยกเลิกการเลือกยา/สินค้า')).toContain('ตรวจพบการแพ้ยา');
  // The paracetamol was turned away and the strip cancelled, which leaves the tramadol alone.
  expect(await cartOf(till)).toHaveLength(1);

  await till.scan(AMOXICILLIN.strip);
  await till.answer(VIEW_ALLERGIES);
  await till.sees('Amoxicillin', ALLERGIES);
  await till.scan(AMOXICILLIN.box);
  await till.sees(`ยังไม่ได้เพิ่มสินค้า ${AMOXICILLIN.box}`);
  // While the allergy window is open, the strip isn't in the cart yet either; it goes in when the
  // warning is acknowledged.
  expect(await cartOf(till)).toHaveLength(1);
  await till.press('รับทราบ', ALLERGIES);
  await till.sees('Amoxicillin 500 mg แผง แพ้ยา 1x', steps.CART);
  await backAtCounter(till);

  // Allergies that can't be read are not "none".
  till.savanto.expectErrors(/161\.004/, /113\.017/);
  await refuseCalls(till, 'drug_allergies');
  await till.scan(PARACETAMOL);
  expect(await till.answer('ยกเลิกการเลือกยา/สินค้า')).toContain('อ่านข้อมูลการแพ้ยา');
  // Each call replaces the words of the one before, so allergies can be read again and only the
  // barcode lookup fails.
  await refuseCalls(till, 'item_barcodes');
  await till.scan(PARACETAMOL);
  await till.sees(`อ่านข้อมูลสินค้า ${PARACETAMOL} ไม่ได้`);
  await refuseCalls(till);
  await payCash(till);
  await nextCustomer(till);
  // 60 + 45 = 105: the tramadol and the acknowledged strip. Neither of the two failed paracetamol
  // scans was charged.
  expect(await lastReceipt(till)).toMatchObject({ grandTotal: 105, to: { name: ALLERGIC } });

  await ringUp(till, AMOXICILLIN.box);
  await chooseBuyer(till, ALLERGIC);
  await readsWarning(till);
  await till.sees('แพ้ยา', steps.LINES);
});

it('keeps a paid sale that could not be stored, and stores it later without a second payment', async () => {
  const till = await stockPharmacy(await Till.demo());
  till.savanto.expectErrors(/102\.001/);
  await ringUp(till, PARACETAMOL);
  // Set before payment, so the sale is paid on screen while its write to the host fails.
  await refuseCalls(till, 'local:sold:');
  await till.key('F4');
  await opens(till, 'sv-calculator-modal');
  await till.type('20');
  await till.key('Enter');
  // Enter may close the message window before the key press is reported back, and that rejection
  // is ignored.
  await till.savanto.smallWindow('message').then(box => box.keyboard.press('Enter').catch(() => undefined));
  await till.page.bringToFront();
  // The number is read from the alert, to prove at the end that the stored receipt is the same
  // sale.
  const [documentNo] = /\d{6}-\w{8}/.exec(await till.answer('ปิด'))!;
  expect(await till.records('receipts:')).toEqual([]);

  // The refusal lives in the page's WebSocket prototype, so it ends with this reload and storing
  // can succeed.
  await till.reload();
  await till.sees('รับชำระแล้ว แต่ยังไม่ได้บันทึก', '.sv-cart');
  await till.scan(MILK);
  await till.sees('ยังไม่ได้บันทึก', '#toast-container');
  // F4 goes straight to the change, 20 − 15 = 5, without opening the calculator again.
  await till.key('F4');
  await till.sees('เงินทอน ฿5.00', 'sv-thankyou-modal');
  await nextCustomer(till);
  expect(await till.records('receipts:')).toMatchObject([{ documentNo, grandTotal: 15, cash: 20, change: 5 }]);
});
