import PDFDocument from 'pdfkit';
import { PRINTER_DOT } from '../printing/printout';
import { type BarcodeLabel, barcodeDrawing } from './barcode-label';

/** One row of labels to a page; millimetres. */
export interface SheetLayout {
  column: number | string;
  width: number | string;
  height: number | string;
}

/** TrueType files: the Thai face, and the one for the signs that it lacks. */
export type SheetFonts = Record<'thai' | 'signs', Uint8Array>;

const GAP = 3;
const POINTS_PER_MM = 72 / 25.4;
const RUNS = /([ -~\u0e00-\u0e7f]+)|[^ -~\u0e00-\u0e7f]+/g;

/** The labels as vectors, the copies of each side by side. Rejects when a code can't be written: nobody wants blank labels. */
export async function barcodeSheet(
  labels: readonly BarcodeLabel[],
  copies: number,
  layout: SheetLayout,
  fonts: SheetFonts,
): Promise<Blob> {
  const [columns, width, height] = [Number(layout.column), Number(layout.width), Number(layout.height)];
  const slotWidth = (width - GAP * (columns + 1)) / columns;
  const size = [width * POINTS_PER_MM, height * POINTS_PER_MM];
  const doc = new PDFDocument({ size, margin: 0, font: fonts.thai as never });
  const chunks: BlobPart[] = [];
  doc.on('data', (chunk: BlobPart) => chunks.push(chunk));
  const written = new Promise((done, failed) => doc.on('end', done).on('error', failed));
  doc.registerFont('thai', fonts.thai).registerFont('signs', fonts.signs);

  const runsOf = (text: string) =>
    Array.from(text.matchAll(RUNS), ([run, isThai]) => {
      const font = isThai ? 'thai' : 'signs';
      return { run, font, width: doc.font(font, 1).widthOfString(run) };
    });
  const measure = (text: string) => runsOf(text).reduce((sum, run) => sum + run.width, 0);

  let placed = 0;
  for (const label of labels) {
    const { isValid, code, texts } = barcodeDrawing(label, slotWidth, height, measure);
    if (!isValid) throw new Error(`"${label.barcode}" can't be written as a barcode.`);
    for (let copy = 0; copy < copies; copy++, placed++) {
      if (placed && placed % columns === 0) doc.addPage();
      const left = GAP + (placed % columns) * (slotWidth + GAP);
      doc.save().scale(POINTS_PER_MM);
      if (code) {
        const start = Math.round((left + code.left) / PRINTER_DOT) * PRINTER_DOT;
        for (const bar of code.bars) doc.rect(start + bar.x, code.top, bar.width, code.height);
        doc.fill('black');
      }
      for (const { text, x, y, size } of texts) {
        let pen = left + x - (measure(text) * size) / 2;
        for (const { run, font, width } of runsOf(text)) {
          doc.font(font, size).text(run, pen, y, { lineBreak: false, baseline: 'alphabetic' });
          pen += width * size;
        }
      }
      doc.restore();
    }
  }
  doc.end();
  await written;
  return new Blob(chunks, { type: 'application/pdf' });
}

export async function loadSheetFonts(): Promise<SheetFonts> {
  const load = async (name: string) => {
    const response = await fetch(`/assets/fonts/${name}_400Regular.ttf`);
    if (!response.ok) throw new Error(`The typeface ${name} was answered with ${response.status}.`);
    return new Uint8Array(await response.arrayBuffer());
  };
  const [thai, signs] = await Promise.all([load('NotoSansThaiLooped'), load('NotoSans')]);
  return { thai, signs };
}
