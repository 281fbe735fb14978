import { contentOf, isStyled, type Cell, type CellStyle, type Row, type Table } from './description';
import { DEFAULT_SIZE, POINTS, inPoints, wordsOf, type PlacedText, type Typesetter } from './typesetter';

export const HAIRLINE = 0.1;

const DEFAULTS = { size: DEFAULT_SIZE, padX: 1, padY: 1, lineHeight: 1.45, minHeight: 0 };
/** How far the baseline lies below the middle of a line, in sizes of type: Thai needs more room above than below. */
const BASELINE = 0.36;
/** Columns without a width are sized by about this many rows. */
const SAMPLE = 300;
const NUMBER = /^-?\d[\d,.]*$/;

type Style = CellStyle & typeof DEFAULTS;
export type Part = 'head' | 'body' | 'foot';

interface SetCell {
  key: string;
  colSpan: number;
  x: number;
  width: number;
  height: number;
  lines: string[];
  style: Style;
}

const textOf = (cell: Cell): string => {
  const content = contentOf(cell);
  return content || content === 0 ? String(content) : '';
};

/** From all over the table, and its last row, where running numbers and balances are longest. */
function sampleOf(rows: Row[]): Row[] {
  const step = Math.ceil(rows.length / SAMPLE);
  return rows.filter((_, index) => index % step === 0 || index === rows.length - 1);
}

const leading = (style: Style) => (style.size * style.lineHeight) / POINTS;

const heightOf = (cells: SetCell[]) => cells.reduce((most, { height }) => Math.max(most, height), 0);

/** Measures and draws the rows of one table. */
export class TableDrawer {
  /** The table's body, in which a row that no page can hold has become several. */
  readonly rows: Row[];
  private readonly styles: Record<Part, Style[]>;
  /** The left edge of each column, and the right one of the last. */
  private readonly edges: number[];
  /** For each column, the cells of the body that have no style of their own. Most of them come again and again. */
  private readonly plainCells: Map<Cell, SetCell>[];

  constructor(
    private readonly doc: PDFKit.PDFDocument,
    private readonly type: Typesetter,
    private readonly table: Table,
    between: { left: number; right: number },
  ) {
    this.rows = [...table.body];
    this.plainCells = table.columns.map(() => new Map());
    const stylesOf = (part?: CellStyle) =>
      table.columns.map(column => ({ ...DEFAULTS, ...table.styles, ...part, ...column.styles }));
    this.styles = { head: stylesOf(table.headStyles), body: stylesOf(), foot: stylesOf(table.footStyles) };
    let x = table.x ?? between.left;
    this.edges = [x, ...this.columnWidths(table.width ?? between.right - x).map(width => (x += width))];
  }

  rowHeight(row: Row, part: Part): number {
    return heightOf(this.set(row, part));
  }

  /** Leaves in a row the lines that fit the room, at least one, and moves the others to a new row after it. */
  split(index: number, room: number): void {
    const [kept, moved]: Row[] = [{}, {}];
    let hasMoved = false;
    for (const { key, colSpan, lines, style: styles } of this.set(this.rows[index], 'body')) {
      const count = Math.max(1, Math.floor((room - 2 * styles.padY) / leading(styles)));
      kept[key] = { content: lines.slice(0, count).join('\n'), colSpan, styles };
      moved[key] = { content: lines.slice(count).join('\n'), colSpan, styles };
      hasMoved ||= lines.length > count;
    }
    if (hasMoved) this.rows.splice(index, 1, kept, moved);
  }

  height(parts: Part[] = ['head', 'body', 'foot']): number {
    return parts
      .flatMap(part => (this.table[part] ?? []).map(row => this.rowHeight(row, part)))
      .reduce((a, b) => a + b, 0);
  }

  /** Draws the head, these rows of the body and the foot, and answers where they end. */
  draw(top: number, from = 0, to = this.rows.length): number {
    const { head = [], foot = [], stripe } = this.table;
    let y = top;
    for (const row of head) y += this.drawRow(this.set(row, 'head'), y);
    for (let index = from; index < to; index++)
      y += this.drawRow(this.set(this.rows[index], 'body'), y, index % 2 ? stripe : undefined);
    for (const row of foot) y += this.drawRow(this.set(row, 'foot'), y);
    return y;
  }

  private set(row: Row, part: Part): SetCell[] {
    const { columns } = this.table;
    const cells: SetCell[] = [];
    for (let index = 0; index < columns.length;) {
      const cell = row[columns[index].key];
      const known = part === 'body' && !isStyled(cell) ? this.plainCells[index] : undefined;
      let set = known?.get(cell);
      if (!set) {
        set = this.setCell(cell, index, part);
        known?.set(cell, set);
      }
      cells.push(set);
      index += set.colSpan;
    }
    return cells;
  }

