/*
 * Checks the layouts of the daily and the product sales reports with receipts that are rung up and
 * summed by the real accumulators. `sold` makes a receipt, `templates` sums the receipts into both
 * reports, and `linesOf` reads back the text that a section draws. The tests then look at the
 * table's cells, the drawn lines or the CSV text.
 */
import { expect, it } from 'vitest';
import type { StoredReceipt } from '../../../contracts/rules';
import { drawnPdf } from '../../../tests/support/drawn-pdf';
import { fillModel } from '../../core/records';
import { DailyReport, ProductReport } from '../../core/reports';
import type { Section } from '../../documents';
import { DailySums } from '../../services/reports/daily/daily-sums';
import { ProductSums } from '../../services/reports/product/product-sums';
import { rungUp, type Sale } from '../../testing/rung-up';
import { DailyReportTemplate } from '../daily/daily-report-template';
import { ProductReportTemplate } from '../product/product-report-template';

/**
 * The sale may bring its own `paidAt`, and `fields` are spread last, so they win over the prepared
 * receipt.
 */
const sold = (sale: Sale, fields: Partial<StoredReceipt> = {}): StoredReceipt => ({
  ...rungUp({ paidAt: new Date(2026, 2, 5, 9, 7), ...sale }).prepareReceipt('receipts:1'),
  documentNo: '260305-MAWDP2DI',
  ...fields,
});

/** The head holds the first receipt only, as that of a long report holds its first page. */
function templates(receipts: StoredReceipt[], customer = 'all', hidesCosts = false) {
  const [daily, products] = [new DailySums(), new ProductSums(() => true)];
  // Both accumulators get the same receipts, so the two reports describe the same sales.
  for (const receipt of receipts) for (const sums of [daily, products]) sums.add(receipt);
  // The totals cover all receipts although the head lists one. A template that counted the head's
  // list would print 1 receipt in place of 2.
  const head = fillModel(new DailyReport(), { ...daily.totals, customer, receipts: daily.receipts.slice(0, 1) });
  return {
    daily: new DailyReportTemplate(undefined, head, daily.receipts, hidesCosts),
    product: new ProductReportTemplate(
      undefined,
      fillModel(new ProductReport(), products.totals),
      products.rows('all'),
      hidesCosts,
    ),
  };
}

/**
 * Runs of white space shrink to one space, so that expectations don't depend on the gaps between
 * columns.
 */
const linesOf = async (section: Section) =>
  (await drawnPdf([section]))
    .text()
    .split('\n')
    .map(line => line.trim().replace(/\s+/g, ' '));

it('counts the receipts of all pages, and shows a loss and a single channel', async () => {
  // Each receipt sells 25 at 50, which is 1,250. The goods cost 1,750, hence the profit of -500 in
  // each row.
  const lines = [{ pricePerUnit: 50, quantity: 25 }];
  const { daily } = templates(
    [1, 2].map(paymentChannel => sold({ lines }, { paymentChannel })),
    'no_customer',
  );
  const section = await daily.describe();
  expect(section.table?.body).toMatchObject([
    { no: 1, date: '05/03/26, 09:07', payViaCash: '1,250.00', payViaCredit: '', vatPrice: '', profit: '-500' },
    { no: 2, payViaCash: '', payViaCredit: '1,250', discountPricePerUnit: '' },
  ]);
  // Line breaks and spaces are removed, so that a label and its figure match wherever the layout
  // parts them. The loss is 1,000 on a cost of 3,500, which is -28.5714%.
  const words = (await linesOf(section)).join('').replaceAll(' ', '');
  // 2,500 for goods that cost 3,500.
  for (const text of ['จำนวนใบเสร็จรับเงิน2', 'จำนวนลูกค้าที่ลงทะเบียน-', 'จำนวนสินค้า50', '(-28.5714%)-1,000.00'])
    expect(words).toContain(text);
});

it('keeps a row of long figures on one line, each of them whole', async () => {
  const unit = { name: 'กล่อง(100)', barcode: '8850000001014', costPerUnit: 1033.3333 };
  const name = 'Amoxicillin + Clavulanic acid 875/125 mg (สยามเภสัช)';
  const lines = [{ name, unit, pricePerUnit: 1299.5, discountPrice: 12.25, quantity: 11 }];
  const paid = { cash: 10000.25, credit: 1000.25, qrcode: 1000.25, halfHalf: 2000.25 };
  const { daily, product } = templates([sold({ lines, discount: '3.33%', vat: 'included', paid })]);
  for (const template of [daily, product]) {
    const section = await template.describe();
    // Names are taken out because they need not appear in full on the line; of the item's name
    // only the first word is checked below.
    const { itemName, unitName, ...figures } = section.table!.body[0];
    const row = (await linesOf(section)).find(line => line.includes(unit.barcode));
    for (const figure of Object.values(figures)) expect(row).toContain(String(figure));
    expect(row).toContain('Amoxicillin');
  }
});

// A price of 1000 and a cost of 777 leave a profit of 223, or 28.7% of the cost. These digits give
// away a cost or profit in either output.
it.each([true, false])('tells cost and profit unless they are hidden: %s', async hidesCosts => {
  const lines = [{ unit: { name: 'box', costPerUnit: 777 }, pricePerUnit: 1000, quantity: 1 }];
  for (const template of Object.values(templates([sold({ lines })], 'all', hidesCosts)))
    for (const text of [await template.csvText(), (await linesOf(await template.describe())).join()]) {
      // The price must show in both cases; otherwise an empty output would pass as one with hidden
      // costs.
      expect(text).toMatch(/1,?000/);
      expect(/777|223|28\.7/.test(text)).toBe(!hidesCosts);
    }
});
