/*
 * Turns one product into a list of placed texts, a bar code and an optional coloured band for a
 * price tag. priceTagDrawing first reserves the lower part for the code and the detail rows, then
 * sets name, price and unit above them. Lengths are millimetres, converted from screen pixels by
 * PX. The caller supplies measure, the width of a text at size 1, from which wrapping and
 * shrinking are worked out.
 */
import { toNumber } from '../../../contracts/rules';
import { barsOf, type Drawing, type DrawnText, type Measure } from '../../printouts';
import type { PriceTagSize } from './price-tag-papers';
import type { PriceTagItem } from './shelf-goods';

export type TagPart =
  | 'sku'
  | 'weight'
  | 'manufactured_date'
  | 'expired_date'
  | 'lot_no'
  | 'shelf'
  | 'rows'
  | 'printed_date'
  | 'border'
  | 'background';

/** Name, unit, price and barcode are on every tag. */
export type TagContents = Partial<Record<TagPart, boolean>>;

/** The tag is laid out in the pixels of a screen, 96 to the inch. */
const PX = 25.4 / 96;
const EDGE = 4 * PX;
const NAME = { size: 15 * PX, line: 17 * PX };
const DETAIL = { size: 9 * PX, line: 11 * PX };
const UNIT_SIZE = 12 * PX;
const PRICE_LINE = 26 * PX;
const CODE_TEXT = 9 * PX;
/**
 * Thai puts no spaces between words, so line breaks need a word segmenter. The one below goes by
 * whole characters as read, which keeps vowel and tone marks on their consonant.
 */
const words = new Intl.Segmenter('th', { granularity: 'word' });
const letters = new Intl.Segmenter('th');

export function priceParts(price: unknown): [whole: string, decimals: string] {
  const text = Math.max(toNumber(price), 0).toLocaleString('en-US', {
    minimumFractionDigits: 2,
    maximumFractionDigits: 2,
  });
  // Exactly two decimals make the last three characters the point and the decimals: 1234.5 becomes
  // "1,234" and ".50". A negative price counts as 0.
  return [text.slice(0, -3), text.slice(-3)];
}

/** What follows the unit's name: "/500mgx10เม็ด" for a strip of ten. */
export function weightText({ smallestUnit, unit, unitName }: PriceTagItem): string {
  if (!smallestUnit?.weight) return '';
  const { weight, weightUnit = '', name = '' } = smallestUnit;
  // The count appears only with a weight unit and more than one piece: the same 500mg strip
  // holding 1 gives just "/500mg".
  const count = weightUnit && toNumber(unit.contains) > 1 ? `x${unit.contains}${name}` : '';
  return `${unitName ? '/' : ''}${weight}${weightUnit}${count}`;
}

/** Broken between words; a word that is wider than the line, between letters. */
export function wrapped(text: string, fits: (line: string) => boolean): string[] {
  const pieces = Array.from(words.segment(text)).flatMap(({ segment }) =>
    fits(segment) ? segment : Array.from(letters.segment(segment), letter => letter.segment),
  );
  const lines = [''];
  for (const piece of pieces) {
    // Trimmed before measuring, so a space at the end of a line does not push a word to the next.
    if (fits((lines.at(-1) + piece).trim())) lines[lines.length - 1] += piece;
    else lines.push(piece);
  }
  // Drops the empty first line that stays behind when even the first piece is too wide; an empty
  // text gives no lines.
  return lines.map(line => line.trim()).filter(Boolean);
}

function detailRows(item: PriceTagItem, { prefix }: PriceTagSize, shown: TagContents): string[][] {
  const part = (name: TagPart, text: string, before = '') => (shown[name] && text ? (prefix ? before : '') + text : '');
  const place = [part('shelf', item.shelf), part('rows', item.rows)].filter(Boolean).join(' ');
  // Blank parts keep their place, because the drawing reads each row as left, middle and last. A
  // row goes only when all three are blank.
  return [
    [part('sku', item.sku), part('lot_no', item.lotNo), part('printed_date', item.printedDate)],
    [part('expired_date', item.expiredDate, 'EXP:'), part('manufactured_date', item.manufacturedDate, 'MFG:'), place],
  ].filter(row => row.some(Boolean));
}

