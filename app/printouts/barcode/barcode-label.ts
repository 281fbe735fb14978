/*
 * Turns an item and a choice of contents into the texts of a label, and lays those texts and the
 * bars out as positions on a given width and height. The wording is settled first, without any
 * sizes; the layout then stacks the lines, scales the stack to fit, and uses the caller's measure
 * to narrow texts that are too wide. Nothing is kept between calls, so the same input and measure
 * give the same drawing.
 */
import { toNumber } from '../../../contracts/rules';
import { barsOf } from '../codes/bars';
import type { Drawing, Measure } from '../sheets/drawing';

/** A label's size, and the sizes of its lines in units of `UNITS_ACROSS` to its width. */
export interface BarcodePaper {
  name?: string;
  /** As shown, such as "40mm". */
  width?: string;
  height?: string;
  /** Millimetres. */
  _width?: number;
  _height?: number;
  displayName?: { fontSize?: number };
  sku?: { fontSize?: number };
  pricePerUnit?: { fontSize?: number };
  barcode?: { fontSize?: number; height?: number };
  footerFontSize?: number;
}

/** One unit of a product. Dates are ready texts. */
export interface BarcodeItem {
  displayName?: string;
  unitName?: string;
  smallestUnitName?: string;
  unit?: { contains?: number | '' };
  pricePerUnit?: number | '' | null;
  sku?: string;
  weight?: number | string | null;
  weightUnit?: string;
  manufacturedDate?: string;
  expiredDate?: string;
  lotNo?: string | null;
}

type Detail = 'displayName' | 'unitName' | 'pricePerUnit' | 'barcode' | 'sku' | 'weight';
export type BarcodeContents = Partial<Record<Detail | 'manufactured_date' | 'expired_date' | 'lot_no', boolean>>;

export interface BarcodeLabel {
  barcode?: string | null;
  paper?: BarcodePaper;
  item?: BarcodeItem;
  itemContents?: BarcodeContents;
}

export interface DetailLines {
  name: string[];
  unit: string;
  price: string;
  /** One text, or two side by side. */
  dates: string[];
}

export interface BarcodeDrawing extends Drawing {
  /** False when the symbology can't write the code. */
  isValid: boolean;
}

/**
 * Letters on the first line of a name; what is left over goes to the second line uncut.
 */
const NAME_LINE = 24;
/** Thirteen digits with their quiet zones. */
const UNITS_ACROSS = 556;
const LINE_HEIGHT = 1.3;
/**
 * Millimetres kept free above and below the stack and on both sides of a text.
 */
const EDGE = 0.75;
const QUIET_ZONE = 2.5;
const letters = new Intl.Segmenter('th');

export function detailLines(item: BarcodeItem = {}, shown: BarcodeContents = {}): DetailLines {
  // Empty when the detail isn't chosen or its value is missing, so later steps can test the text
  // alone. A numeric 0 counts as missing too: neither a price nor a weight of 0 is shown.
  const pick = (flag: boolean | undefined, value: string | number | null | undefined) =>
    flag && value ? `${value}` : '';
  const [sku, weight] = [pick(shown.sku, item.sku), pick(shown.weight, item.weight)];
  const [unitName, smallest] = [pick(shown.unitName, item.unitName), pick(shown.unitName, item.smallestUnitName)];
  const contains = toNumber(item.unit?.contains);
  // A pack of 12 gives "*12เม็ด" and a pack of 1 gives "/เม็ด". Without a smallest unit this stays
  // empty.
  const per = smallest && (contains > 1 ? `*${contains}${smallest}` : `/${smallest}`);
  // A weight takes the place of the unit name: 500, "mg" and "*12เม็ด" make "500mg*12เม็ด". The
  // unit name choice then only decides whether the pack size follows.
  const pack = weight ? weight + (item.weightUnit ?? '') + per : unitName;
  const unit = [sku, pack && `(${pack})`].filter(Boolean).join(' ');

  // Counted in whole letters: a cut never parts a Thai consonant from its vowel or tone mark.
  const name = Array.from(letters.segment(pick(shown.displayName, item.displayName)), ({ segment }) => segment);
  // The lot goes in brackets behind the manufacturing date, which then loses its "MFD:". A lot
  // without that date stands alone, as "(L1)".
  const [made, lot] = [pick(shown.manufactured_date, item.manufacturedDate), pick(shown.lot_no, item.lotNo)];
  const expires = pick(shown.expired_date, item.expiredDate);
  return {
    name: [name.slice(0, NAME_LINE).join(''), unit ? '' : name.slice(NAME_LINE).join('')].filter(Boolean),
    unit,
    price: pick(shown.pricePerUnit, item.pricePerUnit) && `${toNumber(item.pricePerUnit).toFixed(2)}.-`,
    dates: [lot ? `${made}(${lot})` : made && `MFD:${made}`, expires && `EXP:${expires}`].filter(Boolean),
  };
}

/** The label's lines one under the other, each as large as the paper says and small enough to be whole. */
export function barcodeDrawing(label: BarcodeLabel, width: number, height: number, measure: Measure): BarcodeDrawing {
  const { paper = {} } = label;
  const code = label.barcode ?? '';
  // Asks for bars that leave both quiet zones free, 35 mm of a 40 mm label, but lets a long code
  // spread over the whole width.
  const bars = barsOf(code, width - 2 * QUIET_ZONE, width);
  const { name, unit, price, dates } = detailLines(label.item, label.itemContents);
  // A line without text takes no room, so the other lines move together and can be larger.
  const line = (texts: string[], size: number) => ({ texts, size, room: texts.some(Boolean) ? size * LINE_HEIGHT : 0 });
  // Unlike an empty text line, this row keeps its room when there are no bars.
  const barsRow = { texts: [], size: 0, room: paper.barcode?.height || 96 };
  const rows = [
    ...name.map(text => line([text], paper.displayName?.fontSize || 32)),
    line([unit], paper.sku?.fontSize || 32),
    line([price], paper.pricePerUnit?.fontSize || 64),
    barsRow,
    line([bars ? code : ''], paper.barcode?.fontSize || 32),
    line(dates, paper.footerFontSize || 28),
  ];
  const total = rows.reduce((sum, { room }) => sum + room, 0);
  // The tighter of width and height decides. A 40 by 30 label with just a writable code and
  // default sizes has a total of 96 + 41.6 = 137.6; the width gives 40 / 556 = 0.072 and the
  // height 28.5 / 137.6 = 0.207, so 0.072 is used.
  const scale = Math.min(width / UNITS_ACROSS, (height - 2 * EDGE) / total);
  const drawing: BarcodeDrawing = { isValid: !code || !!bars, texts: [] };
  // Centres the stack: in that example it is about 9.9 mm high and starts about 10 mm down.
  let top = (height - total * scale) / 2;
  for (const row of rows) {
    if (row === barsRow && bars)
      drawing.code = { ...bars, left: (width - bars.width) / 2, top, height: row.room * scale };
    const column = width / row.texts.length;
    // Texts side by side share one size, set by the widest. A name at 2.3 mm that measures 20
    // times its size has 38.5 mm of room, so it shrinks to about 1.9 mm.
    const size = Math.min(row.size * scale, ...row.texts.map(text => (column - 2 * EDGE) / measure(text)));
    // Taken from the planned size, not the shrunken one, so a narrowed text doesn't shift its
    // line.
    const y = top + row.size * scale;
    drawing.texts.push(
      ...row.texts.filter(Boolean).map((text, place) => ({ text, x: (place + 0.5) * column, y, size })),
    );
    top += row.room * scale;
  }
  return drawing;
}
