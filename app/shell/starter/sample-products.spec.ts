/*
 * Feeds small hand-made rows to the builder of sample records and checks the records that come
 * out, picked by type. The rows meet the default seed categories, so their category names must be
 * in that list to count as known.
 */
import { describe, expect, it } from 'vitest';
import { sampleRecords } from './sample-products';

/**
 * A row that passes the checks; `changes` replaces whole fields. The blank after the category name
 * shows that names are compared trimmed.
 */
const row = (name: string, changes = {}) => ({
  name,
  pictureURL: 'AAAA',
  categories: ['ยาอันตราย '],
  units: [{ name: 'กล่อง', barcodes: ['8850000000017'] }],
  ...changes,
});
const ofType = (records: ReturnType<typeof sampleRecords>, type: string) =>
  records.filter(record => record.type === type);

describe('the records of the sample products', () => {
  it('skips rows without a picture or a known category, and keeps the others in their places', () => {
    const rows = [row('A'), row('B', { pictureURL: '' }), row('C', { categories: ['ของเล่น'] }), row('D'), row('E')];
    const records = sampleRecords(rows);
    // The last nine characters hold the row's position, so the dropped B and C leave a gap at 0001
    // and 0002.
    expect(ofType(records, 'item').map(({ _id }) => _id.slice(-9))).toEqual(['0000:0000', '0003:0000', '0004:0000']);
    // Every second row of the file has stock.
    expect(ofType(records, 'inventory_stock')).toHaveLength(2);
  });

  it('gives each unit its prices, with ids of their own', () => {
    const prices = [{ isDefault: true, pricePerUnit: 35 }, { name: 'สมาชิก', pricePerUnit: 0 }, {}];
    // The null unit gives nothing, and the unit without prices gets a single one of 80.
    const units = [{ name: 'แผง', prices }, null, { name: 'กล่อง' }];
    const records = ofType(sampleRecords([row('A', { units })]), 'item_price');
    expect(records.map(({ customerType, pricePerUnit }) => [customerType, pricePerUnit])).toEqual([
      ['irregular_customer', 35],
      ['regular_customer', 0],
      ['regular_customer', 100],
      ['irregular_customer', 80],
    ]);
    expect(new Set(records.map(({ _id }) => _id)).size).toBe(4);
  });
});
