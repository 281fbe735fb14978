/**
 * The digit of a key, whatever the keyboard's language is: with Thai switched on, the key "4" types a letter.
 */
export function digitOfKey({ key, code, shiftKey }: Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey'>): string {
  if (/^\d$/.test(key)) return key;
  return (!shiftKey && key.length === 1 && /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1]) || '';
}
