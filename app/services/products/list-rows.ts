import { keyOf, type CategoryLink, type ItemRecord } from '../../../contracts/rules';
import { PosItem } from '../../core/documents';
import { fillModel } from '../../core/records';

/** The promotion whose tile a row is. */
export interface RowPromotion {
  name?: string;
  [field: string]: unknown;
}

/** A product in a list: plain for the sale screen, else a `PosItem`. */
export type ItemRow = Omit<ItemRecord, 'slug'> & {
  _id: string;
  name?: string;
  docId: string;
  index: number;
  /** The letter whose products begin here. */
  charIndex: string | null;
  isHeader: boolean;
  headerText: string | null;
  promotion: RowPromotion | null;
  slug: string;
  /** The row's place in the list that was read. */
  _key: string | null;
};

export interface ItemFilters {
  itemTypes?: readonly string[] | null;
  itemNoticeExpireBeforeDays?: readonly number[] | null;
  /** A single status counts as a list of one. */
  itemStatus?: readonly string[] | string | null;
}

export interface RowOptions {
  /** Rows that the list holds already. */
  startIndex?: number;
  /** The letters that are marked in it. */
  charIndexes?: readonly string[] | null;
  /** The shop's categories as they are called now. */
  assignCategories?: readonly CategoryLink[] | null;
}

const NO_NAMES: Record<string, string> = {
  displayName: 'ไม่ได้ระบุชื่อสินค้า',
  name: 'ไม่ได้ระบุชื่อสินค้า',
  commonName: 'ไม่ได้ระบุชื่อสามัญทางยา',
  shortName: 'ไม่ได้ระบุชื่อย่อ',
};

const getNoName = (field: string): string => NO_NAMES[field] ?? 'UNKNOWN';

function getItemName(record: ItemRecord, field: string): string {
  return ((record as Record<string, unknown>)[field] as string) || getNoName(field);
}

/** A stored product as its model takes it: the name is shown, so it becomes the display name. */
export function prepareItemDoc<Item extends ItemRecord>(record: Item): Item {
  // Figures of a former screen may have been stored with the product: they are worked out anew.
  const { name, defaultPricePerUnit: _, sumQuantity: __, total: ___, ...fields } = record as Item & Figures;
  return Object.assign(fields, name && { displayName: name }) as unknown as Item;
}

type Figures = Partial<Record<'defaultPricePerUnit' | 'sumQuantity' | 'total', unknown>>;

/** Whether a product passes all three filters; an empty one lets everything through. */
export function filterItemsByOptions(
  record: ItemRecord,
  itemTypes?: ItemFilters['itemTypes'],
  noticeDays?: ItemFilters['itemNoticeExpireBeforeDays'],
  statuses?: ItemFilters['itemStatus'],
): boolean {
  const days = [record.noticeExpireBeforeDays ?? []].flat();
  const status = record.status === 'private' ? 'private' : 'public';
  return (
    (!itemTypes?.length || itemTypes.includes(record.itemType ?? '')) &&
    (!noticeDays?.length || days.some(day => noticeDays.includes(day))) &&
    (!statuses?.length || [statuses].flat().includes(status))
  );
}

export function createNewItemInstance(
  record: ItemRecord,
  key: string | null,
  index: number,
  seenLetters: readonly string[],
  nameField: string,
  isPlain?: boolean,
  categories?: readonly CategoryLink[] | null,
  extra: { promotion?: RowPromotion | null; isHeader?: boolean } = {},
): { newItem: ItemRow; charIndex: string | null } {
  const name = getItemName(record, nameField);
  const letter = [...name][0]?.toUpperCase() ?? '';
  const charIndex = seenLetters.includes(letter) ? null : letter;
  const isHeader = extra.isHeader === true;
  // Assigned, not spread: ten thousand rows take a twentieth of the time.
  const fields = Object.assign(prepareItemDoc(record), {
    isPrintLabelAfterPaid: record.isPrintLabelAfterPaid !== false,
    docId: keyOf(record._id),
    category: categoryOf(record.category, categories),
    units: (record.units ?? []).map(unit => Object.assign({}, unit, { stocks: [], prices: [] })),
    charIndex,
    isHeader,
    headerText: (isHeader && extra.promotion?.name) || null,
    promotion: extra.promotion ?? null,
    slug: slugOf(record.slug, nameField),
    _key: key,
  });
  const newItem = isPlain
    ? Object.assign(fields, { index, name })
    : fillModel(new PosItem(index, charIndex, name), Object.assign(fields, { _name: name }));
  return { newItem: newItem as ItemRow, charIndex };
}

/** Turns records into rows one after the other, each letter marked once. */
export function rowMaker(
  nameField: string,
  isPlain: boolean | undefined,
  { startIndex, charIndexes, assignCategories }: RowOptions,
): (record: ItemRecord, key: string | null) => ItemRow {
  const letters = [...(charIndexes ?? [])];
  let index = Math.max(startIndex ?? 0, 0);
  return (record, key) => {
    const row = createNewItemInstance(record, key, index++, letters, nameField, isPlain, assignCategories);
    if (row.charIndex !== null) letters.push(row.charIndex);
    return row.newItem;
  };
}

/** The record's category by its present name. A list that has not been loaded yet says nothing about it. */
function categoryOf(own: ItemRecord['category'], known?: readonly CategoryLink[] | null): CategoryLink | null {
  const category = known?.length && own?._id ? known.find(({ _id }) => _id === own._id) : own;
  return category?._id ? { _id: category._id, name: category.name } : null;
}

function slugOf(slug: unknown, nameField: string): string {
  if (typeof slug === 'string') return slug;
  return (slug as Record<string, string> | undefined)?.[nameField] ?? '';
}
