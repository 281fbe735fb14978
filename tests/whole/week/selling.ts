import { expect } from 'vitest';
import { toCounter } from '../../catalogue/steps';
import { chooseVat, pickParty, pickProducts, setPrice, setQuantity } from '../../documents/form-steps';
import { backAtCounter, cartOf, chooseBuyer, nextCustomer, opens, ringUp, tilesOf, totalOf } from '../../pos/steps';
import { VIEW, follow, issue } from '../../sales-documents/steps';
import { handOver } from '../../settings/steps';
import { OWNER_PIN, type Till } from '../../support';
import type { Goods, Line, Order, Sale } from './books';
import * as names from './shop';

const { AMOXICILLIN, BOX, CLINIC, FORMULA, PREDNISOLONE, SOMPORN, STRIP, VITAMIN, WICHAI, amountIn } = names;
type Shop = names.Shop;

const RECEIPT_NUMBER = /\d{6}-[\dA-Z]{8}/;

const line = (quantity: number, goods: Goods, agreedPrice?: number): Line => [goods, quantity, agreedPrice];

/** A sale at the counter, which stands open. The drawer gets the cash, and gives the change that the till names. */
async function sell(branch: names.Branch, till: Till, order: Order & { cash: number }): Promise<Sale> {
  const { buyer, lines, percentOff, cash, card } = order;
  const sale = branch.books.sell(order);
  if (buyer && !(await till.text('sv-contact')).includes(buyer)) await chooseBuyer(till, buyer);
  await ringUp(till, ...lines.flatMap(([{ barcode }, quantity]) => Array<string>(quantity).fill(barcode)));
  if (percentOff) {
    await till.click('sv-price-information .discount');
    await opens(till, 'sv-numpad-modal');
    await till.type(String(percentOff));
    await till.key('Enter');
    await backAtCounter(till);
  }
  await expect.poll(async () => amountIn(await totalOf(till))).toBe(sale.total);

  await till.key('F4');
  await opens(till, 'sv-calculator-modal');
  await till.type(String(cash));
  if (card) {
    await till.key('ArrowDown');
    await till.type(String(card));
  }
  await till.key('Enter');
  await till.sees(sale.total.toFixed(2), 'sv-thankyou-modal sv-e-receipt');
  sale.number = RECEIPT_NUMBER.exec(await till.text('sv-thankyou-modal sv-e-receipt'))![0];
  branch.drawer += cash - amountIn(await till.text('sv-thankyou-modal .change'));
  await nextCustomer(till);

  if (!branch.printer) return sale;
  const slip = (await branch.printer.take())[0].text();
  for (const words of [names.SHOP, names.TAX_ID, sale.number, sale.total.toFixed(2)]) expect(slip).toContain(words);
  return sale;
}

/** The tiles of the counter show what the books have, whichever till has moved the goods. */
async function tilesAgree({ books }: Shop, till: Till): Promise<void> {
  await toCounter(till);
  const shown = async () => (await tilesOf(till, '')).map(tile => /[\d,]+ \S+$/.exec(tile)?.[0]).sort();
  const held = names.GOODS.map(goods => `${books.stockOf(goods)} ${goods.unit}`).sort();
  await expect.poll(shown, { timeout: 120_000 }).toEqual(held);
}

export async function sellOnline(shop: Shop): Promise<void> {
  const { front, back } = shop;
  for (const till of [front, back]) await tilesAgree(shop, till);
  await sell(shop, front, { lines: [line(2, STRIP), line(1, VITAMIN)], cash: 200 });
  // The bill's discount is shared among goods with a promotion and without.
  await sell(shop, front, {
    buyer: WICHAI,
    lines: [line(3, AMOXICILLIN), line(2, VITAMIN)],
    percentOff: 10,
    cash: 1000,
  });
}

/** The allergy was noted at the other till. */
export async function heedAllergy(shop: Shop): Promise<void> {
  const { back } = shop;
  await chooseBuyer(back, SOMPORN);
  await back.scan(AMOXICILLIN.barcode);
  expect(await back.answer('เรียกดูข้อมูลการแพ้ยา')).toContain(SOMPORN);
  await back.sees('ผื่นคัน', 'sv-customer-drug-allergy-modal');
  await back.key('F8');
  await backAtCounter(back);
  expect(await cartOf(back)).toEqual([]);
  await sell(shop, back, { buyer: SOMPORN, lines: [line(2, PREDNISOLONE), line(1, FORMULA)], cash: 100, card: 300 });
}

