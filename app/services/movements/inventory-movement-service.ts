/*
 * Builds stock movements, writes them to the cloud and reads an item's history back in date
 * windows. A movement made here is either committed by saveMovements in a batch of its own or
 * turned by entries into writes that the caller commits with something else. Both paths go through
 * storable, which gives the record its key and times. Reading runs the other way: the range is cut
 * into windows, and FinishedWindows gets each one with a key made of all filters and a function
 * that reads it.
 */
import { Injectable, inject } from '@angular/core';
import type { CloudWrite, Condition } from '../../../contracts/cloud';
import { CloudDatabase, type CloudReference, type CloudSnapshot } from '../../core/cloud';
import { toFields } from '../../core/cloud/cloud-values';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { readDate } from '../../core/utils';
import { addDays, FinishedWindows, readWindow, WINDOW_PAGE_SIZE } from '../shared';
import { MovementType } from './kinds';
import { MovementMapper, type Movement, type MovementInput } from './movement-mapper';

const MOVEMENTS = 'inventory_movements';

export interface MovementQuery {
  itemId: string;
  branchId?: string | null;
  unitId?: string | null;
  unitName?: string | null;
  startAfter?: unknown;
  endAt?: unknown;
}

export interface MovementWindow {
  lower: Date | undefined;
  upper: Date | undefined;
}

export type StoredMovement = Movement & { _id: string; createdAt: Date; updatedAt: Date };

/** Every change of stock, one record each, kept in the cloud alone. They are never changed or removed. */
@Injectable({ providedIn: 'root' })
export class InventoryMovementService {
  static readonly MOVEMENT_CHUNK_DAYS = 5;
  static readonly MOVEMENT_PAGE_SIZE = WINDOW_PAGE_SIZE;

  private readonly db = inject(LocalDatabase);
  private readonly cloud = inject(CloudDatabase);
  /**
   * The user is passed as a function, so it is looked up when needed and not fixed while the
   * service is being built.
   */
  private readonly finished = new FinishedWindows<CloudSnapshot<StoredMovement>>(() => this.db.userUID);

  createMovement(input: MovementInput): Movement {
    return MovementMapper.toMovement(input);
  }

  createManyMovements(inputs: readonly MovementInput[]): Movement[] {
    return inputs.map(input => this.createMovement(input));
  }

  createOpeningBalance(input: MovementInput): Movement {
    // The kind stands after the spread, so it wins over a movementType that the input brings
    // along.
    return this.createMovement({ ...input, movementType: MovementType.OPENING_BALANCE });
  }

  /** All of them are written together or none. */
  async saveMovements(movements: readonly Movement[]): Promise<{ docRef: CloudReference; doc: StoredMovement }[]> {
    const batch = this.cloud.batch();
    const saved = movements.map(movement => {
      // Every call of storable draws a new key, so saving the same movement twice makes two
      // records. The document returned here is the very one put into the batch, with its final _id
      // and times.
      const { key, doc } = storable(movement);
      const docRef = this.cloud.getDocRef(MOVEMENTS, key);
      batch.set(docRef, doc);
      return { docRef, doc };
    });
    try {
      await batch.commit();
    } catch (error) {
      Logger.warn('The stock movements could not be saved', error);
      // Thrown again after the log entry, so that the caller doesn't take the movements for saved.
      throw error;
    }
    return saved;
  }

  /** The movements as cloud writes, to be committed with the change of stock that they tell of. */
  entries(movements: readonly Movement[]): CloudWrite[] {
    return movements.map(movement => {
      // To repeat a failed commit, use the same writes again: a second call gives other keys.
      const { key, doc } = storable(movement);
      return { collection: MOVEMENTS, key, kind: 'set', fields: toFields(doc) };
    });
  }

  /** An item's movements after one moment up to another, the oldest first. */
  async getMovementsByDateRange(query: MovementQuery): Promise<{ docs: CloudSnapshot<StoredMovement>[] }> {
    const { itemId, branchId = null, unitId = null, unitName = null } = query;
    const conditions: Condition[] = [['itemId', '==', itemId]];
    if (branchId) conditions.push(['branchId', '==', branchId]);
    // The unit's id goes before its name, which counts only when there is no id. Empty strings
    // filter nothing, just like null.
    if (unitId) conditions.push(['unitId', '==', unitId]);
    else if (unitName) conditions.push(['unitName', '==', unitName]);

    const docs: CloudSnapshot<StoredMovement>[] = [];
    const windows = buildMovementWindows(
      readDate(query.startAfter),
      readDate(query.endAt),
      InventoryMovementService.MOVEMENT_CHUNK_DAYS,
    );
    for (const { lower, upper } of windows) {
      // JSON leaves out undefined properties, so an open bound is written as null. Each value that
      // narrows the query must be in this key, or two different queries would share one.
      const key = JSON.stringify({ itemId, branchId, unitId, unitName, lower: lower ?? null, upper: upper ?? null });
      const bounds: Condition[] = [];
      // The lower bound is left out and the upper one included. A movement at the exact edge of
      // two windows therefore belongs to the earlier one and is read once.
      if (lower) bounds.push(['occurredAt', '>', lower]);
      if (upper) bounds.push(['occurredAt', '<=', upper]);
      const read = () => readWindow<StoredMovement>(this.cloud, MOVEMENTS, [...conditions, ...bounds], 'occurredAt');
      // The windows are awaited one after another, as the order of the result depends on appending
      // the oldest first.
      docs.push(...(await this.finished.read(key, upper, read)));
    }
    return { docs };
  }
}

/** Cuts a range into windows that touch and don't overlap: each begins after its lower bound. */
export function buildMovementWindows(lower: Date | undefined, upper: Date | undefined, days: number): MovementWindow[] {
  // A range that is open on one side, empty or reversed isn't cut. It comes back as one window
  // with the bounds as given.
  if (!lower || !upper || lower >= upper) return [{ lower, upper }];
  const windows: { lower: Date; upper: Date }[] = [];
  for (let start = lower; start < upper;) {
    const next = addDays(start, days);
    // The last window is cut short at the upper bound: 1 to 13 May by 5 days gives 1–6, 6–11 and
    // 11–13. The days must be more than zero, or the start would not move and the loop would not
    // end.
    const end = next < upper ? next : upper;
    windows.push({ lower: start, upper: end });
    start = end;
  }
  return windows;
}

/**
 * Fields set after the spread replace those of the movement, so an _id that it carries is dropped.
 * Movements that belong to one operation must bring their operationId, because each one without it
 * gets its own. A given createdAt is kept, while updatedAt is the time of this call.
 */
function storable(movement: Movement): { key: string; doc: StoredMovement } {
  const key = crypto.randomUUID();
  const now = new Date();
  const doc = {
    ...movement,
    _id: `${MOVEMENTS}:${key}`,
    operationId: movement.operationId ?? crypto.randomUUID(),
    createdAt: movement.createdAt ?? now,
    updatedAt: now,
  };
  return { key, doc };
}
