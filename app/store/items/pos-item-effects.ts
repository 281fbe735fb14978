/*
 * Loads the tiles of the sale screen, as pages of products or as the products of promotions. A
 * page request takes its cursor and categories from the item slice, and the reducer stores the new
 * cursor with the answer, so successive requests move through the catalogue. Promotion tiles are
 * built here from records read out of the local database in one call.
 */
import { Injectable, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import type { ItemRecord } from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { createNewItemInstance, InventoryServices, type ItemRow } from '../../services/products';
import { requestServer } from '../frame';
import { ItemActions, type ShownPromotion } from './item-actions';
import { selectItemSlice } from './item-slice';
import { nextProducts } from './product-pages';

const FIRST_PAGE = 16;
const FURTHER_PAGE = 8;

/** The tiles of the sale screen. */
@Injectable()
export class PosItemEffects {
  private readonly db = inject(LocalDatabase);
  private readonly services = inject(InventoryServices);
  private readonly state = inject(Store).selectSignal(selectItemSlice);
  private readonly serve = requestServer();

  readonly page = this.serve.read(ItemActions.requestPOSItems, {
    code: '[148.001]',
    endedBy: [ItemActions.resetPOSItems],
    work: ({ find, category, status }) => {
      const list = this.state();
      // The larger limit holds for a first page and for every page of a text search; without a
      // text, a stored startkey marks a further page.
      return nextProducts(this.services, list, {
        find,
        category,
        filters: { itemStatus: status },
        limit: !find && list.startkey ? FURTHER_PAGE : FIRST_PAGE,
        assignCategories: list.categories,
        isSaleScreen: true,
      });
    },
    answer: page => ItemActions.requestedPOSItems(page),
  });

  readonly promotions = this.serve.read(ItemActions.requestPOSItemsByPromotion, {
    code: '[148.002]',
    endedBy: [ItemActions.resetPOSItems],
    work: ({ promotions }) => this.promotionTiles(promotions),
    answer: items => ItemActions.requestedPOSItemsByPromotion({ items }),
  });

  /** One tile for each promoted unit; its first one bears the promotion's name, of an add-on promotion every one. */
  private async promotionTiles(promotions: readonly ShownPromotion[]): Promise<ItemRow[]> {
    // Flattened in the order of the promotions, each entry with its own promotion, so a product in
    // two promotions gets two tiles.
    const promoted = promotions.flatMap(promotion =>
      (promotion.items ?? []).filter(({ _id }) => _id).map(item => ({ item, promotion })),
    );
    const ids = promoted.map(({ item }) => item._id!);
    const read = await this.db.instance?.allDocs<ItemRecord>({ keys: ids, include_docs: true });
    // Without an open database the map is empty and no tile results. A row may also come without a
    // document; the check for a record below catches that.
    const records = new Map(read?.rows.map(({ id, doc }) => [id, doc!]));
    // Holds the promotion objects and not their names, so two promotions of one name each get a
    // header.
    const named = new Set<ShownPromotion>();
    return promoted.flatMap(({ item, promotion }, index) => {
      const record = records.get(item._id!);
      const unit = record?.units?.find(({ name }) => name === item.unit?.name);
      // Skipped before the promotion is noted as named, so the header falls to the first tile that
      // is really shown.
      if (!record || !unit) return [];
      // The promotion's first product may have been deleted.
      const isHeader = !named.has(promotion) || promotion.promotionType === 'add-on';
      named.add(promotion);
      // A copy with the promoted unit alone, so the tile offers no other unit and the record read
      // stays unchanged.
      const only = { ...record, units: [unit] };
      const extra = { promotion, isHeader };
      // The index is the place among all promoted entries, so skipped ones leave gaps: with
      // entries 0 and 2 skipped, the tiles are 1 and 3.
      return createNewItemInstance(only, item._id!, index, [], 'name', false, null, extra).newItem;
    });
  }
}
