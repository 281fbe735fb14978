/*
 * Turns a sheet of labels into a PDF blob. Each label is drawn up once with the pen's own measure,
 * and its copies are then placed cell by cell over as many pages as they need. Measuring and
 * drawing share the same split of a text into runs by font, so anchored texts land where they were
 * reckoned. The fonts must be keyed regular, bold and signs, the names by which the runs ask for
 * them.
 */
import PDFDocument from 'pdfkit';
import { STAND_INS, type Fonts } from '../../core/text';
import { PRINTER_DOT } from '../printing/printout';
import { BORDER, type Drawing, type Measure, type Sheet } from './drawing';

const POINTS_PER_MM = 72 / 25.4;
const RUNS = /([ -~\u0e00-\u0e7f]+)|[^ -~\u0e00-\u0e7f]+/g;
const SHARE_BEFORE_ANCHOR = { start: 0, middle: 0.5, end: 1 };
/** How long the window may go without being drawn. */
const SLICE = 50;

/** The labels as vectors. A page is added only when a label waits for it. */
export async function writeSheet(sheet: Sheet, fonts: Fonts, onProgress?: (done: number) => void): Promise<Blob> {
  const { page, places, copies, labels } = sheet;
  const size = [page.width * POINTS_PER_MM, page.height * POINTS_PER_MM];
  const doc = new PDFDocument({ size, margin: 0, font: fonts.regular as never });
  const chunks: BlobPart[] = [];
  doc.on('data', (chunk: BlobPart) => chunks.push(chunk));
  // Listens before doc.end() is called, so neither the end nor an error is missed.
  const written = new Promise((done, failed) => doc.on('end', done).on('error', failed));
  for (const [name, file] of Object.entries(fonts)) doc.registerFont(name, file as never);
  const pen = new Pen(doc, sheet.cell);

  let [placed, rested] = [0, performance.now()];
  for (const [index, draw] of labels.entries()) {
    const drawing = draw(pen.measure);
    for (let copy = 0; copy < copies; copy++, placed++) {
      // The document opens with its first page, hence the test for zero. With 10 places, copy 10
      // counted from zero opens page two and takes places[0].
      if (placed && placed % places.length === 0) doc.addPage();
      pen.draw(drawing, places[placed % places.length]);
    }
    if (performance.now() - rested < SLICE) continue;
    onProgress?.(index + 1);
    // A timer, unlike a settled promise, lets the browser paint. Progress is told only at these
    // pauses, so a quick sheet may report nothing.
    await new Promise(next => setTimeout(next));
    rested = performance.now();
  }
  doc.end();
  await written;
  return new Blob(chunks, { type: 'application/pdf' });
}

class Pen {
  constructor(
    private readonly doc: PDFKit.PDFDocument,
    private readonly cell: Sheet['cell'],
  ) {}

  readonly measure: Measure = (text, isBold) => this.runsOf(text, isBold).reduce((sum, run) => sum + run.width, 0);

  draw({ band, hasBorder, code, texts }: Drawing, { x: left, y: top }: Sheet['places'][number]): void {
    const { doc, cell } = this;
    doc.save().scale(POINTS_PER_MM);
    if (band) doc.rect(left, top, cell.width, band.height).fill(band.color);
    if (hasBorder)
      doc.rect(left, top, cell.width, cell.height).lineWidth(BORDER.width).dash(BORDER.dash, {}).stroke(BORDER.color);
    doc.fillColor('black');
    if (code) {
      // Moves the whole code to the nearest printer dot and leaves the bar widths alone. Were a
      // dot 0.125 mm, 10.3 would become 82 dots, or 10.25.
      const start = Math.round((left + code.left) / PRINTER_DOT) * PRINTER_DOT;
      for (const bar of code.bars) doc.rect(start + bar.x, top + code.top, bar.width, code.height);
      doc.fill();
    }
    for (const { text, x, y, size, anchor = 'middle', isBold, isItalic } of texts) {
      // A middle-anchored text at 25 mm, 2.5 wide in size 4, starts at 25 - 2.5 * 4 * 0.5 = 20.
      let at = left + x - this.measure(text, isBold) * size * SHARE_BEFORE_ANCHOR[anchor];
      for (const { run, font, width } of this.runsOf(text, isBold)) {
        doc.font(font, size).text(run, at, top + y, { lineBreak: false, baseline: 'alphabetic', oblique: isItalic });
        at += width * size;
      }
    }
    doc.restore();
  }

  private runsOf(text: string, isBold?: boolean) {
    const written = Array.from(text, sign => STAND_INS[sign] ?? sign).join('');
    return Array.from(written.matchAll(RUNS), ([run, isThai]) => {
      // The captured group is filled for printable ASCII as well as Thai; other characters go to
      // the signs font. Measuring changes the document's current font, so draw sets font and size
      // again for each run.
      const font = isThai ? (isBold ? 'bold' : 'regular') : 'signs';
      return { run, font, width: this.doc.font(font, 1).widthOfString(run) };
    });
  }
}
