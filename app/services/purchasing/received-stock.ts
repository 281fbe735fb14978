import { Injectable, inject } from '@angular/core';
import {
  isOfBranch,
  isOfUnit,
  sumQuantity,
  toNumber,
  type BranchLink,
  type ItemRecord,
  type PersonLink,
} from '../../../contracts/rules';
import { ProductPriceCache } from '../../core/attachments';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import type { DocumentLine, GoodsReceipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { AuthServices } from '../../platform/auth';
import type { DocumentDeed } from '../documents';
import { InventoryMovementService, MovementReferenceType, MovementSource, MovementType } from '../movements';
import { InventoryServices, historyWrite, type ItemHistory } from '../products';
import { LotCopies } from '../sale';
import { ITEM_HISTORIES, failure, groupByProduct, report, withFreshToken } from '../shared';
import { StockInventoryServices, type Lot, type StockReportItem } from '../stock';
import { bringsGoods, lotData, unitOfLine } from './received-lines';

const TITLE = 'เพิ่มสต๊อกสินค้า';

/** Who takes the goods in, where and when. */
export interface Arrival {
  user?: PersonLink;
  branch: BranchLink;
  date: string;
}

/** One lot and one history for each line with goods, in the order of the lines. */
export interface ReceivedLots {
  updateStocks: Lot[];
  updateHistories: ItemHistory[];
}

/** The goods of a goods receipt on their way into the stock. */
@Injectable({ providedIn: 'root' })
export class ReceivedStock {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly auth = inject(AuthServices);
  private readonly items = inject(InventoryServices);
  private readonly movements = inject(InventoryMovementService);
  private readonly stock = inject(StockInventoryServices);
  private readonly copies = inject(LotCopies);

  /** No server knows the demo's lots. */
  private get isDemo(): boolean {
    return !!this.auth.user?.isAnonymous;
  }

  /**
   * Puts the lots, their histories and the stock card's lines into the deed. Refuses a line whose product or unit is
   * gone: its goods would be in a lot that no page shows.
   */
  async book(
    deed: DocumentDeed,
    received: GoodsReceipt,
    allLines: readonly DocumentLine[],
    { user, branch, date }: Arrival,
  ): Promise<ReceivedLots> {
    const lines = allLines.filter(bringsGoods);
    const itemIds = [...new Set(lines.map(({ _id }) => _id!))];
    const [products, held] = await Promise.all([this.products(itemIds), this.heldLots(itemIds, branch)]);
    const booked: ReceivedLots = { updateStocks: [], updateHistories: [] };
    for (const line of lines) {
      const item = products.get(line._id!);
      const unit = item && unitOfLine(item, line);
      if (!item || !unit)
        throw failure(item ? 'not_found_unit' : 'not_found_item', 'addToInventory', { item: line, unit: line.unit });

      const { stock } = await this.stock.addStock(item, unit, branch, lotData(received, line, date), false);
      const lot: Lot = { ...stock, $createdAt: stock.createdAt, unit: { ...stock.unit, contains: unit.contains } };
      const lots = [...(held.get(item._id) ?? []), lot];
      held.set(item._id, lots);
      const quantity = toNumber(lot.quantity);
      const history = this.items.addItemHistory({
        item,
        unit,
        branch,
        title: TITLE,
        remark: lot.remark,
        historyType: 'stock:goods_receipt',
        sumInStock: sumQuantity(lots.filter(other => isOfUnit(other, unit))),
        stockId: lot._id,
        stockLotNo: lot.lotNo,
        props: { quantity },
      });
      const movement = this.movements.createMovement({
        movementType: MovementType.GOODS_RECEIPT_RECEIVE,
        source: MovementSource.ADMIN,
        branchId: branch._id,
        itemId: item._id,
        quantity,
        unitId: unit._id || null,
        unitName: unit.name,
        contains: unit.contains,
        userId: user?._id,
        remark: TITLE,
        referenceType: MovementReferenceType.GOODS_RECEIPT,
        referenceId: received._id,
        referenceNo: received.documentNo ?? '',
      });
      if (!this.isDemo) deed.insert(lot._id, lot);
      deed.add([historyWrite(history), ...this.movements.entries([movement])]);
      booked.updateStocks.push(lot);
      booked.updateHistories.push(history);
    }
    return booked;
  }

  /** After the deed: the lots come to this till, and the bell hears of them. Never rejects, for the goods are booked. */
  async arrive(booked: ReceivedLots): Promise<void> {
    const lots = booked.updateStocks;
    const branchId = lots[0]?.branch?._id;
    if (!branchId) return;
    try {
      if (this.isDemo) await this.db.commit(lots);
      else await this.copies.lay(lots);
      ProductPriceCache.ClearProductPrices();
      await this.copies.clearCaches();
    } catch (error) {
      // They come with the next synchronisation.
      report('[121.003]', error, { goodsReceiptId: lots[0].goodsReceipt?._id, count: lots.length });
    }
    const units = changedUnits(booked);
    withFreshToken(isForced => this.stock.outOfStocksAndExpiredStocks(branchId, units, undefined, isForced)).catch(
      (error: unknown) => Logger.error('The stock alerts could not be refreshed', error),
    );
  }

  /** After a deed that the server hasn't answered: its lots count on this till once the cloud is seen to have them. */
  async arriveIfTaken(booked: ReceivedLots): Promise<void> {
    const [history] = booked.updateHistories;
    // Asked behind the deed, with which its histories stand or fall.
    if (history && (await this.dbCloud.hasOnceReached(ITEM_HISTORIES, history.key))) await this.arrive(booked);
  }

  private async products(keys: string[]): Promise<Map<string, ItemRecord & { _id: string }>> {
    const { rows } = await this.db.instance!.allDocs<ItemRecord & { _id: string }>({ keys, include_docs: true });
    return new Map(rows.flatMap(({ doc }) => (doc && !doc.$deletedAt ? [[doc._id, doc] as const] : [])));
  }

  /** What the branch has, by product, sales that wait for the server included. */
  private async heldLots(itemIds: string[], branch: BranchLink): Promise<Map<string, Lot[]>> {
    const lots = await this.stock.getItemStocks(itemIds);
    return groupByProduct(lots.filter(lot => !lot.canceledAt && isOfBranch(lot, branch._id ?? '')));
  }
}

/** Each unit once, with all its new lots and the stock after the last of them. */
function changedUnits({ updateStocks, updateHistories }: ReceivedLots): StockReportItem[] {
  const units = new Map<string, StockReportItem>();
  for (const [index, lot] of updateStocks.entries()) {
    const key = `${lot.itemId} ${lot.unitName}`;
    const stocks = [...(units.get(key)?.stocks ?? []), lot];
    units.set(key, { _id: lot.itemId, unitName: lot.unitName, stocks, sumInStock: updateHistories[index].sumInStock });
  }
  return [...units.values()];
}
