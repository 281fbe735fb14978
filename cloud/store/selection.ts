import type { CloudQuery, Condition } from '../../contracts/cloud';
import { Refusal } from '../refusal';
import { columnOf, comparable, indexName, pathOf, type SqlValue } from './columns';
import { indexFor } from './index-choice';

export interface Selection {
  sql: string;
  values: SqlValue[];
}

/** The record after which the next page begins: its key and its value in each ordering. */
export interface PageStart {
  key: string;
  values: SqlValue[];
}

/** Conditions and orderings of one query. */
const MOST_TERMS = 50;

/** What a field holds, for reading, comparing and ordering. Outside text never becomes part of the statement. */
function fieldValue(field: string, values: SqlValue[]): string {
  const column = columnOf(field);
  if (column) return column;
  values.push(path(field));
  return 'json_extract(data, ?)';
}

function path(field: string): string {
  if (typeof field !== 'string' || !field || /["\\\0]/.test(field))
    throw invalid(`${JSON.stringify(field)} is no field name`);
  return pathOf(field);
}

/** Reads the given columns of the records that the query asks for. */
export function select(columns: string, query: CloudQuery, start?: PageStart): Selection {
  const { collection, where = [], orderBy = [], startAfter, limit } = checked(query);
  const values: SqlValue[] = [collection];
  const tests: string[] = [];

  // The start stands before the conditions: of two bounds on one field, the index goes by the first.
  const [field, direction] = orderBy[0] ?? [];
  const from = startValue(query, start);
  if (field && from !== null) {
    tests.push(`${fieldValue(field, values)} ${falls(direction) ? '<=' : '>='} ?`);
    values.push(from);
  }
  if (startAfter && 'value' in startAfter) {
    if (!field) throw invalid('A start value needs an ordering');
    tests.push(`(${follows(field, direction, from, values)})`);
  } else if (start) {
    tests.push(`(${followsRecord(orderBy, start, values)})`);
  }
  tests.push(...where.map(condition => `(${test(condition, values)})`));

  const order = orderBy.map(
    ([field, direction]) => `${fieldValue(field, values)} ${falls(direction) ? 'DESC' : 'ASC'}`,
  );
  order.push(falls(orderBy.at(-1)?.[1]) ? 'key DESC' : 'key');
  const index = indexFor(query);
  const source = index ? `documents INDEXED BY "${indexName(index)}"` : 'documents';
  let sql = `SELECT ${columns} FROM ${source} WHERE ${['collection = ?', ...tests].join(' AND ')}`;
  sql += ` ORDER BY ${order.join(', ')}`;
  if (limit !== undefined) {
    sql += ' LIMIT ?';
    values.push(limit);
  }
  return { sql, values };
}

/**
 * In falling order the records without a value come last, but an index has them at its other end. A page that starts
 * at a value is read without them; this asks for them, to fill what is left of it.
 */
export function restOfPage(query: CloudQuery, start: PageStart | undefined, found: number): CloudQuery | undefined {
  const { collection, where = [], orderBy = [], limit } = query;
  const [field, direction] = orderBy[0] ?? [];
  if (!field || !falls(direction) || startValue(query, start) === null || found === limit) return undefined;
  return { collection, where: [[field, '==', null], ...where], orderBy, limit: limit && limit - found };
}

/** The value in the first ordering at which the page starts. */
function startValue({ startAfter }: CloudQuery, start: PageStart | undefined): SqlValue {
  return startAfter && 'value' in startAfter ? comparable(startAfter.value).value : (start?.values[0] ?? null);
}

/** Reads what `PageStart` needs from the record that the query starts after, if it names one. */
export function selectStart(query: CloudQuery): Selection | undefined {
  const { collection, orderBy = [], startAfter } = checked(query);
  if (!startAfter || 'value' in startAfter) return undefined;
  const values: SqlValue[] = [];
  const columns = orderBy.map(([field]) => fieldValue(field, values));
  values.push(collection, startAfter.key);
  return { sql: `SELECT ${['key', ...columns].join(', ')} FROM documents WHERE collection = ? AND key = ?`, values };
}

/** Clients ask over HTTP and over live connections; for both, what is no query is refused here. */
function checked(query: CloudQuery): CloudQuery {
  const { where = [], orderBy = [], startAfter, limit } = query;
  if (!areTerms(where, 3) || !areTerms(orderBy, 2)) throw invalid('Conditions and orderings are short lists of lists');
  if (limit !== undefined && !(Number.isSafeInteger(limit) && limit >= 0)) throw invalid('The limit is no number');
  const isStart = startAfter && ('value' in Object(startAfter) || typeof Object(startAfter).key === 'string');
  if (startAfter !== undefined && !isStart) throw invalid('A query starts after a value or a key');
  return query;
}

const areTerms = (terms: unknown, size: number): boolean =>
  Array.isArray(terms) && terms.length <= MOST_TERMS && terms.every(term => Array.isArray(term) && term.length >= size);

const SIGNS = new Map<unknown, string>([
  ['==', '='],
  ['!=', 'IS NOT'],
  ['<', '<'],
  ['<=', '<='],
  ['>', '>'],
  ['>=', '>='],
]);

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
  if (operator === 'contains') {
    if (typeof wanted !== 'string') throw invalid('"contains" takes a text');
    const stored = fieldValue(field, values);
    values.push(wanted);
    return `instr(upper(${stored}), upper(?)) > 0`;
  }
  const sign = SIGNS.get(operator);
  if (!sign) throw invalid(`${JSON.stringify(operator)} is no comparison`);
  const { value, types } = comparable(wanted);
  if (value === null) {
    if (operator === '==') return `${fieldValue(field, values)} IS NULL`;
    if (operator === '!=') return `${fieldValue(field, values)} IS NOT NULL`;
    return 'FALSE';
  }
  const stored = fieldValue(field, values);
  values.push(value, path(field));
  // Texts are compared with texts, date-times with date-times and numbers with numbers only.
  return operator === '!='
    ? `${stored} ${sign} ? OR json_type(data, ?) NOT IN (${types})`
    : `${stored} ${sign} ? AND json_type(data, ?) IN (${types})`;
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
