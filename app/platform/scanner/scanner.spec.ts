/*
 * Tests the two halves of scan recognition apart: decodeScan gets finished texts, and
 * WedgeDetector gets single keys with made-up time stamps. The detector measures pace by those
 * stamps, while its closing silence is a timeout, which is why the burst tests use fake timers.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { decodeScan } from './scan-decoding';
import { WedgeDetector, scannedCharacter } from './wedge-detector';

const CODE = '8851234567893';

describe('what a burst stands for', () => {
  // The two rows of pairs from 65 up differ in the last digit only. Ending in 71, the weighted
  // digit sum is 168, so the pairs are decoded to letters; ending in 73 it is 170, a multiple of
  // ten, so the digits stay a case code.
  it.each([
    ['one code', CODE, { scanned: CODE, quantity: 1 }],
    ['the same code three times', CODE.repeat(3), { scanned: CODE, quantity: 3 }],
    ['a short code twice', '88512345'.repeat(2), { scanned: '88512345', quantity: 2 }],
    ['character codes in threes', '065066067068069', { scanned: 'ABCDE', quantity: 1 }],
    ['fifteen digits that are no character codes', '165066067068069', { scanned: '165066067068069', quantity: 1 }],
    ['character codes in pairs', '65666768697071', { scanned: 'ABCDEFG', quantity: 1 }],
    ["a case's 14 digits", '18851234567890', { scanned: '18851234567890', quantity: 1 }],
    ['a case whose pairs would read as letters', '65666768697073', { scanned: '65666768697073', quantity: 1 }],
    ['digits whose pairs would read as nonsense', '48854567893453', { scanned: '48854567893453', quantity: 1 }],
    ['two different codes', CODE + '8859876543210', { scanned: CODE + '8859876543210', quantity: 1 }],
    ['letters', 'ABCDEFGHIJKLMN', { scanned: 'ABCDEFGHIJKLMN', quantity: 1 }],
  ])('%s', (_, text, report) => expect(decodeScan(text, 1)).toEqual(report));
});

describe('the burst', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  function type(text: string, pace: number, end?: string): string[] {
    const found: string[] = [];
    const detector = new WedgeDetector({ found: code => found.push(code) });
    // Thirteen characters may span 650 ms. At a pace of 5 they span 60, at 70 they span 840, which
    // is too slow although no single gap exceeds PAUSE.
    [...text].forEach((key, index) => detector.press({ key, timeStamp: index * pace }));
    if (end) detector.press({ key: end, timeStamp: text.length * pace });
    vi.runAllTimers();
    return found;
  }

  it.each([
    ['ends with Enter', CODE, 5, 'Enter', [CODE]],
    ['ends with silence', CODE, 5, undefined, [CODE]],
    ['is no hand that types quickly', CODE, 70, 'Enter', []],
    ['is no PIN', '4821', 5, 'Enter', []],
  ])('%s', (_, text, pace, end, codes) => expect(type(text, pace, end)).toEqual(codes));

  // All the ending keys get the same time stamp, one pace after the last character, so the time
  // limit for suffixes is met in each row. What decides is whether a code was found and no other
  // key came since: F4 clears that, and the second Enter is refused.
  it.each([
    ['a scanner’s Enter', CODE, 5, [{ key: 'Enter' }], [true]],
    [
      'and the line feed behind it',
      CODE,
      5,
      [{ key: 'Enter' }, { key: 'j', code: 'KeyJ', ctrlKey: true }],
      [true, true],
    ],
    ['not the Enter of a hand', CODE, 70, [{ key: 'Enter' }], [false]],
    [
      'not the Enter after another key',
      CODE,
      5,
      [{ key: 'Enter' }, { key: 'F4' }, { key: 'Enter' }],
      [true, false, false],
    ],
  ])('claims %s', (_, text, pace, ends, claimed) => {
    const detector = new WedgeDetector({ found: () => {} });
    [...text].forEach((key, index) => detector.press({ key, timeStamp: index * pace }));
    expect(ends.map(key => detector.press({ ...key, timeStamp: text.length * pace }))).toEqual(claimed);
  });

  it('is no key that is held down', () => {
    const found: string[] = [];
    const detector = new WedgeDetector({ found: code => found.push(code) });
    // Thirty characters 33 ms apart would pass as a burst; they don't because each repeat empties
    // the collected text.
    for (let index = 0; index < 30; index++) detector.press({ key: '5', repeat: index > 0, timeStamp: index * 33 });
    vi.runAllTimers();
    expect(found).toEqual([]);
  });

  it('reads digits on a Thai keyboard', () => {
    // The code decides before the key does: the slash on Digit2 is read as 2.
    const keys = [
      { key: 'ๅ', code: 'Digit1' },
      { key: '/', code: 'Digit2' },
      { key: 'ฤ', code: 'KeyA', shiftKey: true },
      { key: 'Shift', code: 'ShiftLeft' },
    ];
    expect(keys.map(key => scannedCharacter({ ...key, timeStamp: 0 }))).toEqual(['1', '2', 'A', '']);
  });
});
