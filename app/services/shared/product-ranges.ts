import type { LocalDatabase, LocalDatabaseApi } from '../../core/database';
import { LAST } from './collections';
import type { Stored } from './edits';

/**
 * The records of some products, in id order. Their ids begin with the prefix and the product's id; "items" stands for
 * all products, as every product's id begins with it. Read anew each time: a price or a lot out of a cache could be
 * wrong, and would be no faster.
 */
export async function recordsOfProducts<Fields>(
  db: LocalDatabaseApi,
  prefix: string,
  itemIds: string | readonly string[] | null | undefined,
  keyPart?: string | null,
): Promise<Stored<Fields>[]> {
  const prefixes = [itemIds ?? []].flat().map(itemId => `${prefix}${itemId}:${keyPart ?? ''}`);
  const [startkey] = prefixes;
  if (!startkey || !db.instance) return [];
  const range = prefixes.length > 1 ? { prefixes } : { startkey, endkey: startkey + LAST };
  const { rows } = await db.instance.allDocs<Stored<Fields>>({ ...range, include_docs: true });
  return rows.flatMap(({ doc }) => doc ?? []);
}

/** The same records with only these fields, for work on the whole catalogue: most of its time is the records' way here. */
export function fieldsOfProducts<Fields>(
  db: LocalDatabase,
  prefix: string,
  itemIds: readonly string[],
  fields: readonly (keyof Fields & string)[],
): Promise<Partial<Fields>[]> {
  const prefixes = itemIds.map(itemId => `${prefix}${itemId}:`);
  return fieldsOfRecords(db, prefixes, fields);
}

/** These fields of the records whose ids begin with one of the prefixes, all as they stood at one moment. */
export async function fieldsOfRecords<Fields>(
  db: LocalDatabase,
  prefixes: string[],
  fields: readonly (keyof Fields & string)[],
  unlessZero?: keyof Fields & string,
): Promise<Partial<Fields>[]> {
  const rows = await db.instance!.call('pick', prefixes, fields, unlessZero);
  return rows.map(values => {
    const record: Record<string, unknown> = {};
    fields.forEach((field, place) => (record[field] = values[place] ?? undefined));
    return record as Partial<Fields>;
  });
}

/** Records by the product that they belong to, each group in the order of the list. */
export function groupByProduct<Entry extends { itemId?: string }>(records: readonly Entry[]): Map<string, Entry[]> {
  const groups = new Map<string, Entry[]>();
  for (const entry of records) {
    const group = groups.get(entry.itemId ?? '');
    if (group) group.push(entry);
    else groups.set(entry.itemId ?? '', [entry]);
  }
  return groups;
}
