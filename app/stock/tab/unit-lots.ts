import type { UnitRecord } from '../../../contracts/rules';
import type { Lot } from '../../services/stock';

/** What the shown branch has of one unit. */
export interface UnitLots {
  unit: UnitRecord;
  lots: Lot[];
  /** Sales that wait for the server, and goods sold beyond the stock, are taken off. */
  sum: number;
  /** What holds for a lot without a price or a cost of its own. */
  pricePerUnitPlaceholder: number | null;
  costPerUnitPlaceholder: number | null;
}
