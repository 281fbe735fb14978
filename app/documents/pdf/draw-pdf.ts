/*
 * Draws described sections into the bytes of one PDF. Every section is first measured for its page
 * breaks, and only then are pages drawn, one after the other, into a document whose output is
 * gathered as it comes. Measuring and drawing share one drawer per table, because measuring may
 * split a tall row and drawing must find it split. Lengths stay in the description's unit until
 * they are multiplied by `POINTS` for the library.
 */
import PDFDocument from 'pdfkit';
import type { Block, Mark, Section, Table } from './description';
import { HAIRLINE, TableDrawer } from './table-drawer';
import { POINTS, Typesetter, type Fonts } from './typesetter';

export type PdfBytes = Uint8Array<ArrayBuffer>;

export interface Progress {
  page: number;
  pages: number;
}

/** Counts the pages first, so that each is finished when it is drawn and none has to be kept. */
export function drawPdf(
  sections: Section[],
  fonts: Fonts,
  onProgress?: (progress: Progress) => void,
): Promise<PdfBytes> {
  return writePdf(fonts, (doc, type) => {
    const drawers = sections.map(section => new SectionDrawer(doc, type, section));
    // This must come before any drawing: it settles the total and splits the rows that are too
    // tall. A section without a table still counts as one page, so the error below means that
    // there were no sections.
    const breaks = drawers.map(drawer => drawer.pageBreaks());
    const pages = breaks.flat().length;
    if (!pages) throw new Error('There is nothing to draw.');
    let page = 0;
    drawers.forEach((drawer, index) =>
      breaks[index].forEach((end, number, ends) => {
        // Breaks of [12, 30] draw rows 0 to 11, then 12 to 29. The numbers printed on the pages
        // start again with each section, while the progress counts through all of them.
        drawer.drawPage(number + 1, ends.length, ends[number - 1] ?? 0, end);
        onProgress?.({ page: ++page, pages });
      }),
    );
  });
}

/** The first page alone and without the count of pages, to be looked at while a long report is drawn. */
export function drawFirstPage(section: Section, fonts: Fonts): Promise<PdfBytes> {
  return writePdf(fonts, (doc, type) => {
    const drawer = new SectionDrawer(doc, type, section);
    drawer.drawPage(1, undefined, 0, drawer.pageBreaks(1)[0]);
  });
}

async function writePdf(fonts: Fonts, draw: (doc: PDFKit.PDFDocument, type: Typesetter) => void): Promise<PdfBytes> {
  // Without the empty name the writer would look for a typeface of its own.
  const doc = new PDFDocument({ autoFirstPage: false, font: '', info: { Creator: 'Savanto' } });
  const chunks: PdfBytes[] = [];
  doc.on('data', (chunk: PdfBytes) => chunks.push(chunk));
  draw(doc, new Typesetter(doc, fonts));
  // The listeners are in place before `end` is called, so neither the finish nor an error can be
  // missed.
  await new Promise((done, failed) => {
    doc.on('end', done);
    doc.on('error', failed);
    doc.end();
  });
  // Joins the pieces into a single buffer of its own, which the worker can then transfer whole.
  return new Uint8Array(await new Blob(chunks).arrayBuffer());
}

class SectionDrawer {
  /**
   * Keyed by the table object itself, so that column widths and split rows are worked out once and
   * found again when drawing.
   */
  private readonly drawers = new Map<Table, TableDrawer>();

  constructor(
    private readonly doc: PDFKit.PDFDocument,
    private readonly type: Typesetter,
    private readonly section: Section,
  ) {}

  /** For each page, the number of body rows up to its end. A page takes at least one row. */
  pageBreaks(mostPages = Infinity): number[] {
    const { paper, margins, header, opening, table, footer, lastFooter } = this.section;
    if (!table) return [0];
    const drawer = this.drawerOf(table);
    // Head and foot are repeated on each page. The taller of the two footers is set aside
    // everywhere, since the last page isn't known until the breaks are.
    const taken =
      this.heightOf(header) +
      drawer.height(['head', 'foot']) +
      Math.max(this.heightOf(footer), this.heightOf(lastFooter));
    const room = paper.height - margins.top - margins.bottom - taken;
    const ends: number[] = [];
    // The opening takes room on the first page only; after a break the count starts again from 0.
    let used = this.heightOf(opening);
    // The length is read anew on each turn, because a split adds a row.
    for (let index = 0; index < drawer.rows.length; index++) {
      const height = drawer.rowHeight(drawer.rows[index], 'body');
      if (index > 0 && used + height > room) {
        if (ends.push(index) === mostPages) return ends;
        used = 0;
      }
      // `used` still grows by the full height of the unsplit row, which pushes the remainder to
      // the next page. With room for 100 and a first row of 250, `used` becomes 250, so row 1, the
      // remainder, starts page two and may be split again.
      if (used + height > room) drawer.split(index, room - used);
      used += height;
    }
    return [...ends, drawer.rows.length];
  }

