import type { Sheet } from '../sheets/drawing';
import { type BarcodeLabel, barcodeDrawing } from './barcode-label';

/** One row of labels to a page; millimetres. */
export interface SheetLayout {
  column: number | string;
  width: number | string;
  height: number | string;
}

/** Between two labels of the paper. */
export const LABEL_GAP = 4;
/** Around each slot that is printed into. */
const SLOT_GAP = 3;
/** Thirteen digits in bars that a scanner can read need 30.8 mm. */
const NARROWEST_SLOT = 32;

/** Writing it fails when a code can't be written: nobody wants blank labels. */
export function barcodeSheet(labels: readonly BarcodeLabel[], copies: number, layout: SheetLayout): Sheet {
  const [columns, width, height] = [Number(layout.column), Number(layout.width), Number(layout.height)];
  const slot = (width - SLOT_GAP * (columns + 1)) / columns;
  const wholeLabel = (width - LABEL_GAP * (columns - 1)) / columns;
  const isNarrow = Math.min(slot, wholeLabel) <= NARROWEST_SLOT;
  const [first, cellWidth, gap] = isNarrow ? [0, wholeLabel, LABEL_GAP] : [SLOT_GAP, slot, SLOT_GAP];
  return {
    page: { width, height },
    cell: { width: cellWidth, height },
    places: Array.from({ length: columns }, (_, column) => ({ x: first + column * (cellWidth + gap), y: 0 })),
    copies,
    labels: labels.map(label => measure => {
      const drawing = barcodeDrawing(label, cellWidth, height, measure);
      if (!drawing.isValid) throw new Error(`"${label.barcode}" can't be written as a barcode.`);
      return drawing;
    }),
  };
}
