/*
 * Carries out the stock pages' changes to lots and builds the history lines and movements that
 * belong to them. For most operations a callback goes to the lots service, which calls it with the
 * lots before and after the change and commits what it returns together with the lot. The
 * callbacks work out the unit's new sum from the lots on disk plus the pending changes, then turn
 * it into records through one shared builder. Adding, editing, deleting and adjusting also start a
 * refresh of the stock alerts once the commit has succeeded. Unpacking differs: the server acts
 * first and the history follows in a write of its own.
 */
import { Injectable, inject } from '@angular/core';
import type { CloudWrite } from '../../../contracts/cloud';
import {
  isOfBranch,
  isOfUnit,
  MAIN_BRANCH,
  sumQuantity,
  toNumber,
  withoutNoise,
  type BranchLink,
  type ItemRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { AppServices } from '../../platform/host';
import {
  InventoryMovementService,
  MovementReferenceType,
  MovementSource,
  MovementType,
  type MovementInput,
} from '../movements';
import {
  historyWrite,
  InventoryServices,
  type HistoryInput,
  type ImportedLot,
  type ImportProgress,
  type ItemData,
} from '../products';
import { failure, timeStamp, withFreshToken } from '../shared';
import { isLeakedPendingLot, type LotData } from './lots';
import { RECORDS } from './operation-records';
import { StockLots, type Lot, type LotChange } from './stock-lots';
import { StockReads } from './stock-reads';
import { StockSettlement } from './stock-settlement';

type Product = Pick<ItemRecord, '_id' | 'noticeExpireBeforeDays'>;

/**
 * What differs from one operation to the next; `entries` adds the product, the unit, and the title
 * and type from the records table. `moved.branch` sets the branch of the movement alone, while the
 * history keeps `branch`.
 */
interface Told extends Omit<HistoryInput, 'item' | 'unit' | 'title' | 'historyType'> {
  /** The goods that moved, negative when they left; nothing when none did. */
  moved?: { quantity: number; lot: StockLot; branch?: BranchLink };
}

/**
 * What the stock pages do to a lot, each together with its line in the product's history and on the stock card:
 * all of it is on disk, or nothing.
 */
@Injectable({ providedIn: 'root' })
export class StockOperations {
  private readonly app = inject(AppServices);
  private readonly lots = inject(StockLots);
  private readonly reads = inject(StockReads);
  private readonly settlement = inject(StockSettlement);
  private readonly items = inject(InventoryServices);
  private readonly movements = inject(InventoryMovementService);

  async add(item: Product, unit: UnitRecord, branch: BranchLink, data: LotData): Promise<Lot> {
    const quantity = toNumber(data.addedQuantity);
    // Filled in by the callback and read after the commit, so one calculation serves both the
    // history line and the alerts.
    let sum: number | null = null;
    const { stock } = await this.lots.addStock(item, unit, branch, data, true, async changes => {
      sum = await this.sumAfter(item, unit, branch, changes);
      return this.entries('add', item, unit, {
        branch,
        remark: `เพิ่มสต๊อก ${unit.name} เป็นจำนวน ${quantity} ${unit.name}`,
        sumInStock: sum,
        props: { quantity, costPerUnit: data.costPerUnit },
        moved: { quantity, lot: changes[0]!.after! },
      });
    });
    this.refreshAlerts(item, unit, branch, stock, sum);
    return stock;
  }

  /**
   * The stored quantity survives whatever `data` says, so there is no movement and no new sum. The
   * old data in the history is the lot as the caller passed it, not as it was stored.
   */
  async edit(item: Product, unit: UnitRecord, branch: BranchLink, lot: StockLot, data: LotData): Promise<void> {
    await this.lots.updateStock(item, unit, data, () =>
      this.entries('edit', item, unit, {
        branch,
        remark: `หน่วยนับ ${unit.name}`,
        oldData: lot,
        newData: data,
        keys: ['date', 'pricePerUnit', 'costPerUnit', 'manufacturedDate', 'expiredDate'],
      }),
    );
    this.refreshAlerts(item, unit, branch, { ...lot, ...data });
  }

  /** `isAdjustment`: the lot was taken down to nothing, rather than deleted as entered by mistake. */
  async delete(
    item: Product,
    unit: UnitRecord,
    branch: BranchLink,
    lot: StockLot,
    isAdjustment = false,
  ): Promise<void> {
    // The history and the sum go by the lot's own branch, the movement by the branch the caller
    // passes.
    const ownBranch = branchOf(lot);
    let sum: number | null = null;
    await this.lots.deleteStock(item, unit, lot, async changes => {
      // Taken from the lot as read for this write, since the caller's copy may be older than a
      // sale. If the page still shows 10 and 7 are stored, 7 leave the stock card.
      const quantity = toNumber(changes[0]!.before!.quantity);
      sum = await this.sumAfter(item, unit, ownBranch, changes);
      // The two operations share history type and title and differ in the movement type.
      // Subtracting from 0 gives plain 0 for an empty lot, where a minus sign would give -0.
      return this.entries(isAdjustment ? 'remove' : 'delete', item, unit, {
        branch: ownBranch,
        remark: `ลบสต๊อก ${unit.name} เป็นจำนวน ${quantity} ${unit.name}`,
        sumInStock: sum,
        props: { quantity },
        moved: { quantity: 0 - quantity, lot, branch },
      });
    });
    // A deleted lot has nothing left to expire, so it is passed on without its expiry date.
    this.refreshAlerts(item, unit, isAdjustment ? ownBranch : branch, { ...lot, expiredDate: null }, sum);
  }

  /**
   * `quantity` is the new content of the lot, not the difference. With 10 stored and 7 given, the
   * change is -3: a decrease with 3 in the history's props and -3 in the movement. An equal
   * quantity counts as a decrease of 0.
   */
  async adjust(item: Product, unit: UnitRecord, branch: BranchLink, lot: StockLot, quantity: number): Promise<void> {
    const ownBranch = branchOf(lot);
    let sum: number | null = null;
    await this.lots.adjustStock(item, unit, lot, quantity, async changes => {
      const old = toNumber(changes[0]!.before!.quantity);
      // Plain subtraction of decimals can leave a binary remainder: 0.3 - 0.1 gives
      // 0.19999999999999998.
      const change = withoutNoise(quantity - old);
      sum = await this.sumAfter(item, unit, ownBranch, changes);
      return this.entries(change > 0 ? 'increase' : 'decrease', item, unit, {
        branch: ownBranch,
        remark: `หน่วยนับ ${unit.name} เป็นจำนวนสต๊อกคงเหลือ ${quantity} (จากเดิม ${old})`,
        sumInStock: sum,
        props: { quantity: Math.abs(change) },
        ...quantityChange(old, quantity),
        moved: { quantity: change, lot, branch },
      });
    });
    this.refreshAlerts(item, unit, ownBranch, { ...lot, quantity }, sum);
  }

  /** False when the lot no longer holds enough, or nothing could be written. */
  transfer(
    item: Product,
    unit: UnitRecord,
    from: BranchLink,
    lot: StockLot,
    quantity: number,
    to: BranchLink,
  ): Promise<{ oldStock: Lot; newStock: Lot } | false> {
    return this.lots.transferStock(item, unit, lot, quantity, to, async changes => {
      // The cast relies on the order in which `transferStock` reports: first the shrunken source
      // with both states, then the new lot, which has only an `after`. An error thrown in this
      // callback also ends as false, with nothing written.
      const [source, target] = changes as [Required<LotChange>, LotChange];
      const remark = `จากสาขา ${from.name} ไปยังสาขา ${to.name} เป็นจำนวน ${quantity} ${unit.name}`;
      // Moving 4 out of a lot of 10 leaves 6 in the source, with movements of -4 here and 4 in the
      // target branch. Both sums get both changes, because `sumAfter` picks out those of its
      // branch.
      const out = this.entries('transferOut', item, unit, {
        branch: from,
        remark,
        sumInStock: await this.sumAfter(item, unit, from, changes),
        props: { quantity, costPerUnit: source.before.costPerUnit },
        ...quantityChange(source.before.quantity, source.after.quantity),
        moved: { quantity: 0 - quantity, lot: source.after },
      });
      const into = this.entries('transferIn', item, unit, {
        branch: to,
        remark,
        sumInStock: await this.sumAfter(item, unit, to, changes),
        props: { quantity },
        moved: { quantity, lot: target.after! },
      });
      return [...out, ...into];
    });
  }

  /** Writes off what was sold beyond the stock. */
  async clear(item: Product, unit: UnitRecord, lot: StockLot): Promise<void> {
    const branch = branchOf(lot);
    await this.lots.clearStock(item, unit, lot, async changes => {
      const quantity = toNumber(changes[0]!.before!.quantity);
      // A lot at -3 is set to 0, so the movement is 0 - (-3) = 3 and brings the stock card up to
      // nothing.
      return this.entries('clear', item, unit, {
        branch,
        remark: `เคลียร์สต๊อกสินค้าจากหน่วยนับ "${unit.name}" ${quantity} ${unit.name}`,
        sumInStock: await this.sumAfter(item, unit, branch, changes),
        props: { quantity },
        moved: { quantity: 0 - quantity, lot },
      });
    });
  }

  /** The server covers the lot from other units and writes the movements; answers the lots that it changed. */
  async unpack(item: Product, unit: UnitRecord, lot: StockLot): Promise<Lot[]> {
    // Taken before the call, so the history bears the time when unpacking was asked for, not when
    // the answer came.
    const createdAt = timeStamp();
    const answer = await this.settlement.unpackStock(item, unit, lot);
    if (!answer || !answer.data.length) return [];
    const branch = branchOf(lot);
    const changed = answer.data as Lot[];
    // The lots on this computer are still those from before.
    const changes = changed
      .filter(lot => isOfUnit(lot, unit))
      .map(lot => (lot._deleted ? { before: lot } : { after: lot }));
    // Only lots of this unit enter the sum, as other units count in measures of their own. A lot
    // that the server deleted is given as `before`, which takes it out of the sum and puts nothing
    // back.
    const history = this.items.addItemHistory({
      item,
      unit,
      ...RECORDS.unpack,
      branch,
      createdAt,
      remark: `${lot.remark ?? ''} "${unit.name}" ${lot.quantity} ${unit.name}`,
      sumInStock: await this.sumAfter(item, unit, branch, changes),
      props: { quantity: Math.abs(toNumber(lot.quantity)) },
    });
    // The server has already changed the lots, so a failed history write is only logged and the
    // caller still gets them.
    await this.lots.write([historyWrite(history)]).catch((error: unknown) => Logger.error('unpack history', error));
    return changed;
  }

  /**
   * A unit goes with its lots in every branch; each is written off as if it had been deleted or cleared by hand. Not
   * while sold goods wait to be taken from them: those would leave the stock card twice, and the sale get no lot.
   */
  async deleteUnit(item: Product, unit: UnitRecord): Promise<void> {
    const pending = await this.reads.getPendingStocks(item._id ?? []);
    // Lots of other units, cancelled ones and leaked ones don't block the deletion. The check
    // covers every branch, because the pending lots are read by product alone.
    if (pending.some(lot => isOfUnit(lot, unit) && !lot.canceledAt && !isLeakedPendingLot(lot)))
      throw failure('unsettled_unit', 'deleteUnit', { unit });
    await this.items.deleteUnit(item, unit, lot => {
      const quantity = toNumber(lot.quantity);
      // A lot of 5 is booked as deleted with a movement of -5, one of -2 as cleared with 2. The
      // sum is 0 because no lot of the unit remains.
      return this.entries(quantity > 0 ? 'delete' : 'clear', item, unit, {
        branch: branchOf(lot),
        remark: `ลบสต๊อก ${unit.name} เป็นจำนวน ${quantity} ${unit.name}`,
        sumInStock: 0,
        props: { quantity },
        moved: { quantity: 0 - quantity, lot },
      });
    });
  }

  /** New products by the thousand, with the stock card's lines of their opening lots, and changes of stored ones. */
  importItems(
    rows: readonly ItemData[],
    isPushed = true,
    progress?: ImportProgress,
    changes: readonly ItemData[] = [],
  ): Promise<{ stocks?: ImportedLot[] }> {
    // An opening lot gets a movement but no history line from this callback. Note the order of
    // arguments: `changes` is last in this method but second in the call.
    return this.items.importItems(rows, changes, isPushed, progress, lot => {
      const movement = this.movement({
        movementType: MovementType.IMPORT_STOCK,
        itemId: lot.itemId,
        branchId: branchOf(lot)._id,
        unitId: lot.unitId,
        unitName: lot.unitName,
        contains: lot.unitContains,
        quantity: lot.addedQuantity,
        remark: 'นำเข้าชุดสินค้า',
        referenceType: MovementReferenceType.PRODUCT,
        referenceId: lot.itemId,
        referenceNo: '',
      });
      return this.movements.entries([movement]);
    });
  }

  /**
   * Builds the history line and, where goods moved, the movement after it, without writing either.
   * `unpack` is excluded because the server writes its movements.
   */
  private entries(
    operation: Exclude<keyof typeof RECORDS, 'unpack'>,
    item: Product,
    unit: UnitRecord,
    { moved, ...told }: Told,
  ): CloudWrite[] {
    const { historyType, title, ...card } = RECORDS[operation];
    const history = historyWrite(this.items.addItemHistory({ item, unit, historyType, title, ...told }));
    // The test is for the object, not its number, so a change of 0 still gets a movement. `edit`
    // has no movement type in the table and ends here.
    if (!moved || !('movement' in card)) return [history];
    // The movement carries the fixed remark of the table; the remark with the quantities belongs
    // to the history.
    const movement = this.movement({
      movementType: card.movement,
      itemId: item._id,
      branchId: (moved.branch ?? (told.branch || {}))._id,
      unitId: unit._id,
      unitName: unit.name,
      contains: unit.contains,
      quantity: moved.quantity,
      remark: card.remark,
      referenceType: MovementReferenceType.STOCK,
      referenceId: moved.lot._id ?? '',
      referenceNo: moved.lot.lotNo ?? '',
    });
    return [history, ...this.movements.entries([movement])];
  }

  /**
   * The source and the user come after the spread, so they override whatever the input holds for
   * them.
   */
  private movement(input: MovementInput) {
    const source = MovementSource.DIRECT_STOCK;
    return this.movements.createMovement({ ...input, source, userId: this.app.user?._id });
  }

  /** What the branch has of the unit once the changes are written, sales that wait for the server included. */
  private async sumAfter(
    item: Product,
    unit: UnitRecord,
    branch: BranchLink,
    changes: LotChange[],
  ): Promise<number | null> {
    const branchId = branch._id ?? '';
    try {
      const { stocks } = await this.reads.getSumQuantityInUnit(item._id ?? '', branchId, unit._id, unit.name);
      // The disk still has the old state, so changed lots are dropped and their new state is
      // added. With lots of 10 and 5, adjusting the first to 7 gives 5 + 7 = 12; deleting it gives
      // 5.
      const changed = new Set(changes.map(({ before, after }) => (after ?? before)?._id));
      // Filtered by branch but not by unit: callers must pass changes of this unit only.
      const now = changes.flatMap(({ after }) => (after && isOfBranch(after, branchId) ? after : []));
      return sumQuantity([...stocks.filter(({ _id }) => !changed.has(_id)), ...now]);
    } catch (error) {
      // A missing sum must not stop the stock change itself, so the records are then written with
      // null.
      Logger.warn('The stock of a unit could not be summed', item._id, unit.name, error);
      return null;
    }
  }

  /** Nobody waits for it: the lists of goods that run out or expire follow when the server answers. */
  private refreshAlerts(
    item: Product,
    unit: UnitRecord,
    branch: BranchLink,
    lot: object,
    sumInStock?: number | null,
  ): void {
    const { _id } = branch;
    if (!item._id || !_id) return;
    const items = [{ _id: item._id, unitName: unit.name, stocks: [lot], sumInStock }];
    // Since the promise is not awaited, its failure has to be caught here or it would surface as
    // an unhandled rejection.
    withFreshToken(isForced => this.settlement.outOfStocksAndExpiredStocks(_id, items, undefined, isForced)).catch(
      (error: unknown) => Logger.error('The stock alerts could not be refreshed', error),
    );
  }
}

/**
 * A lot without a branch counts as the main branch's. The `||` lets empty ids fall through too,
 * which `??` would keep.
 */
const branchOf = ({ branch }: StockLot): BranchLink => ({
  _id: branch?.branchId || branch?._id || MAIN_BRANCH,
  branchName: branch?.branchName,
});

const quantityChange = (old?: number, now?: number) => ({
  oldData: { quantity: old },
  newData: { quantity: now },
  keys: ['quantity'],
});
