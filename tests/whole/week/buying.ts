/*
 * Carries goods from order to shelf, writes a return order and moves stock to the second branch.
 * The books are changed only after the till has confirmed the step, so they never run ahead of it.
 * Receiving needs the order left open by the step before, and the transfer needs a shop whose
 * amoxicillin is down to one lot.
 */
import { expect } from 'vitest';
import { openProduct } from '../../catalogue/steps';
import { chooseVat, formLine, pickProducts, setPrice, setQuantity } from '../../documents/form-steps';
import { DIALOG, VIEW, beginPurchase, savePurchase, takeIn } from '../../purchasing/steps';
import { chooseSecondBranch, done, keyIn } from '../../stock/steps';
import { previewedPdf } from '../../support';
import { Books, sum, type Lot } from './books';
import { AMOXICILLIN, MARKET, PREDNISOLONE, SUPPLIER, VITAMIN, amountIn, type Branch, type Shop } from './shop';

/**
 * The order of these entries is the order of the lines in the form and of the rows in the dialog
 * that takes them in.
 */
const DELIVERY: Lot[] = [
  { goods: AMOXICILLIN, lotNo: 'AX1', cost: 24, quantity: 4 },
  { goods: AMOXICILLIN, lotNo: 'AX2', cost: 26.5, quantity: 30 },
  { goods: PREDNISOLONE, lotNo: 'PR7', cost: 30, quantity: 20 },
];

export async function orderGoods({ front: till }: Shop): Promise<void> {
  await beginPurchase(till, 'ใบสั่งซื้อสินค้า', SUPPLIER);
  await pickProducts(till, AMOXICILLIN.name, PREDNISOLONE.name);
  // Picking gives one line for each product, but amoxicillin comes in two lots. The added line
  // becomes the second, which leaves prednisolone on the third.
  await till.press('เพิ่มล็อตผลิต', formLine(1));
  for (const [index, { cost, quantity }] of DELIVERY.entries()) {
    await setQuantity(till, index + 1, quantity);
    await setPrice(till, index + 1, cost);
  }
  // Without VAT the grand total is the bare sum: 4 × 24 + 30 × 26.5 + 20 × 30 = 1491.
  await chooseVat(till, 'ไม่มีภาษี');
  await savePurchase(till, 'เพิ่มใบสั่งซื้อสินค้า', SUPPLIER);
  expect(amountIn(await till.text(`${VIEW} .sv-total-grand`))).toBe(sum(DELIVERY, lot => lot.cost * lot.quantity));
}

/** With the order open. */
export async function receiveGoods({ front: till, books }: Shop): Promise<void> {
  await till.press('ออกใบรับสินค้า', VIEW);
  await till.answer('ออกใบรับสินค้า');
  await previewedPdf(till);
  await till.press('เรียกดูใบรับสินค้า', VIEW);
  await till.press('ไปยังหน้าใบรับสินค้า', 'ion-action-sheet');
  await till.sees('รอการนำเข้าสต๊อกสินค้า', VIEW);
  await till.press('นำเข้าสต๊อกสินค้า', VIEW);
  for (const [index, { lotNo }] of DELIVERY.entries()) {
    const row = `${DIALOG} tbody tr:nth-child(${index + 1})`;
    await till.fill({
      [`${row} .sv-input`]: lotNo,
      [`${row} td:last-child input`]: `3112${new Date().getFullYear() + 2}`,
    });
  }
  await takeIn(till);
  await till.sees('นำเข้าสำเร็จ', VIEW);
  // Buying enters a lot among the purchases and puts it on the shelf as well.
  for (const lot of DELIVERY) books.buy(lot);
}

/** A return order is a paper for the supplier: it moves no stock. */
export async function writeReturnOrder({ back: till }: Shop): Promise<void> {
  await beginPurchase(till, 'ใบคืนสินค้า', SUPPLIER);
  await pickProducts(till, VITAMIN.name);
  await savePurchase(till, 'เพิ่มใบคืนสินค้า', SUPPLIER);
}

/** The market branch begins its own books with these goods. */
export async function transferToMarket({ back: till, books }: Shop): Promise<Branch> {
  await openProduct(till, AMOXICILLIN.name, 'สต๊อก');
  const held = books.stockOf(AMOXICILLIN);
  // One lot is left, once the server has taken the clinic's delivery out of it.
  await expect.poll(() => till.texts('sv-item-stocks .remaining')).toEqual([`${held}x`]);
  await till.press('ปรับ/ย้ายสต๊อก');
  await till.press('ย้ายสต๊อกระหว่างสาขา');
  await till.click('sv-item-quantity button', `${held}x`);
  await keyIn(till, '5');
  await till.press('สาขาปลายทาง');
  await chooseSecondBranch(till);
  await till.click('.lot-submit');
  expect(await till.answer('ย้ายสต๊อก')).toContain(MARKET);
  await done(till, 'ย้ายสต๊อกสำเร็จ');
  // Only one lot is left, as checked above, so the first entry holds all five pieces with their
  // lot number and cost.
  const [lot] = books.take(AMOXICILLIN, 5);
  const market = { books: new Books(), drawer: 0 };
  // Stocked and not bought: the market has no purchases of its own, yet its stock card counts five
  // pieces as come in.
  market.books.stock(lot);

  await till.click('.sv-floating');
  await chooseSecondBranch(till);
  // The stock must have arrived with its lot number, not just as a quantity.
  await expect.poll(() => till.text('sv-item-stocks > section')).toMatch(new RegExp(`คงเหลือทั้งหมด 5 .*${lot.lotNo}`));
  return market;
}
