import type { Category } from '../../core/records';

type Named = Pick<Category, '_id' | 'name'>;

/** The record with its category as the list knows it now: found by its id or, for a plain text, by its name. */
export function assignCategoryIntoItem<Item extends { category?: unknown }>(
  record: Item,
  categories: readonly Named[] | null | undefined,
): Item {
  const own = record.category as { _id?: string } | string | null | undefined;
  const found = categories?.find(({ _id, name }) =>
    typeof own === 'string' ? name?.trim() === own.trim() : !!own?._id && _id === own._id,
  );
  return found ? { ...record, category: { _id: found._id, name: found.name } } : record;
}
