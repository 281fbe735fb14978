import type { CloudDate, CloudQuery, Condition } from '../../contracts/cloud';
import { Refusal } from '../refusal';

/** Fields that long collections are searched by. An entry with two fields serves the second one within the first. */
export const INDEXES = [
  ['$syncedAt'],
  ['itemId', 'createdAt'],
  ['itemId', 'occurredAt'],
  ['customerId'],
  ['createdAt'],
  ['paidAt'],
  ['receipt._id'],
];

export interface Selection {
  sql: string;
  values: SqlValue[];
}

type SqlValue = string | number | null;

/** The record after which the next page begins: its key and its value in each ordering. */
export interface PageStart {
  key: string;
  values: SqlValue[];
}

const indexed = new Set(INDEXES.flat());

/** What a field holds, for reading, comparing and ordering. Outside text never becomes part of the statement. */
function fieldValue(field: string, values: SqlValue[]): string {
  if (indexed.has(field)) return `json_extract(data, '${path(field)}')`;
  values.push(path(field));
  return 'json_extract(data, ?)';
}

function path(field: string): string {
  if (!field || field.includes('"')) throw invalid(`"${field}" is no field name`);
  return `$.${field
    .split('.')
    .map(name => `"${name}"`)
    .join('.')}`;
}

/** The index definitions use the very words of the statements: only then do they serve them. */
export const indexFields = (fields: string[]): string => fields.map(field => fieldValue(field, [])).join(', ');

export function select({ collection, where = [], orderBy = [], startAfter, limit }: CloudQuery, start?: PageStart) {
  const values: SqlValue[] = [collection];
  const tests = where.map(condition => `(${test(condition, values)})`);

  if (startAfter && 'value' in startAfter) {
    const [field, direction] = orderBy[0] ?? [];
    if (!field) throw invalid('A start value needs an ordering');
    tests.push(`(${follows(field, direction, comparable(startAfter.value).value, values)})`);
  } else if (start) {
    tests.push(`(${followsRecord(orderBy, start, values)})`);
  }

  const order = orderBy.map(
    ([field, direction]) => `${fieldValue(field, values)} ${falls(direction) ? 'DESC' : 'ASC'}`,
  );
  // Without an ordering, the key's own index must not win over the one that finds the few records wanted.
  order.push(!orderBy.length ? '+key' : falls(orderBy.at(-1)?.[1]) ? 'key DESC' : 'key');
  let sql = `SELECT key, data AS json FROM documents WHERE ${['collection = ?', ...tests].join(' AND ')}`;
  sql += ` ORDER BY ${order.join(', ')}`;
  if (limit !== undefined) {
    sql += ' LIMIT ?';
    values.push(limit);
  }
  return { sql, values } satisfies Selection;
}

/** Reads what `PageStart` needs from the record with this key. */
export function selectStart({ collection, orderBy = [] }: CloudQuery, key: string): Selection {
  const values: SqlValue[] = [];
  const columns = orderBy.map(([field]) => fieldValue(field, values));
  values.push(collection, key);
  return { sql: `SELECT ${['key', ...columns].join(', ')} FROM documents WHERE collection = ? AND key = ?`, values };
}

function test([field, operator, wanted]: Condition, values: SqlValue[]): string {
  if (operator === 'in') {
    if (!Array.isArray(wanted) || wanted.length > 10) throw invalid('"in" takes a list of at most 10 values');
    if (!wanted.length) return 'FALSE';
    // The list lets an index serve the search; the single tests keep null, 1 and true apart.
    const listed = wanted.every(value => value !== null && value !== undefined);
    const list = listed ? [`${fieldValue(field, values)} IN (${wanted.map(() => '?').join(', ')})`] : [];
    if (listed) values.push(...wanted.map(value => comparable(value).value));
    const exact = wanted.map(value => `(${test([field, '==', value], values)})`).join(' OR ');
    return [...list, `(${exact})`].join(' AND ');
  }
  const { value, types } = comparable(wanted);
  const stored = fieldValue(field, values);
  if (value === null) {
    if (operator === '==') return `${stored} IS NULL`;
    if (operator === '!=') return `${stored} IS NOT NULL`;
    return 'FALSE';
  }
  const sign = { '==': '=', '!=': 'IS NOT', '<': '<', '<=': '<=', '>': '>', '>=': '>=' }[operator];
  if (!sign) throw invalid(`"${String(operator)}" is no comparison`);
  values.push(value, path(field));
  // Texts are compared with texts, date-times with date-times and numbers with numbers only.
  return operator === '!='
    ? `${stored} ${sign} ? OR json_type(data, ?) NOT IN (${types})`
    : `${stored} ${sign} ? AND json_type(data, ?) IN (${types})`;
}

function comparable(value: unknown): { value: SqlValue; types: string } {
  if (value === null || value === undefined) return { value: null, types: `'null'` };
  if (typeof value === 'string') return { value, types: `'text'` };
  if (typeof value === 'number') return { value, types: `'integer', 'real'` };
  if (typeof value === 'boolean') return { value: Number(value), types: value ? `'true'` : `'false'` };
  // A date-time is stored in one form, whose texts sort as the times do.
  const { $date: date } = value as Partial<CloudDate>;
  if (typeof date === 'string') return { value: JSON.stringify({ $date: date }), types: `'object'` };
  return { value: JSON.stringify(value), types: `'object', 'array'` };
}

const falls = (direction: unknown): boolean => direction === 'desc';

function follows(field: string, direction: unknown, from: SqlValue, values: SqlValue[]): string {
  if (from === null) return falls(direction) ? 'FALSE' : `${fieldValue(field, values)} IS NOT NULL`;
  const stored = fieldValue(field, values);
  values.push(from);
  // Nothing at all comes first in rising order, hence last in falling order.
  return falls(direction) ? `${stored} < ? OR ${fieldValue(field, values)} IS NULL` : `${stored} > ?`;
}

function followsRecord(orderBy: NonNullable<CloudQuery['orderBy']>, start: PageStart, values: SqlValue[]): string {
  const steps = orderBy.map(([field, direction], index) => {
    const same = sameSoFar(orderBy.slice(0, index), start, values);
    return [...same, `(${follows(field, direction, start.values[index] ?? null, values)})`].join(' AND ');
  });
  const same = sameSoFar(orderBy, start, values);
  values.push(start.key);
  steps.push([...same, falls(orderBy.at(-1)?.[1]) ? 'key < ?' : 'key > ?'].join(' AND '));
  return steps.map(step => `(${step})`).join(' OR ');
}

function sameSoFar(orderBy: NonNullable<CloudQuery['orderBy']>, start: PageStart, values: SqlValue[]): string[] {
  return orderBy.map(([field], index) => {
    const stored = fieldValue(field, values);
    values.push(start.values[index] ?? null);
    return `${stored} IS ?`;
  });
}

const invalid = (message: string) => new Refusal(400, 'documents/invalid-query', `${message}.`);
