/*
 * Pins down which placeholders `interpolate` fills and which it leaves as written. Each row holds
 * its own title, the text, the values and the expected result.
 */
import { describe, expect, it } from 'vitest';
import { interpolate } from './interpolate';

describe('interpolate', () => {
  // The "$&" row holds because `interpolate` replaces through a function: given as a plain
  // replacement string, "$&" would put the placeholder itself back into the text.
  it.each([
    ['fills both notations', '{{name}} and {{ name }}', { name: 'A' }, 'A and A'],
    ['keeps a placeholder without a value', '{{ a }} {{ b }}', { a: undefined, b: null }, '{{ a }} {{ b }}'],
    ['takes 0 and the empty text as values', '[{{ a }}][{{ b }}]', { a: 0, b: '' }, '[0][]'],
    ['leaves two blanks inside the braces alone', '{{  a }}', { a: 1 }, '{{  a }}'],
    ['follows a path', '{{ a.b }}', { a: { b: 'x' } }, 'x'],
    ['finds a key with a dot in it', '{{ a.b }}', { 'a.b': 'x' }, 'x'],
    ['finds nothing inside a text', '{{ a.b }}', { a: 'text' }, '{{ a.b }}'],
    ['takes "$&" in a name as it stands', 'Item {{ name }}', { name: '$& 100' }, 'Item $& 100'],
  ])('%s', (_, text, values, result) => expect(interpolate(text, values)).toBe(result));

  // Here the second argument is missing altogether, which returns the text before any placeholder
  // is looked for.
  it('leaves the text alone without values', () => expect(interpolate('{{ a }}')).toBe('{{ a }}'));
});
