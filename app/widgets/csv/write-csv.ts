import { format } from 'date-fns';
import { saveFile } from '../../services/shared';

const quoted = (text: string) => `"${text.replaceAll('"', '""')}"`;

/** A value as our files carry it: without its commas. */
export const withoutCommas = (value: unknown): string => String(value ?? '').replaceAll(',', '');

/** One field. It stands bare unless a reader would then take it for something else. */
export const csvField = (text: string): string => (/^"|[,\r\n]/.test(text) ? quoted(text) : text);

/** A text of an export: commas dropped, and quoted only for a line break or a leading quote. */
export const csvText = (value: unknown): string => csvField(withoutCommas(value));

/** A list in one field; an empty list is an empty field. */
export const csvList = (entries: readonly unknown[]): string =>
  entries.length ? quoted(entries.map(withoutCommas).join(',')) : '';

/** The file of rows whose fields are ready. Spreadsheet programs know UTF-8 only by the mark in front. */
export const csvFile = (rows: readonly (readonly string[])[], lineEnd: '\n' | '\r\n' = '\n'): string =>
  `\ufeff${rows.map(row => row.join(',')).join(lineEnd)}`;

export const exportFileName = (time: Date): string => `${format(time, 'yyyy-MM-dd')}_${crypto.randomUUID()}.csv`;

export function saveCsv(name: string, text: string): void {
  saveFile(name, new Blob([text], { type: 'text/csv;charset=utf-8' }));
}
