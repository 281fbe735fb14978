import type { CategoryLink } from '../../../contracts/rules';
import type { InventoryServices, ItemFilters, ItemPage, ItemRow, MethodType } from '../../services/products';
import { LAST } from '../../services/shared';
import { pageOf, type Lettered, type Page, type Paging } from '../frame';

/** A list of products as a slice holds it. */
export interface ProductList extends Paging<ItemRow>, Lettered {
  items: ItemRow[];
  /** How the last page was found. */
  methodType?: MethodType;
}

export interface ProductRequest {
  find?: string | null;
  category?: string | null;
  /** Begins at this letter instead of going on behind the list. */
  charIndex?: string | null;
  filters: ItemFilters;
  limit: number;
  assignCategories?: readonly CategoryLink[] | null;
  /** The sale screen's plain rows, of products with a unit that is shown there. */
  isSaleScreen?: boolean;
}

export interface ProductPage extends Page<ItemRow> {
  items: ItemRow[];
  descending: true;
  methodType?: MethodType;
}

/** The products that follow those in the list: found by a text, or in the order of names. */
export async function nextProducts(
  services: InventoryServices,
  list: ProductList,
  request: ProductRequest,
): Promise<ProductPage> {
  const { find, category, charIndex, filters, limit, assignCategories, isSaleScreen } = request;
  const options = { limit, assignCategories, startIndex: list.items.length, charIndexes: list.charIndexes };
  if (find?.trim()) {
    const search = { ...options, listed: list.items.map(({ _id }) => _id) };
    if (list.methodType !== 'by_db_method')
      return productPage(await services.findProductsV1(find, search, filters, isSaleScreen));
    // The last search has come to its end.
    if (!list.latestItem) return productPage({ items: [], methodType: 'by_db_method' });
    return productPage(await services.findProductsV0_parseValidReturnObject(find, search, filters, isSaleScreen));
  }
  const letter = charIndex ? `item:${charIndex.toLowerCase()}` : undefined;
  const place = letter ? { startkey: letter, endkey: letter + LAST } : { startkey: list.startkey, skip: list.skip };
  return productPage(
    await services.getItems_parseValidReturnObject(
      list.charIndexes,
      category,
      filters.itemStatus,
      'displayName',
      filters.itemTypes,
      filters.itemNoticeExpireBeforeDays,
      { ...options, ...place },
      isSaleScreen,
      false,
      isSaleScreen ? 'pos' : undefined,
    ),
  );
}

function productPage({ items, methodType, startkey, skip }: ItemPage): ProductPage {
  const page = pageOf(items);
  return { items, ...page, ...(startkey && { startkey, skip }), descending: true, methodType };
}
