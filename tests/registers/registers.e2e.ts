/*
 * Sells one drug from two lots to two buyers and checks the registers that come of it, on the
 * page, in the CSV file and in both print layouts. Then it makes the server calls for reports fail
 * while a month of another register is opened: the view must show the error, print nothing, and
 * recover on retry. The failure has to be lifted before the retry, and the stock must have settled
 * before the first register is opened.
 */
import { expect, it } from 'vitest';
import { refuseCalls } from '../pos/pharmacy';
import { shelfProduct } from '../pos/shelf';
import { chooseBuyer, sell } from '../pos/steps';
import { Server, Till } from '../support';
import { MONTHS, REGISTER_VIEW, chooseYear, exportRegister, openMonth, openRegister, printRegister } from './steps';

const CODE = '8850000001045';
const BUYERS = ['สมพร วงศ์สุวรรณ', 'วิชัย ใจดี'];

/** A dangerous drug in two lots, of which the first has two strips left. */
async function shop(): Promise<Till> {
  const till = await Till.newShop({ server: await Server.open() });
  const lots = [
    { lotNo: 'TA1', quantity: 2, addedQuantity: 20 },
    { lotNo: 'TB2', quantity: 30, addedQuantity: 30 },
  ];
  const [item, ...others] = shelfProduct('tramadol', 'Tramadol 50 mg', [
    { name: 'แผง', barcode: CODE, sold: { irregular_customer: 60 }, lots },
  ]);
  // These marks on the product bring its sales into the registers of forms 11 and 12.
  const drug = { ...item, reports: ['report11', 'report12'], manufacturer: 'GPO' };
  const customers = BUYERS.map((name, index) => ({ _id: `customers:${index}`, type: 'customer', name }));
  await till.write<{ _id: string }>(drug, ...others, ...customers);
  await till.reload();
  return till;
}

it('prints and exports what was sold, lot by lot, and nothing that could not be read whole', async () => {
  const till = await shop();
  await chooseBuyer(till, BUYERS[0]);
  // Three strips outrun the first lot: 2 come from TA1 and 1 from TB2. With the second buyer's
  // strip from TB2, that makes three lines from two sales.
  await sell(till, [CODE, CODE, CODE]);
  await chooseBuyer(till, BUYERS[1]);
  await sell(till, [CODE]);
  await expect.poll(() => till.records('inventory_stocks:pending:')).toEqual([]);

  await openRegister(till, 11);
  await openMonth(till);
  await till.sees('3 รายการ', REGISTER_VIEW);
  const [heading, ...lines] = await exportRegister(till);
  expect(heading.slice(3, 7)).toEqual(['ผู้ซื้อ', 'ชื่อยา/สินค้า', 'เลขที่/อักษร ของครั้งที่ผลิต', 'จำนวน/ปริมาณ']);
  expect(lines.map(line => line.slice(3, 7))).toEqual([
    [BUYERS[0], 'Tramadol 50 mg (แผง)', 'TA1', '2'],
    [BUYERS[0], 'Tramadol 50 mg (แผง)', 'TB2', '1'],
    [BUYERS[1], 'Tramadol 50 mg (แผง)', 'TB2', '1'],
  ]);
  expect((await printRegister(till, 'by date')).text()).toMatch(/แบบ ข\.ย\.11.*TA1 +2\n.*TB2 +1\n.*TB2 +1\n/s);
  // A form feed parts the pages, and each lot has a page of its own, numbered 1 of 1.
  const [first, second] = (await printRegister(till, 'by product')).text().split('\f');
  expect(first).toMatch(/GPO .*TA1 .*: 20 .*TA1 +2\n.*Page 1 of 1/s);
  expect(second).toMatch(/GPO .*TB2 .*: 30 .*TB2 +1\n.*TB2 +1\n.*Page 1 of 1/s);

  await chooseYear(till, 2022);
  await till.sees('ภายในปี 2022');
  await till.isGone(REGISTER_VIEW);

  await openRegister(till, 12);
  // Announced before the calls are refused, so that the error provoked here does not count as an
  // unexpected one.
  till.savanto.expectErrors(/142\.001/);
  await till.page.waitForSelector(MONTHS);
  await refuseCalls(till, '"reports"');
  await till.click(MONTHS);
  await till.sees('[142.001]', REGISTER_VIEW);
  await till.press('พิมพ์เอกสาร', REGISTER_VIEW);
  await till.sees('แบบรวมสินค้า', 'sv-report-print-options');
  expect(await till.texts('sv-report-print-options .sv-row')).toHaveLength(1);
  await till.press('แบบรวมสินค้า', 'sv-report-print-options');
  await till.sees('เกิดข้อผิดพลาด กรุณาลองใหม่อีกครั้ง', '#toast-container');
  await till.isGone('ion-popover');
  // Called without a pattern, it lets the calls through again, and the retry button can load the
  // month.
  await refuseCalls(till);
  await till.click(`${REGISTER_VIEW} sv-load-state ion-button`);
  // The same two sales make two entries here, against three in form 11, which has a line for each
  // lot.
  await till.sees('2 รายการ', REGISTER_VIEW);
});
