/*
 * Checks amounts in Thai words at the edges of the rules (zeros, ones, twenties, the upper limit,
 * a negative) and the moving of tone marks for print.
 */
import { expect, it } from 'vitest';
import { ThaiBahtText, ThaiGlyphFix } from '.';

it.each([
  [0, 'ศูนย์บาทถ้วน'],
  [21, 'ยี่สิบเอ็ดบาทถ้วน'],
  [101, 'หนึ่งร้อยหนึ่งบาทถ้วน'],
  [111, 'หนึ่งร้อยสิบเอ็ดบาทถ้วน'],
  [120_021, 'หนึ่งแสนสองหมื่นยี่สิบเอ็ดบาทถ้วน'],
  [1_000_000, 'หนึ่งล้านบาทถ้วน'],
  [0.05, 'ศูนย์บาท ห้าสตางค์'],
  [1.5, 'หนึ่งบาท ห้าสิบสตางค์'],
  [10.01, 'สิบบาท หนึ่งสตางค์'],
  [246.1, 'สองร้อยสี่สิบหกบาท สิบสตางค์'],
  [7.11, 'เจ็ดบาท สิบเอ็ดสตางค์'],
  [94.9905, 'เก้าสิบสี่บาท เก้าสิบเก้าสตางค์'],
  [999_999.99, 'เก้าแสนเก้าหมื่นเก้าพันเก้าร้อยเก้าสิบเก้าบาท เก้าสิบเก้าสตางค์'],
  [1_000_000.01, ''],
  [-20, 'ลบยี่สิบบาทถ้วน'],
])('writes %d baht in words', (amount, words) => {
  // 94.9905 loses its fraction of a satang, and 1,000,000.01 is above the limit and gives an empty
  // text.
  expect(ThaiBahtText.convertFullMoney(amount)).toBe(words);
});

it('lowers tone marks where no vowel needs the room', () => {
  expect(ThaiGlyphFix.fix('ก่อน')).toBe('ก\uf70aอน');
  expect(['น้ำ', 'ที่', ''].map(text => ThaiGlyphFix.fix(text))).toEqual(['น้ำ', 'ที่', '']);
  // Switched off, or given a number, fix returns its input unchanged.
  expect([ThaiGlyphFix.fix('ก่อน', false), ThaiGlyphFix.fix(5)]).toEqual(['ก่อน', 5]);
});
