import type { CategoryLink } from '../../../contracts/rules';
import { NO_CATEGORY_ID } from '../../core/records';
import type { NamedChoice } from '../../core/reports';

interface Classified {
  category?: CategoryLink | null;
  itemType?: string | null;
}

/** A product, or a line of a document, whose `product` knows best. */
export interface FilteredRow extends Classified {
  product?: (Classified & { name?: string }) | null;
}

/** The item type that belongs to every selection. */
const ANY_ITEM_TYPE = 'none';

/** How reports narrow their products to the categories and item types that were ticked. */
export const ReportItemFilter = {
  /** Given all of the shop's categories, one that no longer exists counts as none. */
  isCategoryMethod(row: FilteredRow, selected: readonly NamedChoice[], all?: readonly NamedChoice[] | null): boolean {
    const { _id: id, name } = row.product?.category || row.category || {};
    if (selected.some(choice => (id && choice._id === id) || (name && choice.name === name))) return true;
    if (!selected.some(({ _id }) => _id === NO_CATEGORY_ID)) return false;
    return !id || (!!all?.length && !all.some(({ _id }) => _id === id));
  },

  /** Unlike the categories, an empty selection lets everything pass. */
  isItemTypeMethod(row: FilteredRow, selected: readonly NamedChoice[] | null | undefined): boolean {
    const type = row.product?.itemType || row.itemType;
    if (!selected?.length || type === ANY_ITEM_TYPE) return true;
    return !!type && selected.some(({ name, value }) => type === value || type === name);
  },
};
