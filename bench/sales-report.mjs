// The sales of a busy month, in a real window: from the press on the form to the report, its first page and its last.
import { endOfMonth, getDaysInMonth, startOfMonth, subMonths } from 'date-fns';
import { makeShop, numbers } from './lib/shop.mjs';
import { load, ms, time } from './lib/tools.mjs';
import { openCounter, watched } from './lib/window.mjs';

const RECEIPTS = 9300;
const PORTION = 300;
const HOUR = 3_600_000;

/** Receipts of one to five lines, VAT included, with all the weight of the one that was really sold. */
function salesOf(month, model, items) {
  const next = numbers(2);
  // The line that was really sold lends its remaining fields to the made ones; what depends on the
  // product, the quantity and the price is replaced below.
  const [line] = model.items;
  const days = getDaysInMonth(month);
  return Array.from({ length: RECEIPTS }, (_, index) => {
    // The place in the month as a fraction of days. The whole part picks the day and the rest the
    // time between 8:00 and 20:00: in a month of 30 days, receipt 155 gets 0.5 and so 14:00 on the
    // first day.
    const day = (index / RECEIPTS) * days;
    const paidAt = new Date(+month + (Math.floor(day) * 24 + 8 + (day % 1) * 12) * HOUR).toISOString();
    // The number of lines goes round from 1 to 5, three on average, which makes 27,900 lines for
    // 9,300 receipts.
    const lines = Array.from({ length: 1 + (index % 5) }, () => {
      // Squaring the number favours the front of the list, so that some products sell far more
      // often than others: 0.5 becomes 0.25 and picks a product a quarter of the way down.
      const { _id, name, category, units } = items[Math.floor(next() ** 2 * items.length)];
      const [unit] = units;
      const { name: unitName, barcode, pricePerUnit, costPerUnit } = unit;
      const quantity = 1 + Math.floor(next() * 3);
      const total = pricePerUnit * quantity;
      // The whole quantity comes from one lot, and its unit is the sold one, so that the quantity
      // of the lot and that of the line agree without conversion.
      const useStocks = [{ ...line.useStocks[0], unitName, fromUnitName: unitName, quantity, costPerUnit }];
      const goods = { _id, name, displayName: name, category, unit, barcode, pricePerUnit, quantity, useStocks };
      // The price has the 7 % VAT in it, so the tax is taken out by division: a total of 107 is
      // 100 and 7 of VAT.
      return { ...line, ...goods, total, subtotal: total / 1.07, vat: total - total / 1.07 };
    });
    const grandTotal = lines.reduce((sum, { total }) => sum + total, 0);
    const subtotal = grandTotal / 1.07;
    // Only the VAT line at the foot of the bill is computed anew; the others stay those of the
    // model.
    const billPrices = model.billPrices.map(foot =>
      foot.slug === 'vat7' ? { ...foot, price: grandTotal - subtotal } : foot,
    );
    // Paid with the next full hundred: a bill of 230 gets 300 in cash and 70 in change, and one of
    // exactly 300 no change.
    const cash = Math.ceil(grandTotal / 100) * 100;
    // The time of payment is part of the id. Receipts lie more than two minutes apart, so no two
    // share one. The model's _rev is taken out, as it belongs to that record alone. Later spreads
    // win over earlier ones, so the model has to come first. The number is the UTC day and the
    // index, such as 250305-00000012.
    return {
      ...{ ...model, _rev: undefined, _id: `receipts:contacts:profile:${paidAt}`, paidAt, date: paidAt, items: lines },
      documentNo: `${paidAt.slice(2, 10).replaceAll('-', '')}-${String(index).padStart(8, '0')}`,
      ...{ hasVAT: true, billPrices, subtotal, grandTotal, cash, change: cash - grandTotal, paymentChannel: { cash } },
    };
  });
}

export default async function measure(row) {
  const shop = makeShop({ receipts: 0 });
  const bench = await openCounter(shop);
  const { till } = bench;
  // map() hands load() the index as a second argument too, which it ignores; a second parameter
  // there would be filled by this call.
  const [steps, counter, { until }] = await Promise.all(
    ['tests/reports/steps.ts', 'tests/pos/steps.ts', 'tests/support/until.ts'].map(load),
  );
  const within = (what, goal, taken) => row(what, `within ${ms(goal)}`, ms(taken), taken <= goal);

  try {
    // One sale goes through the window first, so that the made receipts have the shape of a record
    // that the program wrote itself.
    await counter.sell(till, [shop.items.find(({ status }) => status === 'public').units[0].barcode]);
    // Waits until the stock of the sale is settled as well, because a copy taken earlier would
    // lack what the settling adds to the record.
    const model = await until(
      async () => (await till.records('receipts:')).find(sale => sale.inventoryUpdatedAt),
      'the settled sale',
    );
    // Last month is over, so the model, sold just now, stays out of the report and the total is
    // that of the made receipts alone.
    const month = startOfMonth(subMonths(new Date(), 1));
    const sales = salesOf(month, model, shop.items);
    // Writes 31 portions of 300 receipts. The question after each keeps the next portion back
    // until the till has got its answer.
    for (let first = 0; first < RECEIPTS; first += PORTION) {
      await till.write(...sales.slice(first, first + PORTION));
      // A question to the server goes behind what the till has to send.
      await till.savanto.call('cloud', 'status', till.account);
    }
    // Adds up the unrounded totals and writes them as the report is expected to show them: 12345.5
    // becomes ฿12,345.50.
    const sum = sales.reduce((all, { grandTotal }) => all + grandTotal, 0);
    const expected = `฿${sum.toLocaleString('en', { minimumFractionDigits: 2 })}`;

    // The third entry is the label under which the report shows its total; the two reports use
    // different ones for the same sum.
    for (const [card, what, total] of [
      ['Sales Report', `a month's sales report (${RECEIPTS.toLocaleString('en')} receipts)`, 'ชำระด้วยเงินสด'],
      ['Product Sales Report', 'the same month by product', 'ราคาเฉพาะสินค้า'],
    ]) {
      await steps.beginReport(till, card, 'ทั้งเดือน', [month, endOfMonth(month)]);
      const sights = ['sv-report-view', 'sv-pdf-preview iframe', 'sv-pdf-preview iframe.whole'];
      const { times, still } = await watched(till, sights, () => till.click('#add-report'));
      const [made, firstPage, whole] = times;
      within(`${what}: made`, 10_000, made);
      within('its first page', 1000, firstPage - made);
      within('its whole PDF', 15_000, whole - made);
      within('the longest standstill of the window meanwhile', 200, still);
      await till.press('ปิด', 'sv-pdf-preview');
      await till.isGone('sv-pdf-preview');
      const shown = (await steps.figuresOf(till))[total];
      row('its total', expected, shown, shown === expected);
      let lines;
      const taken = await time(async () => (lines = (await steps.exportReport(till)).length - 1));
      // Has no goal and no verdict: the time and the number of rows are only told. The header
      // isn't counted among the rows.
      row(`its CSV file (${lines.toLocaleString('en')} rows)`, '', ms(taken));
    }
  } finally {
    await bench.close();
  }
}
