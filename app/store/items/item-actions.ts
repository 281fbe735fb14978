/*
 * Defines the actions that fill the sale screen, either page by page or from a set of promotions.
 * Both kinds of request put their answer into the same list: pages are added, promotion tiles
 * replace it.
 */
import { createActionGroup, props } from '@ngrx/store';
import type { CategoryLink } from '../../../contracts/rules';
import type { ItemRow, RowPromotion } from '../../services/products';
import type { ProductPage } from './product-pages';

/** A promotion as the sale screen shows it: its products, each with the unit that is promoted. */
export type ShownPromotion = RowPromotion & {
  promotionType?: string;
  /**
   * The unit is matched by its name; an entry without _id gets no tile.
   */
  items?: { _id?: string; unit?: { name?: string } | null }[];
};

export const ItemActions = createActionGroup({
  source: 'Item API',
  events: {
    setCategories: props<{ categories?: CategoryLink[] | null }>(),
    requestPOSItems: props<{
      find?: string | null;
      category?: string | null;
      status?: string | string[] | null;
      rawData?: boolean;
      isLoading?: boolean;
    }>(),
    requestedPOSItems: props<ProductPage>(),
    // A plain function instead of props, so that the action can be dispatched without an argument.
    resetPOSItems: (fields: { isLoading?: boolean } = {}) => fields,
    requestPOSItemsByPromotion: props<{ promotions: ShownPromotion[] }>(),
    requestedPOSItemsByPromotion: props<{ items: ItemRow[] }>(),
  },
});
