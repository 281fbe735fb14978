import { sameValue } from '../../contracts/record-changes';
import {
  MAIN_BRANCH,
  registerEntries,
  registerPlace,
  type RegisterEntries,
  type RegisterLine,
  type RegisterMonth,
  type RegisterRecord,
  type StoredReceipt,
} from '../../contracts/rules';
import { OWN, type Changes } from '../documents/changes';

/** Receipts that belong into the registers, with the records that hold their lines. */
const ENTERED = `${OWN}registers`;
const REPORTS = 'reports';
const LISTS = 'report_list';

export interface Entered {
  records: string[];
}

/** A receipt or a goods receipt, with what it enters. */
export interface RegisterSource {
  _id: string;
  date: string;
  branch?: { _id?: string; name?: string } | null;
  entries: RegisterEntries[];
}

/** From now on the receipt's lines stand in the registers, also when the receipt itself is yet to come. */
export async function requestRegisters(changes: Changes, receiptKey: string): Promise<void> {
  if (!(await changes.get(ENTERED, receiptKey))) await changes.put<Entered>(ENTERED, receiptKey, { records: [] });
}

/** Enters the receipt's lines in place of those entered before; answers false while nobody has asked for it. */
export async function enterRegisters(
  changes: Changes,
  receiptKey: string,
  receipt: StoredReceipt & { _id: string },
  utcOffsetMinutes?: number,
): Promise<boolean> {
  const entered = await changes.get<Entered>(ENTERED, receiptKey);
  if (!entered) return false;
  const { _id, branch, paidAt, date } = receipt;
  const source = { _id, branch, date: paidAt || date, entries: registerEntries(receipt) };
  const records = await replaceLines(changes, source, entered.records, utcOffsetMinutes);
  if (!sameValue(entered.records, records)) await changes.put<Entered>(ENTERED, receiptKey, { records });
  return true;
}

/** Puts a document's lines in place of those that it had in the records `before`; answers the records that hold them. */
export async function replaceLines(
  changes: Changes,
  source: RegisterSource,
  before: readonly string[],
  utcOffsetMinutes?: number,
): Promise<string[]> {
  const records = registerRecords(source, utcOffsetMinutes);
  for (const key of new Set([...before, ...records.keys()]))
    await enterLines(changes, key, records.get(key), source._id);
  return [...records.keys()];
}

/** The records that the document belongs into, each holding only its own lines. */
function registerRecords(source: RegisterSource, utcOffsetMinutes?: number): Map<string, RegisterRecord> {
  const moment = new Date(source.date);
  const branch = { _id: source.branch?._id || MAIN_BRANCH, name: source.branch?.name };
  const records = new Map<string, RegisterRecord>();
  if (Number.isNaN(moment.getTime())) return records;
  for (const { register, lines } of source.entries) {
    const { day, ...head } = registerPlace(register, moment, utcOffsetMinutes);
    const key = `${register}:${branch._id}:${day}`;
    records.set(key, { _id: `${REPORTS}:${key}`, type: register, ...head, branch, items: lines });
  }
  return records;
}

/** Without a record of its own for this day, the document's lines leave the stored one. */
async function enterLines(
  changes: Changes,
  key: string,
  own: RegisterRecord | undefined,
  sourceId: string,
): Promise<void> {
  // As they are stored: what has no value leaves no trace there.
  const lines = JSON.parse(JSON.stringify(own?.items ?? [])) as RegisterLine[];
  let changed: RegisterRecord | undefined;
  await changes.rewrite<RegisterRecord>(REPORTS, key, stored => {
    const record = own ?? stored;
    const all = stored?.items ?? [];
    const before = all.filter(line => sourceOf(line) === sourceId);
    if (!record || sameValue(before, lines)) return undefined;
    const items = [...all.filter(line => sourceOf(line) !== sourceId), ...lines].sort(
      (a, b) => compare(a.date, b.date) || compare(sourceOf(a), sourceOf(b)),
    );
    return (changed = { ...record, items, $updatedAt: changes.stamp });
  });
  if (changed) await updateRegister(changes, changed);
}

/**
 * Pages find a month's register by its entry in the list, and read the first record named there as the register
 * itself. That one holds no lines, so that it is quickly written whenever a day's record changes.
 */
async function updateRegister(changes: Changes, record: RegisterRecord): Promise<void> {
  const { _id, type, name, branch, date, timeFormat } = record;
  const head = { name, branch, date, timeFormat };
  const $updatedAt = changes.stamp;
  const key = `${type}:${branch._id}:${timeFormat}`;
  const first = `${REPORTS}:${key}`;
  await changes.rewrite<RegisterRecord>(REPORTS, key, () => ({ ...head, _id: first, type, items: [], $updatedAt }));
  await changes.rewrite<RegisterMonth>(LISTS, key, register => {
    const days = [...new Set([...(register?.list.slice(1) ?? []), _id])].sort(compare);
    return { ...head, _id: `${LISTS}:${key}`, reportType: type, list: [first, ...days], $updatedAt };
  });
}

const sourceOf = ({ receipt, goodsReceipt }: RegisterLine): string => (receipt ?? goodsReceipt)?._id ?? '';

const compare = (one: string, other: string): number => (one < other ? -1 : one > other ? 1 : 0);
