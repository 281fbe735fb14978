import { type Margin, type ReceiptPrintConfig, marginOf } from '../printing/print-config';
import { PIXELS_PER_MM } from '../printing/printout';

export const DEFAULT_RECEIPT_MARGIN: Margin = { top: 6, right: 6, bottom: 12, left: 6 };
export const DEFAULT_FONT_SCALE = 1;

export interface SlipLayout {
  /** 57 or 80 mm. */
  paperWidth: number;
  fontScale?: number;
  /** None on a preview. */
  margin?: Margin;
}

/** Pixels, but for the font size in points. */
export interface ReceiptSlipMetrics {
  defaultFontSize: number;
  /** What the print head reaches. */
  printableWidth: number;
  contentWidth: number;
  /** The inset on both sides: the right margin follows the left one. */
  contentMarginLeft: number;
  contentMarginTop: number;
  contentMarginBottom: number;
}

/** Millimetres that the margins must leave, or the amounts would run off the paper. */
const NARROWEST_CONTENT = 30;

export function slipLayout({ paper, fontScale, margin }: ReceiptPrintConfig): SlipLayout {
  return { paperWidth: Number(paper?.width) || 80, fontScale, margin: marginOf(margin, DEFAULT_RECEIPT_MARGIN) };
}

export function slipMetrics({ paperWidth, fontScale, margin }: SlipLayout): ReceiptSlipMetrics {
  const [printable, fontSize] = paperWidth < 80 ? [48, 8] : [72, 9];
  const inset = Math.min((margin?.left ?? 0) + 1, (printable - NARROWEST_CONTENT) / 2);
  return {
    defaultFontSize: fontSize * Math.max(Number(fontScale) || 0, DEFAULT_FONT_SCALE),
    printableWidth: printable * PIXELS_PER_MM,
    contentWidth: (printable - 2 * inset) * PIXELS_PER_MM,
    contentMarginLeft: inset * PIXELS_PER_MM,
    contentMarginTop: (margin?.top ?? 0) * PIXELS_PER_MM,
    contentMarginBottom: (margin?.bottom ?? 0) * PIXELS_PER_MM,
  };
}
