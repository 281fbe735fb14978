/*
 * Computes the balance after each movement and builds the rows of the stock card. Movements are
 * sorted by time and id, each quantity gets its sign from the direction, and the sum is carried
 * from row to row, from zero or from an opening balance. A summary of a whole list is made
 * separately, by adding the quantities as stored. Dates of unknown form go through readDate, so
 * the rest can compare plain milliseconds.
 */
import { isSameDay } from 'date-fns';
import { toNumber, withoutNoise } from '../../../contracts/rules';
import { readDate } from '../../core/utils';
import { MovementMapper, type Movement } from '../movements';
import type { BalanceSnapshot } from './snapshot-record';
import { UnitIdentity, type UnitHolder } from './unit-identity';

/** A movement as it is read back; older ones may lack what newer ones hold. */
export type StatementMovement = Partial<Omit<Movement, 'occurredAt' | 'createdAt' | 'updatedAt'>> &
  UnitHolder & {
    /**
     * The dates are unknown because they may come in different forms; readDate has to turn them
     * into a Date before they are compared.
     */
    occurredAt?: unknown;
    createdAt?: unknown;
    updatedAt?: unknown;
    /**
     * Either flag marks a movement as deleted.
     */
    _deleted?: boolean;
    isDeleted?: boolean;
  };

/**
 * At most one of the two is above zero, and neither is negative.
 */
export interface InOut {
  qtyIn: number;
  qtyOut: number;
}

/** A line of the stock card. */
export interface StatementRow extends InOut {
  /**
   * A Date where one could be read, otherwise the value as it was stored.
   */
  date: unknown;
  unitId?: string;
  unitName?: string;
  balance: number;
  quantity: number;
  baseQuantity?: number;
  addedQuantity: number | null;
  remark: string;
  refId?: string | null;
  refNo?: string | null;
  referenceType?: string | null;
  stockType: string;
  deleted: boolean;
  movementType?: string | null;
  direction?: string;
  isOpeningBalance: boolean;
}

export interface BalanceSummary {
  itemId: string;
  branchId: string | null;
  warehouseId: string | null;
  unitId: string | null;
  unitName: string | null;
  balance: number;
  asOf: unknown;
  source?: string;
  lastMovementId?: string;
}

/** Balances that run over movements. */
export class StatementCalculator {
  static isSameSnapshotDate(a: unknown, b: unknown): boolean {
    const [one, other] = [readDate(a), readDate(b)];
    // Two values that both can't be read are not the same day. isSameDay compares calendar days in
    // local time, not spans of 24 hours.
    return !!one && !!other && isSameDay(one, other);
  }

  static toNumber(value: unknown): number {
    // The bare name is the imported function, not this method, so nothing calls itself here.
    return toNumber(value);
  }

  static toNullableNumber(value: unknown): number | null {
    return MovementMapper.toNullableNumber(value);
  }

  /** Milliseconds, 0 for what is no date. */
  static getDateTime(value: unknown): number {
    return readDate(value)?.getTime() ?? 0;
  }

  static toDate(value: unknown): Date | null {
    return readDate(value) ?? null;
  }

  static getInOut(quantity: number): InOut {
    // A quantity of -3 gives qtyIn 0 and qtyOut 3; 0 gives 0 for both.
    return { qtyIn: Math.max(quantity, 0), qtyOut: Math.max(0 - quantity, 0) };
  }

  static calculateRunningStatement(movements: readonly StatementMovement[]): StatementRow[] {
    return this.calculateRunningStatementWithOpeningBalance(movements, 0);
  }

  static calculateRunningStatementWithOpeningBalance(
    movements: readonly StatementMovement[],
    opening: unknown,
    snapshot?: BalanceSnapshot | null,
  ): StatementRow[] {
    // This variable is changed inside the map below, so each row depends on the ones before it and
    // the list must be in time order first. Opening 5 with +10 and then -3 gives 15 and 12.
    // Deleted movements are not skipped here, only flagged in their row, so a caller that wants
    // them out has to filter first.
    let balance = toNumber(opening);
    const rows = inTimeOrder(movements).map(movement => {
      const quantity = this.resolveSignedQuantity(movement);
      balance = withoutNoise(balance + quantity);
      return movementRow(movement, quantity, balance);
    });
    return snapshot ? [openingRow(snapshot, toNumber(opening)), ...rows] : rows;
  }

