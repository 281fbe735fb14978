/*
 * Compares what a till shows, exports or prints with what the books hold. Each check takes a
 * branch and a till, so the same check serves the shop, the market and a restored computer.
 * Figures go through a few small readers that turn labels and files into plain records, and the
 * books are asked for the same shape. Most comparisons are soft, so one wrong figure does not keep
 * the later ones from being checked.
 */
import { expect } from 'vitest';
import { ROWS, openProduct } from '../../catalogue/steps';
import { exportRegister, openMonth, openRegister } from '../../registers/steps';
import { addReport, beginReport, exportReport, figuresOf } from '../../reports/steps';
import { beginGoodsReceiptReport, beginInventoryReport } from '../../reports/stock-steps';
import { chooseDays, openTask } from '../../stock-files/steps';
import { previewedPdf, readCsv, savedFile, type Till } from '../../support';
import { sum, type Books, type Goods } from './books';
import { GOODS, PRODUCTS, SUPPLIER, amountIn, type Branch } from './shop';

const today = (): [Date, Date] => [new Date(), new Date()];
const labelOf = ({ name, unit }: Goods) => `${name} (${unit})`;

/** To the satang, as a screen shows it. */
const about = (amount: number) => expect.closeTo(amount, 2);

/** The rows of a file by its headings. Of two like headings the later counts. */
const byHeading = ([heading, ...rows]: string[][]): Record<string, string>[] =>
  rows.map(row => Object.fromEntries(heading.map((title, place) => [title, row[place] ?? ''])));

/** The screens give returned goods a row of their own, where the books count them to their lot again. */
function byLot(rows: [lot: string, quantity: number][]): Record<string, number> {
  // Rows of 3 and 2 under one key become a single 5. A row of 0 keeps its key, and so differs from
  // the books, which leave empty lots out.
  const lots: Record<string, number> = {};
  for (const [lot, quantity] of rows) lots[lot] = (lots[lot] ?? 0) + quantity;
  return lots;
}

