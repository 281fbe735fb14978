/*
 * Words the headings and filter lines that the report models show. The functions keep no state and
 * accept missing input, for which they return a fallback: UNKNOWN, an empty text or the phrase for
 * "all". Dates go through the shared date helpers, so the reports write them alike.
 */
import type { Party, RecordDate } from '../../../contracts/rules';
import { dateInWords, readDate } from '../utils';

const NO_NAME = 'UNKNOWN';
const DAY = 'dd/MM/yyyy';

export interface Period {
  start?: string;
  end?: string;
}

export interface NamedChoice {
  _id?: string;
  name?: string;
  value?: string;
}

export const plainTitle = (name: string | undefined): string => name || NO_NAME;

export function periodTitle(name: string | undefined, date: Period | null | undefined): string {
  // Both ends must be readable; with one missing, the title is the name alone.
  if (!readDate(date?.start) || !readDate(date?.end)) return plainTitle(name);
  return `${plainTitle(name)} (${dateInWords(date?.start, DAY, '')} ถึง ${dateInWords(date?.end, DAY, '')})`;
}

export const momentText = (date: RecordDate | null | undefined): string => dateInWords(date, `${DAY}, HH:mm`, NO_NAME);

/**
 * A choice without a name yields an empty list, which flatMap drops.
 */
export const chosenNames = (choices: readonly NamedChoice[] | null | undefined): string[] =>
  (choices ?? []).flatMap(({ name }) => name || []);

/** The address of the first party that has a record of its own. */
export const addressOf = (...parties: (Party | null | undefined)[]): string =>
  parties.find(party => party?._id)?.fullAddress || '';

const CUSTOMERS: Record<string, string> = {
  customer: 'เฉพาะลูกค้าลงทะเบียน ',
  no_customer: 'เฉพาะลูกค้าไม่ลงทะเบียน ',
};

/**
 * Any value other than the two keys, undefined included, means both kinds of customers.
 */
export const customerFilterText = (customer: string | undefined): string =>
  (customer && CUSTOMERS[customer]) || 'ทั้งลูกค้าลงทะเบียนและไม่ลงทะเบียน ';

const CHANNELS: [name: string, text: string][] = [
  ['cash', ' เงินสด '],
  ['credit', ' บัตรเครดิต '],
  ['qrcode', ' พร้อมเพย์ '],
  ['halfHalf', ' คนละครึ่ง '],
];

export function channelFilterText(channels: readonly string[] | null | undefined): string {
  // Filtering the table, not the input, fixes the order: ['qrcode', 'cash'] names cash first.
  const chosen = CHANNELS.filter(([name]) => channels?.includes(name));
  // No choice and all four channels read the same. A list of unknown names only gets past this
  // line and ends as an empty text.
  if (!channels?.length || chosen.length === CHANNELS.length) return ' ทุกช่องทางการชำระ';
  return chosen.map(([, text]) => text).join('');
}
