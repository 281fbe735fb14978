import { Injectable, inject } from '@angular/core';
import { keyOf, toNumber, withoutNoise, type Party } from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import type { DeliveryNote } from '../../core/documents';
import { Logger } from '../../core/logger';
import { randomCode } from '../../core/utils';
import { AuthServices } from '../../platform/auth';
import type { DocumentDeed } from '../documents';
import { InventoryMovementService } from '../movements';
import { InventoryServices, historyWrite } from '../products';
import { LotCopies, Settlement, TeamAlert, namedAfter, type SoldLot } from '../sale';
import { ITEM_HISTORIES, report, statusOf } from '../shared';
import { StockInventoryServices, type Lot } from '../stock';
import { createItemHistories, deliveryMovements } from './delivery-records';

const FORBIDDEN = 403;

/** The goods of a delivery note on their way out of the stock: as pending lots, until the server has settled them. */
@Injectable({ providedIn: 'root' })
export class DeliveredStock {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly auth = inject(AuthServices);
  private readonly items = inject(InventoryServices);
  private readonly movements = inject(InventoryMovementService);
  private readonly stock = inject(StockInventoryServices);
  private readonly copies = inject(LotCopies);
  private readonly settlement = inject(Settlement);
  private readonly alert = inject(TeamAlert);

  /** No server knows the demo's lots. */
  private get isDemo(): boolean {
    return !!this.auth.user?.isAnonymous;
  }

  /** Puts the pending lots, their histories and the stock card's lines into the deed. */
  async take(deed: DocumentDeed, note: DeliveryNote, user?: Party): Promise<SoldLot[]> {
    const taker = user?._id ? { _id: user._id, name: user.name } : null;
    const pending = this.stock.generatePendingStocks(note, { user: taker });
    const lots = namedAfter({ time: deed.now, mark: randomCode(4) }, pending);
    await this.countStock(lots);
    const histories = createItemHistories(lots, note, new Date(deed.now));
    if (!this.isDemo) for (const lot of lots) deed.set(lot._id!, lot);
    deed.add(histories.map(history => historyWrite(this.items.addItemHistory(history))));
    deed.add(this.movements.entries(this.movements.createManyMovements(deliveryMovements(lots, note))));
    return lots;
  }

  /** After the deed. Never rejects: the goods are held back in the cloud, and what fails here is tried again. */
  async settle(lots: readonly SoldLot[]): Promise<void> {
    if (!lots.length) return;
    try {
      if (this.isDemo) await this.db.commit(lots as Lot[]);
      else await this.copies.lay(lots);
      await this.settlement.send(lots);
    } catch (error) {
      if (statusOf(error) === FORBIDDEN) this.alert.raise('[104.001]', error);
      else if (statusOf(error) === 0) Logger.warn('delivered goods not settled yet', error);
      else report('[104.001]', error);
      this.settlement.settleLater();
    }
  }

  /** After a deed that the server hasn't answered: its lots count on this till once the cloud is seen to have them. */
  async settleIfTaken(lots: readonly SoldLot[]): Promise<void> {
    if (!lots.length) return;
    // Asked behind the deed. Its histories stand or fall with it, and unlike its lots they stay.
    if (await this.dbCloud.hasOnceReached(ITEM_HISTORIES, keyOf(lots[0].itemHistoryId ?? ''))) await this.settle(lots);
  }

  /** A line knows the stock of the day it was picked, which may be weeks ago. */
  private async countStock(lots: SoldLot[]): Promise<void> {
    const left = new Map<string, number>();
    for (const lot of lots) {
      const { itemId = '', branchId = '', unitId, unitName } = lot;
      const goods = `${itemId} ${unitId || unitName}`;
      const before =
        left.get(goods) ?? (await this.stock.getSumQuantityInUnit(itemId, branchId, unitId, unitName)).sumQTYInUnit;
      lot.sumInStock = before;
      left.set(goods, withoutNoise(before + toNumber(lot.quantity)));
    }
  }
}
