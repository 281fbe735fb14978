/*
 * Gathers the stock operations of three injected services behind one injectable and adds no logic
 * of its own. Its public functions are methods of the lots, reads or settlement service tied to
 * their owner, so a page can pass one on as a plain callback and `this` still resolves. The
 * category and highest price helpers are plain functions handed through unchanged. Class fields
 * are initialised from top to bottom, so each injected service has to stand above the fields that
 * use it.
 */
import { Injectable, inject } from '@angular/core';
import { findMaxPricePerUnit } from '../../core/documents';
import { assignCategoryIntoItem } from '../categories';
import { StockLots } from './stock-lots';
import { StockReads } from './stock-reads';
import { StockSettlement } from './stock-settlement';

/** Stock as the pages know it: one door, each group of operations in a file of its own. */
@Injectable({ providedIn: 'root' })
export class StockInventoryServices {
  private readonly lots = inject(StockLots);
  /**
   * Adding, editing, adjusting, clearing, deleting and transferring take optional `traces` as
   * their last argument. Without it the lot is written with no history and no movement.
   */
  readonly addStock = this.lots.addStock.bind(this.lots);
  readonly updateStock = this.lots.updateStock.bind(this.lots);
  readonly adjustStock = this.lots.adjustStock.bind(this.lots);
  readonly clearStock = this.lots.clearStock.bind(this.lots);
  readonly deleteStock = this.lots.deleteStock.bind(this.lots);
  readonly transferStock = this.lots.transferStock.bind(this.lots);
  readonly updateStocksOrderIndex = this.lots.updateStocksOrderIndex.bind(this.lots);
  readonly getStockDat = this.lots.getStockDat.bind(this.lots);
  readonly updateStockDat = this.lots.updateStockDat.bind(this.lots);

  private readonly reads = inject(StockReads);
  readonly getItemStocks = this.reads.getItemStocks.bind(this.reads);
  readonly getNormalStocks = this.reads.getNormalStocks.bind(this.reads);
  readonly getPendingStocks = this.reads.getPendingStocks.bind(this.reads);
  readonly getInventoryStocks = this.reads.getInventoryStocks.bind(this.reads);
  readonly getSumQuantityInUnit = this.reads.getSumQuantityInUnit.bind(this.reads);
  /**
   * The type taken from the method carries the caller's own item type through to the result. The
   * item passed in is itself changed: it and its units receive the sums.
   */
  readonly calculateSumQuantityItem: StockReads['calculateSumQuantityItem'] = (item, branch) =>
    this.reads.calculateSumQuantityItem(item, branch);
  readonly getInventoryStock = this.reads.getInventoryStock.bind(this.reads);
  readonly getOutOfStockItems = this.reads.getOutOfStockItems.bind(this.reads);
  readonly getExpiredStockItems = this.reads.getExpiredStockItems.bind(this.reads);
  readonly assignCategoryIntoItem = assignCategoryIntoItem;

  private readonly settlement = inject(StockSettlement);
  readonly generatePendingStocks = this.settlement.generatePendingStocks.bind(this.settlement);
  readonly findMaxPricePerUnit = findMaxPricePerUnit;
  readonly updatePendingStocks = this.settlement.updatePendingStocks.bind(this.settlement);
  readonly getOldLeakedPendingStockIds = this.settlement.getOldLeakedPendingStockIds.bind(this.settlement);
  readonly forceDeleteOldPendingStock = this.settlement.forceDeleteOldPendingStock.bind(this.settlement);
  readonly unpackStock = this.settlement.unpackStock.bind(this.settlement);
  readonly outOfStocksAndExpiredStocks = this.settlement.outOfStocksAndExpiredStocks.bind(this.settlement);
  readonly watchItemStocks = this.settlement.watchItemStocks.bind(this.settlement);
  readonly unwatchItemStocks = this.settlement.unwatchItemStocks.bind(this.settlement);
}
