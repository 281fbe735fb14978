import JsBarcode from 'jsbarcode';
import { PRINTER_DOT } from '../printing/printout';

/** A barcode in millimetres, from its own left edge. */
export interface Bars {
  width: number;
  bars: { x: number; width: number }[];
}

/** A thermal printer can't draw a narrower bar so that a scanner reads it. */
const FEWEST_DOTS = 2;
const MOST_DOTS = 4;

/**
 * The bars of a code, on whole printer dots and as wide as `wanted` allows. A long code takes more, up to `widest`,
 * before its bars get too thin. Nothing when CODE128 can't write the code.
 */
export function barsOf(code: string, wanted: number, widest = wanted): Bars | undefined {
  const bits = bitsOf(code);
  if (!bits) return undefined;
  const dots = Math.min(MOST_DOTS, Math.max(FEWEST_DOTS, Math.floor(wanted / PRINTER_DOT / bits.length)));
  const module = Math.min(dots * PRINTER_DOT, widest / bits.length);
  // A little inside the dots, or the printer's driver blackens their neighbours too.
  const inset = PRINTER_DOT / 10;
  const bars = [...bits.matchAll(/1+/g)].map(bar => ({
    x: bar.index * module + inset,
    width: bar[0].length * module - 2 * inset,
  }));
  return { width: bits.length * module, bars };
}

export function barsPath({ bars }: Bars, left: number, top: number, height: number): string {
  return bars
    .map(({ x, width }) => `M${(left + x).toFixed(3)} ${top}h${width.toFixed(3)}v${height}h-${width.toFixed(3)}z`)
    .join('');
}

function bitsOf(code: string): string {
  const drawn: { encodings?: { data: string }[] } = {};
  // With `valid` the library reports a code that it can't write, and doesn't throw.
  if (code) JsBarcode(drawn, code, { format: 'CODE128', flat: true, valid: () => undefined });
  return (drawn.encodings ?? []).map(part => part.data).join('');
}
