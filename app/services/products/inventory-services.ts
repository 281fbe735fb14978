/*
 * Gives the pages one injectable object whose members are the operations of seven injected
 * services. Each operation is bound to the service it comes from, so it can be passed on as a bare
 * callback and still find its own state. Field initialisers run from top to bottom, so a service
 * has to be injected above the lines that bind its methods. Apart from these references the object
 * holds no state, and a call reaches the service with its arguments unchanged.
 */
import { Injectable, inject } from '@angular/core';
import { ItemHistories } from './item-histories';
import { ItemImport } from './item-import';
import { ItemLists } from './item-lists';
import { ItemPrices } from './item-prices';
import { ItemRecords } from './item-records';
import { ItemSearch } from './item-search';
import { ItemUnits } from './item-units';

/** The product catalogue as the pages know it: one door, each group of operations in a file of its own. */
@Injectable({ providedIn: 'root' })
export class InventoryServices {
  private readonly records = inject(ItemRecords);
  readonly createItem = this.records.createItem.bind(this.records);
  readonly updateItem = this.records.updateItem.bind(this.records);
  readonly deleteItem = this.records.deleteItem.bind(this.records);
  readonly getItem = this.records.getItem.bind(this.records);
  readonly findItemNamed = this.records.findItemNamed.bind(this.records);
  readonly findItemsNamed = this.records.findItemsNamed.bind(this.records);
  readonly countItems = this.records.countItems.bind(this.records);
  readonly loadProductPicture = this.records.loadProductPicture.bind(this.records);
  readonly getItemRecords = this.records.getItemRecords.bind(this.records);
  readonly loadProductPictures = this.records.loadProductPictures.bind(this.records);

  private readonly lists = inject(ItemLists);
  /**
   * With a limit of 20 and 5 of those products filtered out, this gives 15 rows, and `latest` is
   * the key of the last product read even if it was left out. The operation below reads on
   * instead.
   */
  readonly getItems = this.lists.getItems.bind(this.lists);
  readonly getItems_parseValidReturnObject = this.lists.getItems_parseValidReturnObject.bind(this.lists);
  /**
   * The explicit type carries both overloads: isRaw true gives ItemRecord, otherwise PosItem.
   */
  readonly getItemsByBarcode: ItemLists['getItemsByBarcode'] = this.lists.getItemsByBarcode.bind(this.lists);

  private readonly search = inject(ItemSearch);
  readonly findProductsV1 = this.search.findProductsV1.bind(this.search);
  readonly findProductByNameIndex = this.search.findProductByNameIndex.bind(this.search);
  readonly findProductsV0 = this.search.findProductsV0.bind(this.search);
  readonly findProductsV0_parseValidReturnObject = this.search.findProductsV0_parseValidReturnObject.bind(this.search);

  private readonly units = inject(ItemUnits);
  readonly addUnit = this.units.addUnit.bind(this.units);
  readonly updateUnit = this.units.updateUnit.bind(this.units);
  readonly getUnitLots = this.units.getUnitLots.bind(this.units);
  readonly deleteUnit = this.units.deleteUnit.bind(this.units);

  private readonly prices = inject(ItemPrices);
  readonly addPrice = this.prices.addPrice.bind(this.prices);
  readonly updatePrice = this.prices.updatePrice.bind(this.prices);
  readonly deletePrice = this.prices.deletePrice.bind(this.prices);
  readonly getItemPrices = this.prices.getItemPrices.bind(this.prices);
  readonly getAllItemPricesByItemId = this.prices.getAllItemPricesByItemId.bind(this.prices);
  readonly getPriceDat = this.prices.getPriceDat.bind(this.prices);
  readonly updatePriceDat = this.prices.updatePriceDat.bind(this.prices);

  private readonly histories = inject(ItemHistories);
  readonly addItemHistory = this.histories.addItemHistory.bind(this.histories);
  readonly getItemHistoriesByOnline = this.histories.getItemHistoriesByOnline.bind(this.histories);
  readonly updateSumInStockByItemHistories = this.histories.updateSumInStockByItemHistories.bind(this.histories);
  /**
   * Takes its conditions as they are. Unlike getItemHistoriesByOnline it adds no branch and, given
   * neither start nor end, reads without a date limit where the other answers an empty list.
   */
  readonly loadItemHistoriesChunked = this.histories.loadItemHistoriesChunked.bind(this.histories);

  private readonly imports = inject(ItemImport);
  /**
   * Calls importItems on the service itself, so replacing the field below on this object does not
   * change what createItems does.
   */
  readonly createItems = this.imports.createItems.bind(this.imports);
  readonly importItems = this.imports.importItems.bind(this.imports);
  readonly updateItems = this.imports.updateItems.bind(this.imports);
}
