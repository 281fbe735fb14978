/*
 * Builds payment texts and parses them back, so the account and the sum are compared as a payer's
 * app would read them. A second test covers the ready-made code and ids that give no text.
 */
import { parse } from 'promptparse';
import { expect, it } from 'vitest';
import { paymentQRText } from './prompt-pay';

// The binary value of 1.005 lies slightly below it, so plain rounding to two places could give
// 1.00; the row expects 1.01.
it.each([
  ['a phone number as the settings store it', '081-2345678', 150.25, '01', '0066812345678', '150.25'],
  ['no amount', '0812345678', 0, '01', '0066812345678', undefined],
  ['half a satang', '+66 81 234 5678', 1.005, '01', '0066812345678', '1.01'],
  ['a tax id', '0-1055-61234-56-7', 20, '02', '0105561234567', '20.00'],
])('asks for the right sum on the right account: %s', (_, qrCode, amount, kind, account, sum) => {
  const code = parse(paymentQRText({ qrCode }, amount), true);
  expect([code?.getTagValue('29', kind), code?.getTagValue('54')]).toEqual([account, sum]);
});

it('takes a bank’s own code as it is, and makes none for an id that can’t be one', () => {
  expect(paymentQRText({ qrCode: '081-2345678', rawQRCode: 'BANK' }, 20)).toBe('BANK');
  expect(paymentQRText({ qrCode: '081-234' }, 20)).toBe('');
  expect(paymentQRText({}, 20)).toBe('');
});
