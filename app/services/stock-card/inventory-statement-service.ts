/*
 * Narrows lists of movements to what a filter asks for and turns them into statement rows or a
 * single balance. Statements and balances take their movements through filterMovements, which
 * drops deleted entries, matches, sorts and cuts a page. The arithmetic is then left to
 * StatementCalculator, while UnitIdentity decides which units are the same. With an opening
 * snapshot, only movements later than it are added to its balance. The service keeps no state and
 * leaves the lists it is given unchanged.
 */
import { Injectable } from '@angular/core';
import {
  compareIds,
  StatementCalculator,
  type BalanceSummary,
  type StatementMovement,
  type StatementRow,
} from './statement-calculator';
import type { BalanceSnapshot } from './snapshot-record';
import { UnitIdentity } from './unit-identity';

/**
 * A field that is left out, null or empty sets no condition, so a filter can't ask for movements
 * that lack a value. The fields given must all hold, except that unitId and unitName need only one
 * match between them.
 */
export interface StatementFilter {
  itemId?: string | null;
  branchId?: string | null;
  warehouseId?: string | null;
  referenceType?: string | null;
  referenceId?: string | null;
  movementType?: string | null;
  unitId?: string | null;
  unitName?: string | null;
  dateFrom?: unknown;
  dateTo?: unknown;
  keyword?: string | null;
  /**
   * Anything but 'desc' means oldest first. The calculator sorts by time again, so in a statement
   * this only decides which movements land on the page.
   */
  sortOrder?: 'asc' | 'desc';
  page?: number;
  limit?: number;
}

/** The stock card: movements with the balance after each. It works on lists that were read already. */
@Injectable({ providedIn: 'root' })
export class InventoryStatementService {
  getStatement(movements: readonly StatementMovement[], filter?: StatementFilter): StatementRow[] {
    // The balance starts at zero and runs over what the filter leaves, not over the whole history.
    return StatementCalculator.calculateRunningStatement(this.filterMovements(movements, filter));
  }

  getStatementWithOpeningSnapshot(
    movements: readonly StatementMovement[],
    snapshot: BalanceSnapshot,
    filter?: StatementFilter,
  ): StatementRow[] {
    const later = this.filterMovementsAfterSnapshot(movements, snapshot, filter);
    // The balance is the number to start from, and the snapshot makes the opening row: without the
    // third argument the rows would start at the first movement.
    return StatementCalculator.calculateRunningStatementWithOpeningBalance(later, snapshot.balance, snapshot);
  }

  getOpeningStatementResult(
    movements: readonly StatementMovement[],
    snapshot: BalanceSnapshot,
    filter?: StatementFilter,
  ): { snapshot: BalanceSnapshot; statement: StatementRow[] } {
    return { snapshot, statement: this.getStatementWithOpeningSnapshot(movements, snapshot, filter) };
  }

  getStatementGroupedByUnit(
    movements: readonly StatementMovement[],
    filter?: StatementFilter,
  ): Record<string, StatementRow[]> {
    // Keys hold both id and name, so one unit can be spread over several groups until they are
    // merged. Merging appends one group to another regardless of time, which does no harm because
    // the calculator sorts each list before it adds up.
    const groups = UnitIdentity.mergeGroups(UnitIdentity.groupByUnit(this.filterMovements(movements, filter)));
    return Object.fromEntries(
      Object.entries(groups).map(([unit, group]) => [unit, StatementCalculator.calculateRunningStatement(group)]),
    );
  }

  getBalanceSnapshot(movements: readonly StatementMovement[], filter: StatementFilter = {}): BalanceSummary {
    const { itemId, branchId, warehouseId, unitId, unitName, dateTo } = filter;
    // dateTo limits the movements and also dates the result; without it the calculator takes the
    // present moment.
    return StatementCalculator.createSnapshot(this.filterMovements(movements, filter), {
      itemId: itemId ?? undefined,
      branchId,
      warehouseId,
      unitId,
      unitName,
      asOf: dateTo,
    });
  }

  /** A movement at the very moment of the snapshot is in its balance already. */
  filterMovementsAfterSnapshot(
    movements: readonly StatementMovement[],
    snapshot: Pick<BalanceSnapshot, 'asOf'>,
    filter?: StatementFilter,
  ): StatementMovement[] {
    // An asOf that can't be read becomes 0. A movement with neither occurredAt nor createdAt has
    // time 0 as well and is left out, since updatedAt is not consulted here.
    const start = StatementCalculator.getDateTime(snapshot.asOf);
    return this.filterMovements(movements, filter).filter(
      ({ occurredAt, createdAt }) => StatementCalculator.getDateTime(occurredAt || createdAt) > start,
    );
  }