  private setCell(cell: Cell, index: number, part: Part): SetCell {
    const { columns } = this.table;
    const own = isStyled(cell) ? cell : undefined;
    let style = own?.styles ? { ...this.styles[part][index], ...own.styles } : this.styles[part][index];
    const x = this.edges[index];
    const colSpan = Math.max(1, own?.colSpan ?? 1);
    const width = this.edges[Math.min(columns.length, index + colSpan)] - x;
    // A column that was sized by this very text must not lose it to a rounding error.
    const room = Math.max(1, width - 2 * style.padX) + 0.001;
    const text = textOf(cell);
    let lines = text.split(/\r\n?|\n/);
    if (style.overflow ? style.overflow === 'shrink' : NUMBER.test(text)) {
      const widest = Math.max(...lines.map(line => this.type.width(line, style)));
      if (widest > room) style = { ...style, size: (style.size * room) / widest };
    } else if (style.overflow === 'ellipsis') lines = lines.map(line => this.type.cut(line, room, style));
    else lines = lines.flatMap(line => this.type.wrap(line, room, style));
    const height = Math.max(style.minHeight, lines.length * leading(style) + 2 * style.padY);
    return { key: columns[index].key, colSpan, x, width, height, lines, style };
  }

  private drawRow(cells: SetCell[], y: number, stripe?: string): number {
    const { doc } = this;
    const height = heightOf(cells);
    // Counted from their own top, rows are much alike in the file, which is then packed sooner and smaller.
    doc.save().translate(0, y * POINTS);
    const bottom = height * POINTS;
    const box = ({ x, width }: SetCell) => `${inPoints(x)} 0 ${inPoints(width)} ${inPoints(height)} re`;
    for (const { x, width, value } of stretches(cells, style => style.fill ?? stripe))
      doc.rect(x * POINTS, 0, width * POINTS, bottom).fill(value);
    for (const { x, width, value } of stretches(cells, style => style.rule))
      doc
        .moveTo(x * POINTS, bottom)
        .lineTo((x + width) * POINTS, bottom)
        .stroke(value);
    for (const stretch of stretches(cells, style => style.border))
      doc.strokeColor(stretch.value).addContent(stretch.cells.map(box).join(' ')).stroke();
    const texts: PlacedText[] = [];
    for (const { x, width, lines, style } of cells) {
      const free = height - 2 * style.padY - lines.length * leading(style);
      const top = style.padY + free * { top: 0, middle: 0.5, bottom: 1 }[style.valign ?? 'top'];
      const anchor = x + { left: style.padX, center: width / 2, right: width - style.padX }[style.align ?? 'left'];
      lines.forEach((line, index) => {
        const baseline = top + (index + 0.5) * leading(style) + (style.size * BASELINE) / POINTS;
        if (line) texts.push({ text: line, x: anchor, baseline, style });
      });
    }
    this.type.write(texts);
    doc.restore();
    return height;
  }

  /** Short columns get what their texts need; the long ones share the rest and wrap. Headings wrap first. */
  private columnWidths(whole: number): number[] {
    const { columns } = this.table;
    const widths = columns.map(column => column.width ?? 0);
    let left = whole - widths.reduce((a, b) => a + b, 0);
    const measured = (wrapsHead: boolean) => {
      const open = columns
        .flatMap((column, index) => (column.width === undefined ? [{ index, least: column.minWidth ?? 0 }] : []))
        .map(column => ({ ...column, wanted: Math.max(column.least, this.widestText(column.index, wrapsHead)) }))
        .sort((a, b) => a.wanted - b.wanted);
      return { open, wanted: open.reduce((sum, column) => sum + column.wanted, 0) };
    };
    const roomy = measured(false);
    const { open, wanted } = roomy.wanted <= left ? roomy : measured(true);
    if (wanted <= left) for (const column of open) widths[column.index] = (column.wanted * left) / wanted;
    else
      open.forEach((column, place) => {
        const share = left / (open.length - place);
        const spare = left - open.slice(place + 1).reduce((sum, later) => sum + later.least, 0);
        left -= widths[column.index] = Math.max(column.least, Math.min(column.wanted, share, spare));
      });
    return widths;
  }

  private widestText(index: number, wrapsHead: boolean): number {
    const { key } = this.table.columns[index];
    let widest = 1;
    for (const part of ['head', 'body', 'foot'] as const)
      for (const { [key]: cell } of sampleOf(this.table[part] ?? [])) {
        if (isStyled(cell) && (cell.colSpan ?? 1) > 1) continue;
        const style = { ...this.styles[part][index], ...(isStyled(cell) && cell.styles) };
        const lines = textOf(cell).split('\n');
        const mayWrap = wrapsHead && part === 'head' && (style.overflow ?? 'wrap') === 'wrap';
        for (const line of mayWrap ? lines.flatMap(wordsOf) : lines)
          widest = Math.max(widest, this.type.width(line, style) + 2 * style.padX);
      }
    return widest;
  }
}

/** Neighbours of one colour are painted at once: a viewer shows seams between fills that only touch. */
function stretches(cells: SetCell[], colorOf: (style: Style) => string | undefined) {
  const found: { x: number; width: number; value: string; cells: SetCell[] }[] = [];
  let before: string | undefined;
  for (const cell of cells) {
    const value = colorOf(cell.style);
    if (value && value === before) {
      found.at(-1)!.width += cell.width;
      found.at(-1)!.cells.push(cell);
    } else if (value) found.push({ x: cell.x, width: cell.width, value, cells: [cell] });
    before = value;
  }
  return found;
}
