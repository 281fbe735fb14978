/*
 * Turns the loose input of a producer into a complete movement, with null in place of what wasn't
 * told. The quantity is made a number first, and the direction and the quantity in smallest units
 * are both worked out from that number. Nothing is stored here: key, _id and the times of writing
 * are added when the movement is saved.
 */
import { toNumber } from '../../../contracts/rules';
import { readDate } from '../../core/utils';
import { timeStamp } from '../shared';
import { directionOf, MovementDirection, MovementType } from './kinds';

/** What a producer tells of a movement; the quantity is negative for goods that leave. */
export interface MovementInput {
  /**
   * The template type admits the plain text 'sale' as well as the enum member.
   */
  movementType?: `${MovementType}`;
  source?: string;
  itemId?: string;
  branchId?: string;
  warehouseId?: string | null;
  unitId?: string | null;
  unitName?: string | null;
  /** How many smallest units one unit holds. */
  contains?: number | null;
  quantity?: number | string | null;
  occurredAt?: Date | string | null;
  referenceType?: string | null;
  referenceId?: string | null;
  referenceNo?: string | null;
  operationId?: string | null;
  userId?: string | null;
  userName?: string | null;
  note?: string | null;
  remark?: string | null;
  stockType?: string | null;
  addedQuantity?: number | string | null;
  metadata?: Record<string, unknown> | null;
}

/** A line of the stock card. Its three date-times are true dates in the cloud too. */
export type Movement = {
  /**
   * Not set by toMovement; it is known only once the record has its key.
   */
  _id?: string;
  itemId: string | null;
  branchId: string | null;
  warehouseId: string | null;
  movementType: string | null;
  direction: `${MovementDirection}`;
  /**
   * Keeps the sign of the input, even where the direction doesn't follow it: a cancelled sale of
   * -3 is inward with -3.
   */
  quantity: number;
  /** In smallest units. */
  baseQuantity: number;
  unitId: string | null;
  unitName: string | null;
  contains: number | null;
  occurredAt: Date;
  referenceType: string | null;
  referenceId: string | null;
  referenceNo: string | null;
  /**
   * Null when the producer gives none; an id is then drawn on saving.
   */
  operationId: string | null;
  source: string | null;
  userId: string | null;
  syncStatus: 'pending';
  stockStatus: 'pending';
  note: string | null;
  remark: string | null;
  stockType: string | null;
  addedQuantity: number | null;
  metadata: Record<string, unknown>;
  createdAt?: Date;
  updatedAt?: Date;
};

export class MovementMapper {
  static toDirection(movementType: string | undefined, quantity: number): `${MovementDirection}` {
    return directionOf(movementType, quantity);
  }

  /**
   * A unit that holds nothing, or whose content isn't known, counts as one smallest unit, so the
   * quantity isn't wiped out. -2 dozens with contains 12 give -24; -2 with contains 0 stay -2.
   */
  static toBaseQuantity(quantity: unknown, contains: unknown): number {
    const held = toNumber(contains);
    return toNumber(quantity) * (held > 0 ? held : 1);
  }

  static toNumber(value: unknown): number {
    return toNumber(value);
  }

  static toNullableNumber(value: unknown): number | null {
    // An empty form field has to be caught here, because Number('') is 0 and would look like a
    // real amount.
    if (value === undefined || value === null || value === '') return null;
    const number = Number(value);
    // Text that is no number becomes null too, unlike in toNumber, where it counts as 0.
    return Number.isNaN(number) ? null : number;
  }

  /**
   * Calls its helpers through this, so it must be called on the class and not handed over as a
   * bare function. A cancelled sale is inward whatever its sign; other kinds are left to
   * directionOf.
   */
  static toMovement(input: MovementInput): Movement {
    const quantity = toNumber(input.quantity);
    return {
      itemId: input.itemId ?? null,
      branchId: input.branchId ?? null,
      warehouseId: input.warehouseId ?? null,
      movementType: input.movementType ?? null,
      direction:
        input.movementType === MovementType.SALE_CANCEL
          ? MovementDirection.IN
          : this.toDirection(input.movementType, quantity),
      quantity,
      baseQuantity: this.toBaseQuantity(quantity, input.contains),
      unitId: input.unitId ?? null,
      unitName: input.unitName ?? null,
      contains: input.contains ?? null,
      // Movements of one moment would change places on the stock card.
      occurredAt: readDate(input.occurredAt) ?? new Date(timeStamp()),
      referenceType: input.referenceType ?? null,
      referenceId: input.referenceId ?? null,
      referenceNo: input.referenceNo ?? null,
      operationId: input.operationId ?? null,
      source: input.source ?? null,
      userId: input.userId ?? null,
      syncStatus: 'pending',
      stockStatus: 'pending',
      note: input.note ?? null,
      remark: input.remark ?? null,
      stockType: input.stockType ?? null,
      addedQuantity: this.toNullableNumber(input.addedQuantity),
      metadata: input.metadata ?? {},
    };
  }
}
