/*
 * Pins which sidebar entry an address marks, whatever query or deeper path follows, and how a
 * badge writes its count.
 */
import { expect, it } from 'vitest';
import { badgeText, entryOfAddress } from './entries';

it.each([
  ['/database/receipt', { slug: 'database', index: 6 }],
  ['/receipts?day=today', { slug: 'receipts', index: 5 }],
  ['/notifications', { slug: 'notifications', index: 0 }],
  ['/preload', { slug: 'pos', index: 1 }],
  ['/', { slug: 'pos', index: 1 }],
  ['/profile', undefined],
])('marks the entry of %s', (url, entry) => expect(entryOfAddress(url)).toEqual(entry));

// 99 is the last count shown exactly; zero and below show nothing.
it.each([
  [0, ''],
  [-1, ''],
  [99, '99'],
  [150, '99+'],
])('shows %i as "%s"', (count, text) => expect(badgeText(count)).toBe(text));
