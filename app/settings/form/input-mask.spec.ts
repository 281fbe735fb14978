/*
 * Checks conform against one ten-digit mask: surplus digits, letters and a trailing dash must drop
 * out.
 */
import { expect, it } from 'vitest';
import { conform } from './input-mask';

it.each([
  ['0812345678', '081-2345678'],
  ['081 234-5678 9', '081-2345678'],
  ['a08b', '08'],
  ['081-', '081'],
  ['0812', '081-2'],
  ['', ''],
])('holds "%s" as "%s"', (typed, held) => expect(conform(typed, '###-#######')).toBe(held));
