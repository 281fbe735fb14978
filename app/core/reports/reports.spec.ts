/*
 * Fills report models from literal records, as a stored report would be, and checks the counts and
 * texts they derive. The expected dates are in Thai time, seven hours ahead of the UTC input.
 */
import { expect, it } from 'vitest';
import { fillModel } from '../records';
import { DailyReport, GoodsReceiptDailyReport, InventoryDailyReport, ProductReport } from '.';

/**
 * 17:00 UTC on 30 November is midnight on 1 December in Thailand, so the two ends span exactly the
 * month of December there.
 */
const december = { start: '2024-11-30T17:00:00.000Z', end: '2024-12-31T16:59:59.999Z' };

it('counts the receipts of a day, without the cancelled ones', () => {
  const items = [{ quantity: 2 }, { quantity: 2.5 }];
  const receipts = [
    { status: 'paid', toName: 'สมชาย', items },
    { status: 'paid', toName: '-', items },
    { status: 'paid' },
    { status: 'canceled_and_return', toName: 'สมหญิง', items },
  ];
  const { numReceipts, numCustomers, numItems } = fillModel(new DailyReport(), { receipts });
  // Three receipts aren't cancelled. Only one of them has a buyer's name, since '-' and a missing
  // name don't count. Two of them hold 2 + 2.5 items each and the third has no list, which makes
  // 9.
  expect([numReceipts, numCustomers, numItems]).toEqual([3, 1, 9]);
});

it.each([
  [undefined, ' ทุกช่องทางการชำระ'],
  [['qrcode', 'cash'], ' เงินสด  พร้อมเพย์ '],
  [['cash', 'credit', 'qrcode', 'halfHalf'], ' ทุกช่องทางการชำระ'],
])('names the payment channels %j', (paymentChannel, text) => {
  // The second case is given in reverse to show that the table sets the order; its two spaces come
  // from the padding of both texts.
  expect(fillModel(new DailyReport(), { paymentChannel }).getPaymentChannel()).toBe(text);
});

it('has a title with its period', () => {
  const report = fillModel(new ProductReport(), { name: 'ยอดขาย', date: december });
  expect(report.getTitle()).toBe('ยอดขาย (01/12/2024 ถึง 31/12/2024)');
  expect(new ProductReport().getTitle()).toBe('UNKNOWN');
});

it('writes the same moment alike, however it was stored', () => {
  // An ISO text and an object with seconds since 1970 name the same moment here.
  const dates = [december.start, { seconds: Date.parse(december.start) / 1000 }, undefined];
  const texts = dates.map(date => fillModel(new InventoryDailyReport(), { date }).getDate());
  expect(texts).toEqual(['01/12/2024, 00:00', '01/12/2024, 00:00', 'UNKNOWN']);
});

it('names the supplier of a goods receipt report', () => {
  const from = { _id: 'contacts:1', name: 'บริษัทยา', fullAddress: 'กรุงเทพฯ' };
  // An empty text can stand where a party is expected and must read as no party.
  const report = fillModel(new GoodsReceiptDailyReport(), { from, to: '' });
  expect([report.getContactDetail(), report.getContactAddress()]).toEqual(['บริษัทยา', 'กรุงเทพฯ']);
  expect([report.getToDetail(), report.getToAddress()]).toEqual(['', '']);
});