/** Both tills sell the same goods without hearing of each other. Gives a sale that has gone over two lots. */
export async function sellOffline(shop: Shop): Promise<Sale> {
  const { front, back, server } = shop;
  for (const till of [front, back]) {
    await tilesAgree(shop, till);
    // A till may be asking the server at this very moment.
    till.savanto.expectErrors(/cannot be reached/);
  }
  await server.stop();
  const overTwoLots = await sell(shop, front, {
    buyer: WICHAI,
    lines: [line(3, AMOXICILLIN), line(1, STRIP)],
    cash: 500,
  });
  await sell(shop, back, { buyer: WICHAI, lines: [line(3, STRIP), line(1, BOX), line(1, PREDNISOLONE)], cash: 226 });
  await server.start();
  for (const till of [front, back]) await tilesAgree(shop, till);
  return overTwoLots;
}

export async function quote({ front: till }: Shop): Promise<void> {
  await till.click('#database-button');
  await till.press('ใบเสนอราคา /');
  await till.press('เพิ่มใบเสนอราคา', 'sv-nav-card-component');
  await pickParty(till, 'to', CLINIC);
  await till.press('เพิ่มสินค้า', 'sv-page-bar');
  await pickProducts(till, AMOXICILLIN.name, FORMULA.name);
  await setQuantity(till, 1, 10);
  await setPrice(till, 1, 42);
  await chooseVat(till, 'รวมภาษี');
  await till.press('ยืนยัน', 'sv-page-bar');
  await till.sees(CLINIC, VIEW);
}

/** From the open quotation to its receipt, which is paid in cash. */
export async function deliverAndBill(shop: Shop): Promise<void> {
  const { front: till, books } = shop;
  const sale = books.sell({ buyer: CLINIC, lines: [line(10, AMOXICILLIN, 42), line(1, FORMULA)] });
  await issue(till, 'ออกใบส่งสินค้า');
  await follow(till, 'เรียกดูใบส่งสินค้า', 'ไปยังหน้าใบส่งสินค้า', 'sv-delivery-note-view');
  await issue(till, 'จัดส่งสินค้า และออกใบวางบิล');
  await follow(till, 'เรียกดูใบวางบิล', 'ไปยังหน้าใบวางบิล', 'sv-billing-note-view');
  shop.drawer += amountIn(await till.text(`${VIEW} .sv-total-grand`));
  const { pdf } = await issue(till, 'ออกใบเสร็จรับเงิน', 'ยืนยันการออกใบเสร็จรับเงิน');
  expect(pdf.text()).toContain(sale.total.toFixed(2));
  sale.number = RECEIPT_NUMBER.exec(pdf.text())![0];
}

/** At the till that has not sold it. The customer gets back what its receipt says. */
export async function takeBack(shop: Shop, sale: Sale): Promise<void> {
  const { back: till } = shop;
  await till.click('#receipts-button');
  await till.click('sv-today-receipt-component', sale.number);
  await till.sees(sale.number, 'sv-receipt-view');
  await till.press('ยกเลิกและคืนสินค้าเข้าสต๊อก', 'sv-receipt-view');
  await till.answer('ยกเลิกและคืนสินค้า');
  await till.sees('ยกเลิก/คืนสินค้า', 'sv-receipt-view');
  shop.drawer -= amountIn(
    await till.text('[aria-current=true] sv-today-receipt-component > :last-child > :last-child'),
  );
  shop.books.cancel(sale);
}

/** From the goods that have come back, which are of two lots. */
export async function sellReturnedGoods(shop: Shop): Promise<void> {
  await tilesAgree(shop, shop.front);
  await sell(shop, shop.front, { buyer: CLINIC, lines: [line(2, AMOXICILLIN), line(1, BOX)], cash: 300 });
  await tilesAgree(shop, shop.back);
}

/** The front till moves to the market, where it sells of the transferred goods. */
export async function sellAtMarket({ front }: Shop, market: names.Branch): Promise<void> {
  await handOver(front, 'เจ้าของร้าน', OWNER_PIN, names.MARKET);
  await sell(market, front, { buyer: WICHAI, lines: [line(2, AMOXICILLIN)], cash: 100 });
}
