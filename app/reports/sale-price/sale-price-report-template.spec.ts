/*
 * Checks the price list template through its two outputs: the CSV text and the text drawn into a
 * PDF. Both are fed the same unit and lot, whose values are picked for their edge cases.
 */
import { expect, it } from 'vitest';
import { drawnPdf } from '../../../tests/support/drawn-pdf';
import { fillModel } from '../../core/records';
import { SalePriceReport } from '../../core/reports';
import type { PriceRow } from '../../services/reports/sale-price';
import { SalePriceReportTemplate } from './sale-price-report-template';

const REPORT = fillModel(new SalePriceReport(), { name: 'March', date: new Date(2026, 2, 5, 9, 30) });
/**
 * The barcode has spaces to be trimmed, 1500.123456 must round to 1500.1235, and 0.1 + 0.2 must
 * not show its floating point tail. A price of 0 is printed, whereas an empty one stays empty.
 */
const UNIT: PriceRow = {
  ...{ type: 'item', displayName: 'Zinc, 15 mg', barcode: ' 0885 ', unitName: 'box', costPerUnit: 1200.5 },
  ...{ irregular_customer: 1500.123456, shopee: 0, lazada: '', line_man: 0.1 + 0.2 },
};
/**
 * A cost of 0 must come out as 0.0000 and not as a gap. The expiry date is a JSON string, as
 * opposed to a Date, and must still give the local day.
 */
const LOT: PriceRow = {
  ...{ type: 'inventory_stock', displayName: 'Zinc, 15 mg', lotNo: 'L1', quantity: 1234, costPerUnit: 0 },
  ...{ manufacturedDate: '', expiredDate: new Date(2027, 0, 9).toJSON(), irregular_customer: 1400 },
};

it('writes every field of every row into the file, and numbers the units only', async () => {
  const text = await new SalePriceReportTemplate(undefined, REPORT, [
    UNIT,
    LOT,
    { ...UNIT, barcode: null, costPerUnit: '' },
  ]).csvText();
  const [heading, ...lines] = text.split('\n');
  // Nine fixed columns and nine customer types.
  expect(heading.split(',')).toHaveLength(18);
  expect(lines).toEqual([
    '1,=""0885"",Zinc 15 mg,box,,,,1200.5000,,1500.1235,,,,0,,,,0.3',
    ',,,,L1,,9/1/2027,0.0000,1234,1400,,,,,,,,',
    '2,,Zinc 15 mg,box,,,,,,1500.1235,,,,0,,,,0.3',
  ]);
});

it('draws shop and title once, and the heading and the count of pages on every page', async () => {
  const rows = Array.from({ length: 50 }, () => [UNIT, LOT]).flat();
  const template = new SalePriceReportTemplate({ name: 'Sukjai', phoneNumber: '021' }, REPORT, rows);
  // A form feed ends each page, so the piece after the last one is empty and is dropped.
  const pages = (await drawnPdf([await template.describe()])).text().replace(/ +/g, ' ').split('\f').slice(0, -1);
  expect(pages[0]).toMatch(/Sukjai March.*05\/03\/2026, 09:30.*Tel: 021/s);
  expect(pages[0]).toMatch(/1 0885 Zinc, 15 mg box 1,200.5 - 1,500.1235 0 0.3\s+L1 9\/1\/27 0 1,234 1,400\n/);
  expect(pages.map(page => [page.includes('Sukjai'), page.includes('LINE MAN'), /Page.*/.exec(page)?.[0]])).toEqual([
    [true, true, 'Page 1 of 3'],
    [false, true, 'Page 2 of 3'],
    [false, true, 'Page 3 of 3'],
  ]);
});

it('leaves the costs empty for staff who may not see them', async () => {
  // The cost column stays in place but empty, so the later columns keep their positions.
  const text = await new SalePriceReportTemplate(undefined, REPORT, [UNIT], true).csvText();
  expect(text.split('\n')[1]).toBe('1,=""0885"",Zinc 15 mg,box,,,,,,1500.1235,,,,0,,,,0.3');
});