/** From the bottom up: barcode, details, and what is left for the name and the price. No figure is ever cut short. */
export function priceTagDrawing(item: PriceTagItem, size: PriceTagSize, shown: TagContents, measure: Measure): Drawing {
  const { width, height } = size;
  const room = width - 2 * EDGE;
  const rows = detailRows(item, size, shown);
  const codeTop = height - 1.33 * height * PX;
  // Each detail row lowers this by 11 pixels: a tag 35 mm high has its code area from 22.68 mm, so
  // the band is 22.68 mm high without rows and 16.86 mm with two.
  const bandHeight = codeTop - rows.length * DETAIL.line;
  // Shrinks a text to its space but never enlarges it: measure 10 within 20 mm allows size 2. The
  // 1 keeps a zero measure out of the division.
  const fitted = (text: string, wanted: number, within: number) => Math.min(wanted, within / (measure(text) || 1));

  // A third line and what follows are left out.
  const name = wrapped(item.name, line => measure(line) * NAME.size <= room).slice(0, 2);
  const texts = name.map((text, line): DrawnText => {
    return { text, x: EDGE, y: PX + (line + 1) * NAME.line, size: NAME.size, anchor: 'start' };
  });

  const [whole, decimals] = priceParts(item.pricePerUnit);
  const y = bandHeight - PRICE_LINE / 6;
  let right = width - EDGE;
  // Set from right to left: each part ends where the one before it begins, so the order of this
  // list matters. Afterwards right marks the left end of the price.
  for (const part of [
    { text: decimals, y, size: 18 * PX, isBold: true },
    { text: whole, y, size: 24 * PX, isBold: true },
    { text: '฿', y: y - 6 * PX, size: 15 * PX, isBold: false },
  ]) {
    texts.push({ ...part, x: right, anchor: 'end', isItalic: true });
    right -= measure(part.text, part.isBold) * part.size;
  }
  const unit = item.unitName + (shown.weight ? weightText(item) : '');
  // The unit shares the price's line and shrinks to what is left, less the edge and an equally
  // wide gap before the price.
  texts.push({ text: unit, x: EDGE, y, size: fitted(unit, UNIT_SIZE, right - 2 * EDGE), anchor: 'start' });

  rows.forEach((row, index) => {
    const y = bandHeight + (index + 1) * DETAIL.line - 1.5 * PX;
    const [left, middle, last] = row;
    // A middle text leaves each a third; otherwise two texts take half each and a single one the
    // full room. On an 80 mm tag that is 25.96, 38.94 or 77.88 mm. detailRows drops blank rows, so
    // the divisor is not 0.
    const side = middle ? room / 3 : room / [left, last].filter(Boolean).length;
    texts.push(
      { text: left, x: EDGE, y, size: fitted(left, DETAIL.size, side - PX), anchor: 'start' },
      { text: middle, x: width / 2, y, size: fitted(middle, DETAIL.size, room / 3 - PX) },
      { text: last, x: width - EDGE, y, size: fitted(last, DETAIL.size, side - PX), anchor: 'end' },
    );
  });

  // A scanner needs white on both sides of the bars, also before the next tag's border.
  const bars = barsOf(item.barcode, 0.8 * width, 0.9 * width);
  // The 10 pixels are 4 above the bars, 2 between bars and number, and 4 below the number.
  const barsHeight = height - codeTop - CODE_TEXT - 10 * PX;
  // A barcode that yields no bars leaves out its number too, and the rest of the tag is still
  // drawn.
  if (bars)
    texts.push({ text: item.barcode, x: width / 2, y: height - EDGE, size: fitted(item.barcode, CODE_TEXT, room) });
  return {
    band: shown.background ? { height: bandHeight, color: '#ff0' } : undefined,
    hasBorder: shown.border,
    code: bars && { ...bars, left: (width - bars.width) / 2, top: codeTop + 4 * PX, height: barsHeight },
    texts: texts.filter(({ text }) => text),
  };
}
