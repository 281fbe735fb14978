import {
  MAIN_BRANCH,
  registerEntries,
  registerPlace,
  type RegisterMonth,
  type RegisterRecord,
  type StoredReceipt,
} from '../../../contracts/rules';

/** Begins the ids of what is made here: no server has it. */
export const DEMO = 'demo:';

/** What the server would make of the demo's sales, which come in the order of payment: one record for each month. */
export function demoRegisters(receipts: readonly StoredReceipt[]): (RegisterMonth & RegisterRecord)[] {
  const months = new Map<string, RegisterMonth & RegisterRecord>();
  for (const receipt of receipts)
    for (const { register, lines } of registerEntries(receipt)) {
      const { name, date, timeFormat } = registerPlace(register, new Date(lines[0].date));
      const branch = { _id: receipt.branch?._id || MAIN_BRANCH, name: receipt.branch?.name };
      const _id = `${DEMO}${register}:${branch._id}:${timeFormat}`;
      const head = { _id, name, date, timeFormat, branch, type: register, reportType: register, list: [_id] };
      const month = months.get(_id) ?? { ...head, items: [] };
      month.items.push(...lines);
      const changedAt = receipt.$updatedAt || receipt.archivedAt || '';
      if (changedAt > (month.$updatedAt ?? '')) month.$updatedAt = changedAt;
      months.set(_id, month);
    }
  return [...months.values()];
}
