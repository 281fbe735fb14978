/*
 * Checks how loosely typed fields of a branch's record become the settings that are shown. One
 * part decides whose values count, the branch's or the main shop's; the others turn stored values
 * into complete groups, with a default wherever a value can't be used.
 */
import { describe, expect, it } from 'vitest';
import { POS_SETTINGS, RECEIPT_SETTINGS, calculationOf, effectiveRecord, optionsOf } from './branch-settings';

describe('what a branch is shown', () => {
  const mainShop = { _id: 'contacts:profile', hasVAT: true, includeVAT: false, posId: '' };
  const branch = { _id: 'contacts:b', includeVAT: true, posId: 'B-001', inventory: true };

  // Only the number 2 counts as the flag, so the text '2' still brings the main shop's values.
  // `inventory` remains because the main shop has no such field.
  it.each([undefined, 1, '2', true])('is the main shop’s, false and empty too, while its flag is %s', configFlag =>
    expect(effectiveRecord({ ...branch, configFlag }, mainShop)).toMatchObject({
      _id: 'contacts:b',
      hasVAT: true,
      includeVAT: false,
      posId: '',
      inventory: true,
    }),
  );

  it('is its own alone once it has saved', () =>
    expect(effectiveRecord({ ...branch, configFlag: 2 }, mainShop)).toEqual({ ...branch, configFlag: 2 }));
});

it('leaves a default only for its exact opposite, and takes no other fields', () => {
  const stored = {
    name: 'ร้านยา',
    displayPricePerUnit: null,
    displayCostPerUnit: false,
    disallowNegativeStockInventory: true,
    skipReportCustomer: 'true',
  };
  // null isn't the opposite of true, and the text 'true' isn't a boolean, so both fields keep
  // their defaults.
  expect(optionsOf(POS_SETTINGS, stored)).toEqual({
    displayPricePerUnit: true,
    displayCostPerUnit: false,
    disallowNegativeStockInventory: true,
    skipReportCustomer: false,
  });
});

it('trims texts and carries the bank account along', () =>
  expect(optionsOf(RECEIPT_SETTINGS, { posId: ' abc', qrName: null, accountNo: 12345, bankName: 'KTB ' })).toEqual({
    ...RECEIPT_SETTINGS,
    posId: 'abc',
    accountNo: '12345',
    bankName: 'KTB',
  }));

// Numbers from zero up mean satang, even as text; -1 and 'up' mean no rounding.
it.each([
  ['satang', [true, 'satang', 0, 2, '25']],
  ['roundUp', ['roundUp']],
  ['roundDown', ['roundDown']],
  ['', [undefined, null, false, '', -1, 'up']],
])('reads the rounding "%s" from %j', (rounding, stored) => {
  for (const thaiBahtCalculation of stored)
    expect(calculationOf({ thaiBahtCalculation }).thaiBahtCalculation).toBe(rounding);
});

// Only false itself switches includeVAT off, whereas hasVAT follows truthiness.
it.each([
  [{}, { hasVAT: false, includeVAT: true }],
  [
    { hasVAT: 1, includeVAT: null },
    { hasVAT: true, includeVAT: true },
  ],
  [
    { hasVAT: '', includeVAT: false },
    { hasVAT: false, includeVAT: false },
  ],
])('reads the VAT of %j', (stored, shown) => expect(calculationOf(stored)).toMatchObject(shown));
