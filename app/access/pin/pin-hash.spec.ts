/*
 * Checks stored PINs with the real key derivation: first the properties of fresh hashes, then a
 * table of entries against stored values.
 */
import { describe, expect, it } from 'vitest';
import { hashPin, isPlainPin, verifyPin } from './pin-hash';

describe('stored PINs', () => {
  it('are salted hashes that only their own digits open', async () => {
    // The same digits are hashed twice: the fresh salts must make the two strings differ, and yet
    // both must open.
    const [stored, again] = await Promise.all([hashPin('4821'), hashPin('4821')]);
    expect(stored).not.toBe(again);
    expect(stored).not.toContain('4821');
    expect(isPlainPin(stored)).toBe(false);
    expect(await Promise.all([verifyPin('4821', stored), verifyPin('4821', again)])).toEqual([true, true]);
    expect(await verifyPin('4822', stored)).toBe(false);
  });

  // Each row holds a title, the entry, the stored value and the result. Malformed hashes must
  // resolve to false and not reject: "x" fails the test of the rounds, "***" makes atob throw.
  it.each([
    ['plain digits from earlier days', '4821', '4821', true],
    ['other digits', '4822', '4821', false],
    ['no stored PIN', '4821', '', false],
    ['an empty entry against no stored PIN', '', '', false],
    ['a short entry', '482', '4821', false],
    ['a text that is no hash', '4821', 'pbkdf2-sha256$x$y$z', false],
    ['a hash with broken parts', '4821', 'pbkdf2-sha256$1000$***$***', false],
    ['an absent PIN', '4821', undefined, false],
  ])('%s', async (_, digits, stored, opens) => expect(await verifyPin(digits, stored)).toBe(opens));
});