/** The figures of the open report, without the percentage in the profit's label. */
async function amountsOf(till: Till): Promise<Record<string, number>> {
  const figures = Object.entries(await figuresOf(till));
  return Object.fromEntries(figures.map(([label, value]) => [label.replace(/ \(.*/, ''), amountIn(value)]));
}

export async function receiptsAgree({ books }: Branch, till: Till): Promise<void> {
  await till.click('#database-button');
  await till.click('.sv-card', 'ใบเสร็จรับเงิน / Receipt');
  // Cancelled sales keep their receipts, so the list is complete only when it is as long as all
  // sales together.
  await expect.poll(() => till.texts('sv-receipt-component')).toHaveLength(books.sales.length);
  const rows = readCsv(await savedFile(till, () => till.click('.sv-card', 'ส่งออกเป็น CSV')));
  // Only rows with a receipt number are receipts. The sums are read from the unfiltered rows
  // further down.
  const receipts = byHeading(rows).filter(row => row['ใบเสร็จรับเงิน']);
  expect
    .soft(
      receipts.map(row => [row['ใบเสร็จรับเงิน'], row['ลูกค้า'], row['สถานะ'], +row['มูลค่าใบเสร็จ'], +row['เงินทอน']]).sort(),
    )
    .toEqual(
      books.sales
        .map(sale => [
          sale.number,
          sale.buyer ?? '',
          sale.isCancelled ? 'ยกเลิก/คืนสินค้า' : 'ชำระแล้ว',
          sale.total,
          sale.change,
        ])
        .sort(),
    );
  // The sums stand as a label in the eighth column with its figure in the ninth. Other rows yield
  // keys too, which the loose match below ignores.
  const sums = Object.fromEntries(rows.map(row => [row[7], Number(row[8])]));
  expect.soft(sums).toMatchObject({ ยอดสุทธิ: about(books.takings().total) });
}

export async function dailyReportAgrees({ books, drawer }: Branch, till: Till): Promise<void> {
  // The drawer is what the story counted by hand, while the books derive their cash as the
  // standing sales less what was paid by card.
  expect.soft(drawer, 'the drawer').toEqual(about(books.cash));
  await beginReport(till, 'Sales Report', 'ปิดยอด', today());
  await addReport(till);
  // Without an argument the takings cover all goods of the sales that were not cancelled.
  const { total, worth, discount, vat, cost, profit } = books.takings();
  expect.soft(await amountsOf(till)).toMatchObject({
    ...{ ชำระด้วยเงินสด: about(books.cash), ชำระด้วยบัตรเครดิต: about(books.card), ยอดรวมสุทธิ: about(total) },
    ...{ เฉพาะสินค้า: about(worth), เฉพาะส่วนลด: about(discount), เฉพาะภาษีขาย: about(vat), เฉพาะต้นทุน: about(cost) },
    'กำไร/ขาดทุน': about(profit),
  });
  // Unlike the list of receipts, this report is compared with the standing sales alone, so a
  // cancelled receipt in it fails the check.
  const receipts = byHeading(await exportReport(till)).filter(row => row['ใบเสร็จรับเงิน']);
  expect
    .soft(Object.fromEntries(receipts.map(row => [row['ใบเสร็จรับเงิน'], Number(row['มูลค่าใบเสร็จ'])])))
    .toEqual(Object.fromEntries(books.standing.map(({ number, total }) => [number, about(total)])));
}

export async function productReportAgrees({ books }: Branch, till: Till): Promise<void> {
  await beginReport(till, 'Product Sales Report', 'สินค้าขายดี', today());
  await addReport(till);
  const columns = ['จำนวน', 'ส่วนลดรวม', 'ภาษี', 'รวม', 'ต้นทุนรวม', 'กำไร/ขาดทุน'];
  const shown = byHeading(await exportReport(till)).map(row => [
    `${row['รายการสินค้า']} (${row['หน่วยนับ']})`,
    ...columns.map(title => Number(row[title])),
  ]);
  // Each unit of goods must have its row, even one that was never sold: its takings are then all
  // zero.
  const kept = GOODS.map(goods => {
    const { quantity, discount, vat, total, cost, profit } = books.takings(goods);
    return [labelOf(goods), ...[quantity, discount, vat, total, cost, profit].map(about)];
  });
  // The label comes first in each row and settles the order on both sides before any figure is
  // compared.
  expect.soft(shown.sort()).toEqual(kept.sort());
}

async function lotsInTab(till: Till): Promise<Record<string, number>> {
  const rows = await till.page.$$eval('sv-item-stocks tbody', rows =>
    rows.map(row => {
      // A table does not name its unit; the heading of the section around it does.
      const unit = row.closest('section')?.querySelector('h2');
      return [unit, row.querySelector('.lot-no'), row.querySelector('.remaining')].map(
        cell => cell?.textContent.trim() ?? '',
      );
    }),
  );
  // The unit is part of the key because one product's tab can list several units, whose lot
  // numbers may be alike.
  return byLot(rows.map(([unit, lotNo, quantity]) => [`${unit} ${lotNo}`, amountIn(quantity)]));
}

export async function stockTabsAgree({ books }: Branch, till: Till): Promise<void> {
  for (const name of PRODUCTS) {
    await openProduct(till, name, 'สต๊อก');
    // The sums are compared as a list, so the tab must show the units in the order of GOODS.
    const units = GOODS.filter(goods => goods.name === name);
    await expect
      .poll(() => till.texts('sv-item-stocks .sv-sum'))
      .toEqual(units.map(goods => `${books.stockOf(goods)} ${goods.unit}`));
    // Lots that are sold out are missing here, since the books return only lots with something
    // left.
    const lots = units.flatMap(goods => books.lotsOf(goods));
    await expect
      .poll(() => lotsInTab(till))
      .toEqual(byLot(lots.map(({ goods, lotNo, quantity }) => [`${goods.unit} ${lotNo}`, quantity])));
  }
}

export async function stockCardsAgree({ books }: Branch, till: Till): Promise<void> {
  await till.click('#inventory-button');
  // An empty search brings back the whole list, in which every product is then clicked.
  await till.fill({ 'sv-inventory sv-search-box input': '' });
  await till.key('Enter');
  await openTask(till, 'รายงาน', 'report');
  for (const name of PRODUCTS) await till.click(ROWS, name);
  await chooseDays(till, ...today());
  await till.press('พิมพ์รายงาน');
  // A form feed ends each page of the text, so the piece after the last one is no page and is
  // dropped.
  const pages = (await previewedPdf(till)).text().split('\f').slice(0, -1);
  const cards = pages.map(page => {
    // The name alone does not settle the card when a product has several units, so the unit
    // printed on the page must fit too.
    const goods = GOODS.find(({ name, unit }) => page.includes(name) && new RegExp(`หน่วยนับ +${unit}`).test(page))!;
    const [came, went] = ['รับเข้า', 'จ่ายออก'].map(title => amountIn(new RegExp(`${title} +(\\S+)`).exec(page)![1]));
    // Matches the lines that begin with a number and a date, and takes the last word of each as
    // the balance. The last such line tells what is left; a page without any gives NaN, which
    // equals nothing in the books.
    const balances = [...page.matchAll(/^ *\d+ +\d\d\/\d\d\/\d\d .* (\S+)$/gm)];
    return [labelOf(goods), { came, went, left: Number(balances.at(-1)?.[1]) }];
  });
  expect
    .soft(Object.fromEntries(cards))
    .toEqual(Object.fromEntries(GOODS.map(goods => [labelOf(goods), books.cardOf(goods)])));
}

export async function inventoryReportAgrees({ books }: Branch, till: Till): Promise<void> {
  await beginInventoryReport(till, 'ตรวจนับสต๊อก');
  await addReport(till);
  // One list of lots serves both the totals and the rows. A lot of 30 pieces at a cost of 26.5
  // adds 795 to the value at cost.
  const lots = GOODS.flatMap(goods => books.lotsOf(goods));
  expect.soft(await amountsOf(till)).toMatchObject({
    จำนวนสต๊อกทั้งหมด: sum(lots, ({ quantity }) => quantity),
    มูลค่าต้นทุนคงเหลือ: about(sum(lots, ({ quantity, cost }) => quantity * cost)),
    มูลค่าสินค้าคงเหลือ: about(sum(lots, ({ quantity, goods }) => quantity * goods.price)),
  });
  const rows = byHeading(await exportReport(till));
  // The cost belongs to the key, so pieces of one lot bought at different costs stay apart. It is
  // made a number first, so that 26.50 in the file and 26.5 in the books give the same key.
  expect
    .soft(byLot(rows.map(row => [[row['รายการสินค้า'], row['หน่วยนับ'], row['ล็อต'], +row['ต้นทุน']].join(), +row['คงเหลือ']])))
    .toEqual(
      byLot(lots.map(({ goods, lotNo, cost, quantity }) => [[goods.name, goods.unit, lotNo, cost].join(), quantity])),
    );
}

export async function purchasesAndPricesAgree({ books }: Branch, till: Till): Promise<void> {
  await beginGoodsReceiptReport(till, 'รับสินค้า', today(), { from: SUPPLIER });
  await addReport(till);
  // Purchases hold only what came from the supplier; the opening stock is left out.
  expect.soft(await amountsOf(till)).toMatchObject({ มูลค่านำเข้า: sum(books.purchases, lot => lot.cost * lot.quantity) });

  await beginReport(till, 'Sale Price Report', 'ราคาขาย');
  await addReport(till);
  // Rows without a running number are not prices.
  const units = byHeading(await exportReport(till)).filter(row => row['ลำดับ']);
  expect
    .soft(units.map(row => [row['รายการสินค้า'], row['หน่วยนับ'], Number(row['ลูกค้าทั่วไป'])]).sort())
    .toEqual(GOODS.map(({ name, unit, price }) => [name, unit, price]).sort());
}

/**
 * By default all five forms are compared; a caller may name fewer, as for the market.
 */
export async function registersAgree({ books }: Branch, till: Till, forms = [9, 10, 11, 12, 13]): Promise<void> {
  for (const form of forms) {
    await openRegister(till, form);
    await openMonth(till);
    // The column for the other party has its own heading in forms 9 and 12, and a common one in
    // the rest.
    const party = { 9: 'ผู้ขาย', 12: 'ผู้ใช้ยา' }[form] ?? 'ผู้ซื้อ';
    const lines = byHeading(await exportRegister(till)).map(row => [
      ...[row[party], row['ชื่อยา/สินค้า'], row['เลขที่/อักษร ของครั้งที่ผลิต']],
      Number(row['จำนวน/ปริมาณ']),
    ]);
    // Nothing is sorted here, so the register must also list its lines in the order of the books.
    expect.soft(lines, `register ${form}`).toEqual(registerOf(books, form));
  }
}

/** Forms 12 and 13 have no column for the lot. */
function registerOf(books: Books, form: number) {
  // Form 9 lists purchases, which name no buyer, so the supplier is put in that place and both
  // kinds of line have one shape.
  const lines = form === 9 ? books.purchases.map(lot => ({ ...lot, buyer: SUPPLIER })) : books.register(form);
  return lines.map(({ buyer, goods, lotNo, quantity }) => [
    buyer,
    labelOf(goods),
    form < 12 ? lotNo : undefined,
    quantity,
  ]);
}