  /** The direction counts more than the sign. */
  static resolveSignedQuantity({ quantity, direction }: StatementMovement): number {
    const amount = toNumber(quantity);
    // Subtracting from 0 keeps an amount of 0 a plain 0, where a leading minus would give -0.
    if (direction === 'out') return 0 - Math.abs(amount);
    return direction === 'in' ? Math.abs(amount) : amount;
  }

  /** The sum of the quantities as they are stored. */
  static calculateBalance(movements: readonly StatementMovement[]): number {
    return withoutNoise(movements.reduce((sum, { quantity }) => sum + toNumber(quantity), 0));
  }

  static createSnapshot(movements: readonly StatementMovement[], meta: Partial<BalanceSummary> = {}): BalanceSummary {
    // The latest movement only fills in what meta leaves open. For an empty list without meta,
    // itemId is an empty string, the other ids and the unit name are null, and lastMovementId is
    // undefined.
    const latest = inTimeOrder(movements).at(-1);
    return {
      itemId: meta.itemId || latest?.itemId || '',
      branchId: meta.branchId || latest?.branchId || null,
      warehouseId: meta.warehouseId || latest?.warehouseId || null,
      unitId: meta.unitId || latest?.unitId || latest?.unit?._id || null,
      unitName: meta.unitName || latest?.unitName || latest?.unit?.name || null,
      balance: this.calculateBalance(movements),
      asOf: meta.asOf || new Date(),
      source: meta.source,
      lastMovementId: meta.lastMovementId || latest?._id,
    };
  }
}

/**
 * Takes the first date that is set, not the first that can be read: an unreadable occurredAt gives
 * 0 even beside a good createdAt, and such a movement sorts before those dated after 1970.
 */
const timeOf = ({ occurredAt, createdAt }: StatementMovement) =>
  StatementCalculator.getDateTime(occurredAt || createdAt);

/**
 * Sorts a copy, as the input is readonly. The id settles equal times, so the balances between them
 * don't depend on the order of reading.
 */
function inTimeOrder(movements: readonly StatementMovement[]): StatementMovement[] {
  return [...movements].sort((a, b) => timeOf(a) - timeOf(b) || compareIds(a, b));
}

/**
 * Compares as plain strings, so 'm10' comes before 'm9'. A missing id counts as empty and comes
 * first.
 */
export function compareIds({ _id: a = '' }: { _id?: string }, { _id: b = '' }: { _id?: string }): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

function movementRow(movement: StatementMovement, quantity: number, balance: number): StatementRow {
  // updatedAt is no substitute here, so a row may have no date at all.
  const time = movement.occurredAt || movement.createdAt;
  const { unitId, unitName } = UnitIdentity.getUnitIdentity(movement);
  return {
    date: readDate(time) ?? time,
    unitId,
    unitName,
    ...StatementCalculator.getInOut(quantity),
    balance,
    quantity,
    baseQuantity: movement.baseQuantity,
    addedQuantity: StatementCalculator.toNullableNumber(movement.addedQuantity),
    remark: movement.remark || movement.note || '',
    refId: movement.referenceId || movement._id,
    refNo: movement.referenceNo,
    referenceType: movement.referenceType,
    stockType: movement.stockType || '',
    deleted: !!(movement._deleted || movement.isDeleted),
    movementType: movement.movementType,
    direction: movement.direction,
    isOpeningBalance: false,
  };
}

/**
 * The balance stands without any quantity in or out, so adding up those columns counts only real
 * movements.
 */
function openingRow(snapshot: BalanceSnapshot, balance: number): StatementRow {
  return {
    date: readDate(snapshot.asOf) ?? snapshot.asOf,
    unitId: snapshot.unitId || undefined,
    unitName: snapshot.unitName || undefined,
    qtyIn: 0,
    qtyOut: 0,
    balance,
    quantity: 0,
    baseQuantity: snapshot.baseBalance,
    addedQuantity: null,
    remark: 'ยอดยกมาจากระบบเดิม',
    refId: snapshot._id,
    refNo: undefined,
    referenceType: snapshot.source,
    stockType: 'opening_balance',
    deleted: false,
    movementType: 'opening_balance',
    direction: 'in',
    isOpeningBalance: true,
  };
}
