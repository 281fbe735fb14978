/** The part of a key event that tells a scanner from a hand. */
export interface WedgeKey {
  readonly key: string;
  readonly code?: string;
  readonly shiftKey?: boolean;
  readonly repeat?: boolean;
  readonly timeStamp: number;
}

// Scanners type a character every few milliseconds, the quickest hands one in about 60.
const MS_PER_CHARACTER = 50;
const MIN_LENGTH = 6;
/** No scanner pauses so long within a code. */
const PAUSE = 100;
const SUFFIXES = new Set(['Enter', 'Tab', 'Backspace']);

// What the keys of a scanner mean whatever the computer's keyboard language is: it presses keys, not letters.
const SIGNS: Record<string, string> = {
  Minus: '-_',
  Equal: '=+',
  BracketLeft: '[{',
  BracketRight: ']}',
  Backslash: '\\|',
  Semicolon: ';:',
  Quote: '\'"',
  Comma: ',<',
  Period: '.>',
  Slash: '/?',
  Backquote: '`~',
  Space: '  ',
};
const UPPER_DIGITS = ')!@#$%^&*(';

/** The character of a key as a scanner means it; none for Shift, arrows and the like. */
export function scannedCharacter({ key, code = '', shiftKey }: WedgeKey): string {
  const digit = /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1];
  if (digit) return shiftKey && code.startsWith('Digit') ? UPPER_DIGITS[Number(digit)] : digit;
  const letter = /^Key([A-Z])$/.exec(code)?.[1];
  if (letter) return shiftKey ? letter : letter.toLowerCase();
  return SIGNS[code]?.[shiftKey ? 1 : 0] ?? (key.length === 1 ? key : '');
}

/** Collects key presses and reports the bursts that only a scanner can type. It never holds a key back. */
export class WedgeDetector {
  private text = '';
  private first = 0;
  private last = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly found: (code: string) => void) {}

  press(key: WedgeKey): void {
    if (key.repeat) return this.reset();
    if (SUFFIXES.has(key.key)) return this.finish();
    const character = scannedCharacter(key);
    if (!character) return;
    if (this.text && key.timeStamp - this.last > PAUSE) this.finish();
    if (!this.text) this.first = key.timeStamp;
    this.text += character;
    this.last = key.timeStamp;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.finish(), PAUSE);
  }

  reset(): void {
    clearTimeout(this.timer);
    this.text = '';
  }

  private finish(): void {
    const { text, first, last } = this;
    this.reset();
    if (text.length >= MIN_LENGTH && last - first <= text.length * MS_PER_CHARACTER) this.found(text);
  }
}
