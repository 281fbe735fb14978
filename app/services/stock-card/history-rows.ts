/*
 * Turns loose history records into statement rows with a running balance, one list per unit.
 * Records are grouped by unit, groups that UnitIdentity merges become one, and each group is then
 * sorted by date and added up from zero, so it has a balance of its own.
 */
import { withoutNoise } from '../../../contracts/rules';
import { StatementCalculator, type InOut } from './statement-calculator';
import { UnitIdentity, type UnitHolder } from './unit-identity';

/** What a product's history or an older stock list tells of a change of stock. */
export interface HistoryRecord extends UnitHolder {
  _id?: string;
  date?: Date | string | null;
  quantity?: unknown;
  addedQuantity?: unknown;
  remark?: string | null;
  refId?: string | null;
  stockType?: string | null;
  _deleted?: boolean;
}

export interface HistoryRow extends InOut {
  date: HistoryRecord['date'];
  unitId?: string;
  unitName?: string;
  balance: number;
  quantity: number;
  addedQuantity: number | null;
  remark: string;
  refId?: string | null;
  stockType: string;
  deleted: boolean;
}

/**
 * A record without a date counts as time 0 and so comes before those dated after 1970.
 */
const timeOf = ({ date }: HistoryRecord): number =>
  typeof date === 'string' || date instanceof Date ? StatementCalculator.getDateTime(date) : 0;

/** A balance that runs over plain records, deleted ones included. */
function buildStatementRows(records: readonly HistoryRecord[]): HistoryRow[] {
  // Starts at zero and grows in date order: quantities of 10, -3 and 5 give balances of 10, 7 and
  // 12. The map must therefore run after the sort.
  let balance = 0;
  // Sorts a copy; the caller's list keeps its order.
  return [...records]
    .sort((a, b) => timeOf(a) - timeOf(b))
    .map(record => {
      const quantity = StatementCalculator.toNumber(record.quantity);
      balance = withoutNoise(balance + quantity);
      const { unitId, unitName } = UnitIdentity.getUnitIdentity(record);
      return {
        date: record.date,
        unitId,
        unitName,
        ...StatementCalculator.getInOut(quantity),
        balance,
        quantity,
        addedQuantity: StatementCalculator.toNullableNumber(record.addedQuantity),
        remark: record.remark || '',
        refId: record.refId || record._id,
        stockType: record.stockType || '',
        deleted: !!record._deleted,
      };
    });
}

export function buildStatementByUnitMigration(records: readonly HistoryRecord[]): Record<string, HistoryRow[]> {
  const groups = UnitIdentity.mergeGroups(UnitIdentity.groupByUnit(records));
  return Object.fromEntries(Object.entries(groups).map(([unit, group]) => [unit, buildStatementRows(group)]));
}