  drawPage(page: number, pages: number | undefined, from: number, to: number): void {
    const { paper, margins, header, opening, table, footer, lastFooter, marks = [], pageNumbers } = this.section;
    this.doc.addPage({ size: [paper.width * POINTS, paper.height * POINTS], margin: 0 }).lineWidth(HAIRLINE * POINTS);
    // Without a count of pages none is the last, so a lone first page gets the ordinary footer. A
    // single page of one is both first and last.
    const is = { first: page === 1, last: page === pages, beforeLast: page !== pages };
    let y = this.drawBlocks(header, margins.top);
    if (is.first) y = this.drawBlocks(opening, y);
    if (table) this.drawerOf(table).draw(y, from, to);
    const foot = (is.last && lastFooter) || footer;
    // Placed upwards from the bottom margin: on paper 297 high with a margin of 10, a footer of 20
    // starts at 267.
    this.drawBlocks(foot, paper.height - margins.bottom - this.heightOf(foot));
    for (const mark of marks) if (!mark.on || is[mark.on]) this.drawMark(mark);
    if (!pageNumbers) return;
    const after = pageNumbers === 'sample' ? ' (ตัวอย่าง)' : pages ? ` of ${pages}` : '';
    // Centred by a fixed sample text, so that the line starts at the same place on every page,
    // whatever its digits.
    const x = (paper.width - this.type.width('Page X of xX', {})) / 2;
    this.type.write([{ text: `Page ${page}${after}`, x, baseline: paper.height - 8, style: {} }]);
  }

  private drawerOf(table: Table): TableDrawer {
    const { paper, margins } = this.section;
    const between = { left: margins.left, right: paper.width - margins.right };
    if (!this.drawers.has(table)) this.drawers.set(table, new TableDrawer(this.doc, this.type, table, between));
    return this.drawers.get(table)!;
  }

  /**
   * A number is a gap, and tables in an array stand side by side, so the tallest counts: 5, then
   * tables of 20 and 30, then 5 make 40. `drawBlocks` must advance by the same rule, or footers
   * would miss their place.
   */
  private heightOf(blocks: Block[] = []): number {
    const height = (block: Block) =>
      typeof block === 'number' ? block : Math.max(0, ...[block].flat().map(table => this.drawerOf(table).height()));
    return blocks.reduce((sum: number, block) => sum + height(block), 0);
  }

  private drawBlocks(blocks: Block[] | undefined, top: number): number {
    const draw = (y: number, block: Block) =>
      typeof block === 'number' ? y + block : Math.max(y, ...[block].flat().map(table => this.drawerOf(table).draw(y)));
    return (blocks ?? []).reduce(draw, top);
  }

  private drawMark(mark: Mark): void {
    if (mark.kind === 'table') return void this.drawerOf(mark.table).draw(mark.y);
    const { doc, type } = this;
    const [x, y] = [mark.x * POINTS, mark.y * POINTS];
    // Keeps the rotation, opacity and line width of one mark from reaching the next.
    doc.save();
    if (mark.kind === 'text') {
      if (mark.angle) doc.rotate(-mark.angle, { origin: [x, y] });
      if (mark.opacity !== undefined) doc.fillOpacity(mark.opacity);
      const text = type.cut(mark.text, mark.maxWidth ?? Infinity, mark);
      type.write([{ text, x: mark.x, baseline: mark.y, style: mark }]);
    } else if (mark.kind === 'line') {
      doc.lineWidth((mark.thickness ?? HAIRLINE) * POINTS);
      doc
        .moveTo(x, y)
        .lineTo(mark.toX * POINTS, mark.toY * POINTS)
        .stroke(mark.color ?? '#aaaaaa');
    } else {
      // The fill goes first, or it would cover the inner half of the border. Painting uses up the
      // path, so the rectangle is laid out again for the border.
      if (mark.fill) doc.rect(x, y, mark.width * POINTS, mark.height * POINTS).fill(mark.fill);
      if (mark.border) doc.rect(x, y, mark.width * POINTS, mark.height * POINTS).stroke(mark.border);
    }
    doc.restore();
  }
}
