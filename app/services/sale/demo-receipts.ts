import type { StoredReceipt } from '../../../contracts/rules';
import type { LocalDatabase } from '../../core/database';
import { RECEIPTS } from './receipt-records';

/** What the server would list, were the demo's sales there: in the order of payment. Its times are ISO texts. */
export async function demoReceipts(
  db: LocalDatabase,
  within?: { start: string; end: string; branchId?: string },
): Promise<StoredReceipt[]> {
  const paidAt = (receipt: StoredReceipt) => receipt.paidAt ?? '';
  const all = (await db.get<StoredReceipt>(RECEIPTS)).rows.flatMap(({ doc }) => doc ?? []);
  all.sort((one, other) => paidAt(one).localeCompare(paidAt(other)));
  if (!within) return all;
  const { start, end, branchId } = within;
  return all.filter(
    sale => paidAt(sale) >= start && paidAt(sale) <= end && (!branchId || sale.branch?._id === branchId),
  );
}
