export type KeypadKey = '0' | '1' | '2' | '3' | '4' | '5' | '6' | '7' | '8' | '9' | 'dot' | 'backspace';

type PressedKey = Partial<Pick<KeyboardEvent, 'key' | 'keyCode' | 'ctrlKey' | 'metaKey' | 'altKey'>>;

const PERIOD = 190;
/** The key codes of the zero in the digit row and on the numeric pad. */
const ZEROS = [48, 96];

/**
 * The keypad's key for a key of the keyboard. The digit row counts whatever the layout prints on it: the Thai one has
 * letters and signs there.
 */
export function keypadKey({ key = '', keyCode = 0, ctrlKey, metaKey, altKey }: PressedKey): KeypadKey | undefined {
  if (ctrlKey || metaKey || altKey || key === ' ') return undefined;
  if (key === 'Backspace') return 'backspace';
  if (/^\d$/.test(key)) return key as KeypadKey;
  if (key === '.' || keyCode === PERIOD) return 'dot';
  const zero = ZEROS.find(code => keyCode >= code && keyCode <= code + 9);
  return zero === undefined ? undefined : (String(keyCode - zero) as KeypadKey);
}

/** The typed text after one more key; nothing when the fraction has no room for another digit. */
export function textAfter(text: string, key: KeypadKey, maxDecimals = Infinity): string | undefined {
  if (key === 'backspace') return text.slice(0, -1);
  const fraction = text.split('.').at(1);
  if (key === 'dot') return fraction === undefined ? `${text || '0'}.` : text;
  if (fraction !== undefined && fraction.length >= maxDecimals) return undefined;
  if (text === '0') return key;
  return (text === '.' ? '0.' : text) + key;
}

/** Never negative; 0 for what is no number. */
export function typedValue(text: string): number {
  return Math.max(Number.parseFloat(text) || 0, 0);
}
