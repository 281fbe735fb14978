import { countRepeats } from '../../core/utils';

export interface ScanReport {
  scanned: string;
  quantity: number;
}

const LONGEST_PLAIN_CODE = 13;
/** What codes on goods are made of. */
const CODE_TEXT = /^[\w .$/+%-]+$/;

/**
 * What a burst of characters stands for: one code, the same code scanned several times before the burst ended, or
 * a text that the scanner sends as decimal character codes.
 */
export function decodeScan(text: string, quantity: number): ScanReport {
  if (text.length <= LONGEST_PLAIN_CODE || isCaseCode(text)) return { scanned: text, quantity };
  for (const size of [13, 8]) {
    const repeat = text.length % size === 0 && Object.entries(countRepeats(text, size))[0];
    if (repeat) return { scanned: repeat[0], quantity: repeat[1] };
  }
  return { scanned: fromCharacterCodes(text) ?? text, quantity };
}

/** The GTIN-14 of a case: fourteen digits, of which the last checks the others. */
function isCaseCode(text: string): boolean {
  if (!/^\d{14}$/.test(text)) return false;
  return [...text].reduce((sum, digit, place) => sum + Number(digit) * (place % 2 ? 1 : 3), 0) % 10 === 0;
}

/** Nothing when the groups don't make a code's text: then the digits are the code itself. */
function fromCharacterCodes(text: string): string | undefined {
  const size = text.length % 3 === 0 ? 3 : 2;
  if (text.length % size !== 0) return undefined;
  const groups = text.match(new RegExp(`.{${size}}`, 'gs')) ?? [];
  if (size === 3 && !groups.every(group => group.startsWith('0'))) return undefined;
  if (!groups.every(group => /^\d+$/.test(group))) return undefined;
  const decoded = String.fromCharCode(...groups.map(Number));
  return CODE_TEXT.test(decoded) ? decoded : undefined;
}
