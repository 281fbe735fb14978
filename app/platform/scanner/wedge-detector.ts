/** The part of a key event that tells a scanner from a hand. */
export interface WedgeKey {
  readonly key: string;
  readonly code?: string;
  readonly shiftKey?: boolean;
  readonly ctrlKey?: boolean;
  readonly repeat?: boolean;
  readonly timeStamp: number;
}

// Scanners type a character every few milliseconds, the quickest hands one in about 60.
const MS_PER_CHARACTER = 50;
const MIN_LENGTH = 6;
/** No scanner pauses so long within a code. */
export const PAUSE = 100;
/** Some scanners are slow with their Enter, and some send a line feed behind it. */
const SUFFIX_TIME = 200;
const SUFFIXES = new Set(['Enter', 'Tab', 'Backspace']);
/** Line feed and carriage return, as a scanner in its plain-text mode types them. */
const CONTROL_SUFFIXES = new Set(['KeyJ', 'KeyM']);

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
export function scannedCharacter({ key, code = '', shiftKey, ctrlKey }: WedgeKey): string {
  if (ctrlKey) return '';
  const digit = /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1];
  if (digit) return shiftKey && code.startsWith('Digit') ? UPPER_DIGITS[Number(digit)] : digit;
  const letter = /^Key([A-Z])$/.exec(code)?.[1];
  if (letter) return shiftKey ? letter : letter.toLowerCase();
  return SIGNS[code]?.[shiftKey ? 1 : 0] ?? (key.length === 1 ? key : '');
}

export interface BurstListener {
  /** Comes before the first key of every run of keys, a hand's too: nobody knows yet whose it is. */
  begins?(): void;
  found(code: string): void;
}

/** Collects key presses and reports the bursts that only a scanner can type. It never holds a character back. */
export class WedgeDetector {
  private text = '';
  private first = 0;
  private last = -Infinity;
  private hasFound = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly listener: BurstListener) {}

  /** True when the key is the one with which a scanner ends its code. */
  press(key: WedgeKey): boolean {
    if (key.repeat) {
      this.reset();
      return false;
    }
    if (SUFFIXES.has(key.key) || (key.ctrlKey && CONTROL_SUFFIXES.has(key.code ?? ''))) {
      this.finish();
      return this.hasFound && key.timeStamp - this.last <= SUFFIX_TIME;
    }
    const character = scannedCharacter(key);
    if (character) this.add(character, key.timeStamp);
    else this.hasFound = false;
    return false;
  }

  /** Whether the key comes sooner after a character than a hand could aim it. */
  isHasty(key: WedgeKey): boolean {
    return key.timeStamp - this.last < MS_PER_CHARACTER;
  }

  isBurst(): boolean {
    return this.text.length >= MIN_LENGTH && this.last - this.first <= this.text.length * MS_PER_CHARACTER;
  }

  reset(): void {
    clearTimeout(this.timer);
    this.text = '';
  }

  private add(character: string, time: number): void {
    if (time - this.last > PAUSE) this.finish();
    if (!this.text) {
      this.first = time;
      this.listener.begins?.();
    }
    this.hasFound = false;
    this.text += character;
    this.last = time;
    clearTimeout(this.timer);
    // Only a whole code is ended by silence: a busy computer may hand the rest of a burst over late.
    if (this.isBurst()) this.timer = setTimeout(() => this.finish(), PAUSE);
  }

  private finish(): void {
    const code = this.isBurst() && this.text;
    this.reset();
    if (!code) return;
    this.hasFound = true;
    this.listener.found(code);
  }
}
