/** What goes to a printer as one job. */
export interface Printout {
  /** The job's name in the print queue. */
  name: string;
  styles: string;
  markup: string;
  /** Millimetres; the height -1 is a roll, cut where the printout ends. */
  width: number;
  height: number;
}

export type PrintOutcome =
  | { ok: true }
  /** `detail` is the print system's own complaint, when it gave one. */
  | { ok: false; reason: 'no-printer' | 'failed'; detail: string };

/** The first name is the print page's, the second that of the pages; the last face has µ and ½. */
export const PRINT_FONTS = "NotoSansThaiLooped, 'Noto Sans Thai Looped', 'Noto Sans', sans-serif";

export const PIXELS_PER_MM = 3.7795;

/** One dot of a thermal printer (203 dpi), in millimetres. */
export const PRINTER_DOT = 25.4 / 203;
