import { ITEM_TYPES } from '../../core/records';
import type { ReportFields } from '../../core/reports';
import { eachPaced } from '../../core/utils';
import {
  A4_LANDSCAPE,
  GRID,
  MANY_ROWS,
  addressLine,
  contactLine,
  csvFields,
  taxIdLine,
  type CellValue,
  type Mark,
  type OnBegun,
  type PrintParty,
  type Row,
  type Section,
  type Table,
  type TextStyle,
} from '../../documents';
import { csvFile, exportFileName, saveCsv } from '../../widgets/csv';
import { CSV_FORMS, PDF_FORMS, type CellForms } from './cell-forms';

const { width: WIDTH } = A4_LANDSCAPE;
const LEFT = 14;
const TOP = 14;
const LINE = 4;
const SUMMARY_GAP = 10;

/** One column of the PDF's grid and of the CSV file. */
export interface ReportColumn<Line> {
  key: string;
  heading: string;
  cell(line: Line, forms: CellForms, index: number): CellValue;
  /** Left unless given. The heading follows its cells. */
  align?: TextStyle['align'];
  /** Millimetres. Columns without a width share what is left, each by the length of its texts. */
  width?: number;
  minWidth?: number;
  /** One line with an ellipsis, where other texts wrap. */
  isCut?: boolean;
  isCsvOnly?: boolean;
  /** A cost, or a profit that would tell it: its cells stay empty for staff who may not see costs. */
  isCost?: boolean;
}

/** For a column or a fact. */
export const asCost = <Shown extends { isCost?: boolean }>(shown: Shown): Shown => ({ ...shown, isCost: true });

/** One of the plain tables that stand side by side above the grid. */
export interface SummaryTable {
  rows: [title: string, value: string, weight?: 'bold'][];
  /** Millimetres; a fifth of the page unless given. */
  width?: number;
}

/** Where a kind's page differs from the usual one. Millimetres. */
export interface ReportMeasures {
  /** Left and right of the grid. */
  margin: number;
  /** Above and below the text of a cell. */
  padY: number;
  summaryTop: number;
  /** Whether a line follows the last summary table too. */
  hasLastRule: boolean;
}

/** Address, ways of contact and tax id, to follow a party's name. */
export const partyLines = (party?: PrintParty): string[] => [addressLine(party), contactLine(party), taxIdLine(party)];

/** The title lines that name the categories and item types of a report. */
export function goodsLines(report: { getCategories(): string[]; getItemTypes(): string[] }): string[] {
  const [categories, itemTypes] = [report.getCategories(), report.getItemTypes()];
  const more = categories.length > 5 ? ` และอีก ${categories.length - 5} หมวดหมู่` : '';
  return [
    categories.slice(0, 4).join(','),
    ...(categories.length > 4 ? [categories[4] + more] : []),
    itemTypes.length === ITEM_TYPES.length ? 'และทุกประเภทสินค้า' : itemTypes.join(','),
  ];
}

const headOf = (columns: readonly { key: string; heading: string }[]): Row =>
  Object.fromEntries(columns.map(({ key, heading }) => [key, heading]));

function textBlock(lines: string[], x: number, maxWidth: number): Mark[] {
  return lines.map((text, line) => ({
    kind: 'text',
    text: text.replace(/\s*\n\s*/g, ' '),
    x,
    y: TOP + LINE * line,
    maxWidth,
    on: 'first',
  }));
}

/**
 * A stored report as a landscape PDF and as a CSV file, both from the same lines and columns. `Stored` is a row as the
 * generator wrote it, `Line` what one row of the grid is made from.
 */
export abstract class ReportTemplate<Head extends ReportFields, Stored, Line = Stored> {
  protected abstract readonly columns: readonly ReportColumn<Line>[];
  protected readonly measures: Partial<ReportMeasures> = {};

  constructor(
    private readonly shop: PrintParty | undefined,
    protected readonly report: Head,
    /** Of all pages, in stored order. The view keeps them: sort a copy. */
    protected readonly rows: readonly Stored[],
    protected readonly hidesCosts = false,
  ) {}

