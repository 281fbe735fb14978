/*
 * Checks the way from stored settings to form values and back as plain functions, with no form or
 * page drawn. Each case turns a config into values, pairs them with a list of devices and looks at
 * what would be saved.
 */
import { expect, it } from 'vitest';
import { portsWith, printersWith } from './device-lists';
import { labelConfigOf, printValuesOf, receiptConfigOf } from './print-form';

const office = { name: 'office', isDefault: true };
const slips = { name: 'slips', isDefault: false };

it('saves the defaults and the system’s printer for a till that has stored nothing', () => {
  const values = printValuesOf({}, {});
  // No name was stored, so the printer marked as default wins although the other is listed first.
  expect(labelConfigOf(values, [slips, office])).toMatchObject({
    printer: office,
    paper: { name: '100 x 50 mm', width: 100, height: 50 },
    fontSize: 6,
    margin: { top: 2, right: 5, bottom: 2, left: 5 },
    isPrintAfterPaid: false,
  });
  // With no default in the list the first printer is taken.
  expect(receiptConfigOf(values, [slips])).toMatchObject({
    printer: slips,
    paper: { width: 80, height: -1 },
    fontScale: 1,
    margin: { top: 6, right: 6, bottom: 12, left: 6 },
    numReceipts: 1,
    cashDrawerByUSB: false,
  });
  expect(receiptConfigOf(values, []).printer).toEqual({});
});

it.each([
  ['listed', slips, [office, slips], slips],
  ['unplugged', slips, [office], { ...slips, isNotFound: true }],
  ['plugged in again', { ...slips, isNotFound: true }, [office, slips], slips],
  ['not heard of yet', slips, undefined, slips],
])('keeps a stored printer that is %s', (_, printer, listed, saved) => {
  // The office printer is the default in these lists, so a stored name that got lost would show up
  // as office in the result.
  const values = printValuesOf({}, { printer });
  expect(receiptConfigOf(values, printersWith(listed, printer)).printer).toEqual(saved);
});

it('keeps a stored port that is not attached', () => {
  expect(portsWith([{ path: 'COM1' }], 'COM3')).toEqual([{ path: 'COM1' }, { path: 'COM3', isNotFound: true }]);
  expect(portsWith([{ path: 'COM1' }], 'COM1')).toEqual([{ path: 'COM1' }]);
});

it('saves an unknown paper as none, too many copies as one and an emptied margin as 0', () => {
  const values = printValuesOf({}, { paper: { name: 'A9' }, numReceipts: 5, margin: { top: 0, left: 30 } });
  // The bottom margin was not stored and is first filled with its default of 12; null is what an
  // emptied box leaves, and it must not bring the 12 back.
  const saved = receiptConfigOf({ ...values, receiptMargin: { ...values.receiptMargin, bottom: null } }, []);
  expect(saved).toMatchObject({ numReceipts: 1, margin: { top: 0, right: 6, bottom: 0, left: 30 } });
  expect(saved.paper).toEqual({});
});
