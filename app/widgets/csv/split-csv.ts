/** The rows of a file, the header first. Nothing is trimmed, skipped or padded. */
export type CsvRows = string[][];

export interface SplitCsv {
  rows: CsvRows;
  /** The first row, counted from 1, with a quote that is never closed or that is closed in the middle of a field. */
  openQuoteRow?: number;
}

export interface CsvSlice extends SplitCsv {
  isLast: boolean;
}

/** The page takes this many rows from its worker well within a frame. */
const SLICE_ROWS = 1000;

/** How exports keep a spreadsheet from turning a barcode into a number. */
const TEXT_GUARD = /=""(\d+)""/g;

/** Fields are separated by commas, rows by CR LF, LF or CR. */
export function splitCsv(content: string | null | undefined): SplitCsv {
  if (!content) return { rows: [] };
  const text = content.replace(TEXT_GUARD, '$1');
  const separators = /,|\r\n?|\n/g;
  let row: string[] = [];
  const split: SplitCsv = { rows: [row] };
  for (let start = 0; ; start = separators.lastIndex) {
    const isQuoted = text[start] === '"';
    const closing = isQuoted ? closingQuote(text, start) : -1;
    separators.lastIndex = closing < 0 ? start : closing;
    const separator = separators.exec(text);
    const end = separator?.index ?? text.length;
    row.push(closing < 0 ? text.slice(start, end) : text.slice(start + 1, closing).replaceAll('""', '"'));
    if (isQuoted && (closing < 0 || text.slice(closing + 1, end).trim())) split.openQuoteRow ??= split.rows.length;
    if (!separator) return split;
    if (separator[0] !== ',') split.rows.push((row = []));
  }
}

/** One slice at least, also of a file without rows. */
export function slicesOf({ rows, openQuoteRow }: SplitCsv): CsvSlice[] {
  const length = Math.ceil(rows.length / SLICE_ROWS) || 1;
  return Array.from({ length }, (_, index) => ({
    rows: rows.slice(index * SLICE_ROWS, (index + 1) * SLICE_ROWS),
    openQuoteRow,
    isLast: index === length - 1,
  }));
}

/** The first quote that is not doubled; -1 when there is none. */
function closingQuote(text: string, opening: number): number {
  let quote = text.indexOf('"', opening + 1);
  while (quote >= 0 && text[quote + 1] === '"') quote = text.indexOf('"', quote + 2);
  return quote;
}