  /** From the middle of the page, beside the shop's lines. */
  protected abstract titleLines(): string[];

  /** In the order of the grid. A generator function is run in stretches, like the cells. */
  protected abstract lines(): Iterable<Line>;

  /** They heed `hidesCosts` themselves. */
  protected summaries(): SummaryTable[] {
    return [];
  }

  async describe(onBegun?: OnBegun, closing?: AbortSignal): Promise<Section> {
    const { margin = 4, padY = 0.5, summaryTop = 32, hasLastRule = false } = this.measures;
    const { shop } = this;
    const columns = this.columns.filter(({ isCsvOnly }) => !isCsvOnly);
    const { tables, rules } = summaryBlock(this.summaries(), summaryTop, hasLastRule);
    const body: Row[] = [];
    const section: Section = {
      paper: A4_LANDSCAPE,
      margins: { top: TOP, right: margin, bottom: 14, left: margin },
      marks: [
        ...(shop?.name ? textBlock([shop.name, ...partyLines(shop)], LEFT, WIDTH / 2 - LEFT - 2) : []),
        ...textBlock(this.titleLines(), WIDTH / 2, WIDTH / 2 - margin),
        ...rules,
      ],
      opening: [summaryTop - TOP, ...(tables.length ? [tables, LINE] : [])],
      table: {
        styles: { ...GRID.styles, size: 6, padY },
        headStyles: { ...GRID.headStyles, padY: 1 },
        columns: columns.map(({ key, width, minWidth, align = 'left', isCut }) => ({
          key,
          width,
          minWidth,
          styles: isCut ? { align, overflow: 'ellipsis' } : { align },
        })),
        head: [headOf(columns)],
        body,
      },
      pageNumbers: true,
    };
    await this.eachRow(columns, PDF_FORMS, row => {
      closing?.throwIfAborted();
      if (body.push(row) === MANY_ROWS) onBegun?.(section);
    });
    return section;
  }

  async csvText(): Promise<string> {
    const lines = [csvFields(headOf(this.columns))];
    await this.eachRow(this.columns, CSV_FORMS, row => lines.push(csvFields(row)));
    return csvFile(lines);
  }

  async csv(): Promise<void> {
    saveCsv(`${this.report.name?.trim() ?? ''}_${exportFileName(new Date())}`, await this.csvText());
  }

  /** Every row has every key, or the fields of a file's line would shift. */
  private eachRow(
    columns: readonly ReportColumn<Line>[],
    forms: CellForms,
    take: (row: Row) => unknown,
  ): Promise<void> {
    return eachPaced(this.lines(), (line, index) => {
      const row: Row = {};
      for (const column of columns)
        row[column.key] = column.isCost && this.hidesCosts ? '' : (column.cell(line, forms, index) ?? '');
      take(row);
    });
  }
}

const SUMMARY_ROW = 5.3;

function summaryBlock(summaries: SummaryTable[], top: number, hasLastRule: boolean) {
  const bottom = top + SUMMARY_ROW * Math.max(...summaries.map(({ rows }) => rows.length));
  const tables: Table[] = [];
  const rules: Mark[] = [];
  let x = LEFT;
  for (const { rows, width = WIDTH / 5 } of summaries) {
    tables.push({
      x,
      width,
      styles: { padX: 0, padY: 0, minHeight: SUMMARY_ROW, valign: 'middle' },
      columns: [{ key: 'title' }, { key: 'value', styles: { align: 'right' } }],
      body: rows.map(([title, content, weight]) => ({ title, value: { content, styles: { bold: !!weight } } })),
    });
    rules.push({ kind: 'line', x: x + width + 6, y: top, toX: x + width + 6, toY: bottom, on: 'first' });
    x += width + SUMMARY_GAP;
  }
  return { tables, rules: hasLastRule ? rules : rules.slice(0, -1) };
}