  filterMovements(movements: readonly StatementMovement[], filter?: StatementFilter): StatementMovement[] {
    const live = movements.filter(movement => movement && !movement._deleted && !movement.isDeleted);
    // Without a filter the movements keep the order they came in.
    if (!filter) return live;
    const matching = live.filter(
      movement =>
        this.isMatchedItem(movement, filter) &&
        this.isMatchedReference(movement, filter) &&
        this.isMatchedMovementType(movement, filter) &&
        this.isMatchedUnit(movement, filter) &&
        this.isMatchedDate(movement, filter) &&
        this.isMatchedKeyword(movement, filter),
    );
    // Sorting has to come before the cut, or a page would hold whatever happened to stand there in
    // the input.
    return this.paginateMovements(this.sortMovements(matching, filter), filter);
  }

  isMatchedItem(movement: StatementMovement, filter: StatementFilter): boolean {
    return isEqual(movement, filter, ['itemId', 'branchId', 'warehouseId']);
  }

  isMatchedReference(movement: StatementMovement, filter: StatementFilter): boolean {
    return isEqual(movement, filter, ['referenceType', 'referenceId']);
  }

  isMatchedMovementType(movement: StatementMovement, filter: StatementFilter): boolean {
    return isEqual(movement, filter, ['movementType']);
  }

  isMatchedUnit(movement: StatementMovement, { unitId, unitName }: StatementFilter): boolean {
    // A shared name is enough even where the ids differ, because isSameUnit compares names once
    // the ids fail to match.
    return (!unitId && !unitName) || UnitIdentity.isSameUnit(movement, { unitId, unitName });
  }

  isMatchedDate(movement: StatementMovement, { dateFrom, dateTo }: StatementFilter): boolean {
    const time = this.getMovementTime(movement);
    // A movement without a readable date passes only when no range is asked for.
    if (!time) return !dateFrom && !dateTo;
    const [from, to] = [dateFrom, dateTo].map(date => StatementCalculator.getDateTime(date));
    // Both ends are inclusive to the millisecond, so a dateTo at midnight takes in nothing later
    // that day. A bound that can't be read becomes 0 and limits nothing.
    return (!from || time >= from) && (!to || time <= to);
  }

  isMatchedKeyword(movement: StatementMovement, { keyword }: StatementFilter): boolean {
    const text = keyword?.trim().toLowerCase();
    if (!text) return true;
    const { _id, referenceNo, referenceId, note, remark, stockType, unitName, unit } = movement;
    const { itemId, branchId, warehouseId, movementType, direction, source } = movement;
    return [_id, referenceNo, referenceId, note, remark, stockType, unitName, unit?.name]
      .concat(itemId, branchId, warehouseId, movementType, direction, source)
      .filter(Boolean)
      .join(' ')
      .toLowerCase()
      .includes(text);
  }

  sortMovements(movements: readonly StatementMovement[], { sortOrder }: StatementFilter = {}): StatementMovement[] {
    // The sign turns the tie-break by id as well, so 'desc' is the exact reverse of 'asc' for
    // movements with distinct ids.
    const sign = sortOrder === 'desc' ? -1 : 1;
    return [...movements].sort(
      (a, b) => sign * (this.getMovementTime(a) - this.getMovementTime(b) || compareIds(a, b)),
    );
  }

  paginateMovements(
    movements: readonly StatementMovement[],
    { page, limit }: StatementFilter = {},
  ): StatementMovement[] {
    // Both numbers are needed for a page; if either is missing or 0, the whole list comes back as
    // a copy.
    if (!page || !limit) return [...movements];
    const size = Math.max(1, limit);
    // Pages count from 1: page 3 with limit 20 starts at 40 and ends before 60. Negative numbers
    // are raised to 1, and a page past the end is empty.
    const start = (Math.max(1, page) - 1) * size;
    return movements.slice(start, start + size);
  }

  /** Milliseconds, 0 when no date can be read. */
  getMovementTime({ occurredAt, createdAt, updatedAt }: StatementMovement): number {
    return StatementCalculator.getDateTime(occurredAt || createdAt || updatedAt);
  }
}

/** Whether the movement has the values that the filter gives. */
const isEqual = <Field extends keyof StatementFilter & keyof StatementMovement>(
  movement: StatementMovement,
  filter: StatementFilter,
  fields: Field[],
): boolean => fields.every(field => !filter[field] || (filter[field] as unknown) === movement[field]);
