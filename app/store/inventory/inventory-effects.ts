/*
 * Turns the inventory requests into service calls, and their results into the answer actions that
 * the reducer stores. Each effect gives requestServer a trigger, the work to do and a builder for
 * the answer. The work takes its input from the action, and from the slice's state where the
 * action does not carry it, so the reducer and these effects depend on each other: a page stored
 * by the reducer is the starting point of the next list request.
 */
import { Injectable, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import { InventoryServices } from '../../services/products';
import { LAST } from '../../services/shared';
import { StockInventoryServices } from '../../services/stock';
import { normalizedSearch, pageOf, requestServer } from '../frame';
import { nextProducts, type ProductPage } from '../items';
import { InventoryActions } from './inventory-actions';
import { selectInventorySlice } from './inventory-slice';

/**
 * The limit of one list request; a longer catalogue takes several requests, each continuing from
 * the state that the last one left.
 */
const PAGE_SIZE = 32;

/** Products and what belongs to them, for the catalogue and stock pages. */
@Injectable()
export class InventoryEffects {
  private readonly items = inject(InventoryServices);
  private readonly stocks = inject(StockInventoryServices);
  /**
   * A signal, so each call inside a piece of work reads the state of that moment and not the one
   * at construction.
   */
  private readonly state = inject(Store).selectSignal(selectInventorySlice);
  private readonly serve = requestServer();

  /**
   * The result becomes the payload of deletedItem, on which the reducer marks the rows and leaves
   * them in the list.
   */
  readonly delete = this.serve.write(InventoryActions.deleteItem, {
    code: '[124.001]',
    name: 'deleteItem',
    work: ({ item }) => this.items.deleteItem(item._id),
    answer: item => InventoryActions.deletedItem({ item }),
  });

  /**
   * The new product lands in newItem of the state; the list on screen does not grow by it.
   */
  readonly create = this.serve.write(InventoryActions.createItem, {
    code: '[124.002]',
    name: 'createItem',
    work: ({ item }) => this.items.createItem(item),
    answer: newItem => InventoryActions.createdItem({ newItem }),
  });

  readonly item = this.serve.read(InventoryActions.requestItem, {
    code: '[124.003]',
    endedBy: [InventoryActions.resetInventoryItem],
    name: 'requestItem',
    work: ({ id }) => this.items.getItem(id),
    answer: item => InventoryActions.requestedItem({ item }),
  });

  readonly prices = this.serve.read(InventoryActions.requestItemPrices, {
    code: '[124.006]',
    endedBy: [InventoryActions.resetInventoryItem],
    name: 'requestItemPrices',
    // The action has no payload, so the product comes from setItemAndBranch; before that the id is
    // null and an empty list is asked for instead.
    work: () => this.items.getItemPrices(this.state().itemId ?? []),
    answer: prices => InventoryActions.requestedItemPrices({ prices }),
  });

  readonly histories = this.serve.read(InventoryActions.requestItemHistories, {
    code: '[124.008]',
    endedBy: [InventoryActions.resetInventoryItem],
    name: 'requestItemHistories',
    work: ({ branchId, date = {} }) => {
      const state = this.state();
      // A branch in the action goes before the one in the state, and an empty string counts as no
      // branch.
      return this.items.getItemHistoriesByOnline(state.itemId ?? [], branchId || state.branchId, date);
    },
    answer: histories => InventoryActions.requestedItemHistories({ histories }),
  });

  readonly list = this.serve.read(InventoryActions.requestInventoryItems, {
    code: '[124.010]',
    endedBy: [InventoryActions.resetInventoryItems],
    name: 'requestInventoryItems',
    work: ({ find, category, assignCategories, charIndex, commonName, options = {} }) => {
      // The common-name search needs a text: commonName without find falls through to the normal
      // list. Category, letter and filters play no part in it.
      if (find && commonName) return this.medicines(find);
      // A text search looks through all types and expiry notices, so those two filters become
      // null; the status still narrows it.
      const filters = {
        itemStatus: options.status,
        itemTypes: find ? null : options.itemTypes,
        itemNoticeExpireBeforeDays: find ? null : options.noticeExpireBeforeDays,
      };
      const request = { find, category, assignCategories, charIndex, filters, limit: PAGE_SIZE };
      return nextProducts(this.items, this.state(), request);
    },
    answer: page => InventoryActions.requestedInventoryItems(page),
  });

  /**
   * Neither this request nor the next one has a row in the slice's waiting table, so no loading
   * flag follows them.
   */
  readonly expired = this.serve.read(InventoryActions.requestExpiredStockItems, {
    code: '[124.011]',
    name: 'requestExpiredStockItems',
    work: ({ branchId, categories }) => this.stocks.getExpiredStockItems(branchId, categories),
    answer: expiredStockItems => InventoryActions.requestedExpiredStockItems({ expiredStockItems }),
  });

  readonly outOfStock = this.serve.read(InventoryActions.requestOutOfStockItems, {
    code: '[124.012]',
    name: 'requestOutOfStockItems',
    work: ({ branchId, categories }) => this.stocks.getOutOfStockItems(branchId, categories),
    answer: outOfStockItems => InventoryActions.requestedOutOfStockItems({ outOfStockItems }),
  });

  private async medicines(find: string): Promise<ProductPage> {
    // The text is normalized before it becomes a key, and both bounds are built from it: the range
    // ends at the same key with LAST appended.
    const startkey = `item:${normalizedSearch(find)}`;
    const range = { startkey, endkey: startkey + LAST };
    const { items } = await this.items.getItems([], null, [], 'commonName', ['medicine'], [], range);
    return { items, ...pageOf(items), descending: true };
  }
}
