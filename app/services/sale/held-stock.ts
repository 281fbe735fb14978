import { toNumber } from '../../../contracts/rules';

/**
 * What the tiles of the sale screen take off a unit's shown stock: sold goods that the server has settled while this
 * computer's lots don't know it yet. One for each window, in memory only.
 */
export class HeldStock {
  private static readonly quantities = new Map<string, number>();

  static AddPendingInventoryStocks(unitId: string, quantity: number): void {
    this.quantities.set(unitId, this.GetPendingInventoryStocks(unitId) + Math.abs(toNumber(quantity)));
  }

  static GetPendingInventoryStocks(unitId: string): number {
    return this.quantities.get(unitId) ?? 0;
  }

  static RemovePendingInventoryStocks(unitId: string): void {
    this.quantities.delete(unitId);
  }
}
