/*
 * Turns what the header's fields hold into the data of a document, and works out the due date from
 * the credit days. Both functions take ISO strings and give them back, but count in local time, so
 * a day is the user's day. The current time is passed in, which makes the result depend on the
 * arguments alone.
 */
import { addDays, set, startOfDay } from 'date-fns';
import type { Party } from '../../../contracts/rules';
import { PARTY_FIELDS, partyRecord } from '../../core/documents';
import { readDate } from '../../core/utils';

export const PARTY_NAMES = ['fromContact', 'toContact', 'from', 'to', 'shipTo', 'shipBy'] as const;
export type PartyName = (typeof PARTY_NAMES)[number];

export interface DocumentHeaderData extends Record<PartyName, Party> {
  date: string;
  dueDate: string | null;
  creditSaleDays: number;
  sentDate: string | null;
  refNo: string;
  refNo2: string;
}

/** What the header's fields hold. */
export interface HeaderValues extends Partial<Record<PartyName, Party>> {
  date: string | null;
  dueDate: string | null;
  creditSaleDays: number;
  sentDate: string | null;
  refNo: string;
  refNo2: string;
}

export function dueDateOf(date: string | null, creditDays: number): string | null {
  // An empty date or 0 credit days gives null, so the due date field is emptied rather than set to
  // the document's own day.
  const day = readDate(date);
  return day && creditDays > 0 ? addDays(day, creditDays).toISOString() : null;
}

/** The document is dated the chosen day, at the time of day when it is saved. */
export function headerData(values: HeaderValues, now: Date): DocumentHeaderData {
  const time = { hours: now.getHours(), minutes: now.getMinutes(), seconds: 0, milliseconds: 0 };
  // The credit days decide: at 0, a due date left in its field is ignored.
  const due = values.creditSaleDays > 0 ? readDate(values.dueDate) : undefined;
  // Every name gets a record, an empty one where no party with an _id was chosen, so a cleared
  // party is handed out as empty rather than left out.
  const parties = PARTY_NAMES.map(name => [name, values[name]?._id ? partyRecord(values[name], PARTY_FIELDS) : {}]);
  return {
    date: set(readDate(values.date) ?? now, time).toISOString(),
    dueDate: due ? startOfDay(due).toISOString() : null,
    creditSaleDays: values.creditSaleDays,
    sentDate: values.sentDate || null,
    refNo: values.refNo.trim(),
    refNo2: values.refNo2.trim(),
    ...(Object.fromEntries(parties) as Record<PartyName, Party>),
  };
}
