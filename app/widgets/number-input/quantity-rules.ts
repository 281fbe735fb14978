export const MAX_QUANTITY = 100_000;

export function withinLimits(quantity: number, max: number): number {
  return Math.min(Math.max(quantity, 0), max);
}

/** Why a typed quantity is refused: goods go in whole or half units. */
export function quantityFault(quantity: number, max: number): 'max' | 'decimal' | undefined {
  if (quantity > max) return 'max';
  return Number.isInteger(quantity * 2) ? undefined : 'decimal';
}
