import type { Database } from 'better-sqlite3';
import type { CloudDate } from '../../contracts/cloud';

/** Fields that long collections are searched by. An entry with two fields serves the second one within the first. */
export const INDEXES = [
  ['$syncedAt'],
  ['_deleted', '$syncedAt'],
  ['itemId', '_deleted'],
  ['itemId', 'createdAt'],
  ['itemId', 'occurredAt'],
  ['customerId', 'createdAt'],
  ['createdAt'],
  // A part of a number is looked for in the index alone, in the order of payment.
  ['paidAt', 'documentNo'],
  ['receipt._id'],
  // The same for the trade documents, by their date.
  ['date', 'documentNo'],
];

/**
 * They have columns of their own beside the record. An index over the record's text would read all of it again for each
 * field: with a day's drug register that took longer than everything else in a sale.
 */
const COLUMNS = [...new Set(INDEXES.flat())];
const NAMES = COLUMNS.map(field => `"${field}"`);

export const indexName = (fields: string[]): string => `by ${fields.join(' and ')}`;

export type SqlValue = string | number | null;

/** The column of a field that has one. */
export const columnOf = (field: string): string | undefined => (COLUMNS.includes(field) ? `"${field}"` : undefined);

/** Where a field stands inside the record. */
export const pathOf = (field: string): string =>
  `$.${field
    .split('.')
    .map(name => `"${name}"`)
    .join('.')}`;

/** A value as it is compared, and the JSON types it may be compared with. */
export function comparable(value: unknown): { value: SqlValue; types: string } {
  if (value === null || value === undefined) return { value: null, types: `'null'` };
  if (typeof value === 'string') return { value, types: `'text'` };
  if (typeof value === 'number') return { value, types: `'integer', 'real'` };
  if (typeof value === 'boolean') return { value: Number(value), types: value ? `'true'` : `'false'` };
  // A date-time is stored in one form, whose texts sort as the times do.
  const { $date: date } = value as Partial<CloudDate>;
  if (typeof date === 'string') return { value: JSON.stringify({ $date: date }), types: `'object'` };
  return { value: JSON.stringify(value), types: `'object', 'array'` };
}

export const PUT = `INSERT OR REPLACE INTO documents (collection, key, data, ${NAMES.join(', ')})
  VALUES (?, ?, ?, ${NAMES.map(() => '?').join(', ')})`;

export function columnValues(record: object): SqlValue[] {
  return COLUMNS.map(field => {
    const value = field.split('.').reduce<unknown>((inner, name) => (inner as Record<string, unknown>)?.[name], record);
    return comparable(value).value;
  });
}

/** Makes the table, or brings the one of a former version up to date. */
export function prepareTable(db: Database): void {
  db.exec(
    'CREATE TABLE IF NOT EXISTS documents (collection TEXT NOT NULL, key TEXT NOT NULL, data TEXT NOT NULL, PRIMARY KEY (collection, key)) STRICT',
  );
  const present = db.prepare<[], string>(`SELECT name FROM pragma_table_info('documents')`).pluck().all();
  const missing = COLUMNS.filter(field => !present.includes(field));
  if (missing.length) {
    // They are made anew below, as this version has them.
    const former = db.prepare<[], string>(`SELECT name FROM sqlite_schema WHERE sql LIKE 'CREATE INDEX%'`);
    for (const index of former.pluck().all()) db.exec(`DROP INDEX "${index}"`);
    for (const field of missing) db.exec(`ALTER TABLE documents ADD COLUMN "${field}" ANY`);
    const values = missing.map(field => `"${field}" = json_extract(data, '${pathOf(field)}')`);
    db.exec(`UPDATE documents SET ${values.join(', ')}`);
  }
  for (const fields of INDEXES) {
    const columns = fields.map(field => `"${field}"`).join(', ');
    db.exec(`CREATE INDEX IF NOT EXISTS "${indexName(fields)}" ON documents (collection, ${columns})`);
  }
}
