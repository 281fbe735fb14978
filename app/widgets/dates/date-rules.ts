import { addDays, differenceInDays, differenceInHours, format, isValid, parse, startOfDay } from 'date-fns';
import { readDate } from '../../core/utils';

/** A date, an ISO text or a time stamp of the cloud. The empty values stand for no date. */
export type DateValue = Date | string | number | { seconds: number } | false | null | undefined;

export interface DateWindow {
  min?: Date;
  max?: Date;
}

export const DAY_FORMAT = 'DD/MM/YYYY';

/** To the date library "D" is the day of the year and "Y" the year of the week; nobody means those. */
const pattern = (form: string) => form.replaceAll('D', 'd').replaceAll('Y', 'y');

/** The empty text for what is no date. */
export function dayText(value: DateValue, form = DAY_FORMAT): string {
  const date = readDate(value);
  return date ? format(date, pattern(form)) : '';
}

/** Eight digits at most, with the slashes between them. */
export function maskedDay(text: string): string {
  const digits = text.replace(/\D/g, '');
  return [digits.slice(0, 2), digits.slice(2, 4), digits.slice(4, 8)].filter(Boolean).join('/');
}

/** Limits count in whole hours: a day is outside when its midnight lies an hour or more beyond one. */
function isWithin(midnight: Date, { min, max }: DateWindow): boolean {
  return !(max && differenceInHours(midnight, max) >= 1) && !(min && differenceInHours(min, midnight) >= 1);
}

/** The first day that a window from `min` on accepts. */
export function firstDayFrom(min: Date): Date {
  const day = startOfDay(min);
  return isWithin(day, { min }) ? day : addDays(day, 1);
}

/** The ISO text of a typed day's local midnight; the empty text for an empty box; null for what is refused. */
export function typedDay(text: string, window: DateWindow, form = DAY_FORMAT): string | null {
  if (text === '') return '';
  if (!/^\d\d\/\d\d\/\d{4}$/.test(text)) return null;
  const day = parse(text, pattern(form), new Date(0));
  return isValid(day) && isWithin(day, window) ? day.toISOString() : null;
}

/** Both ends count. A limit of 0 or less is none. */
export function isTooLong(start: Date, end: Date, maxDays: number): boolean {
  return maxDays > 0 && Math.abs(differenceInDays(end, start)) + 1 > maxDays;
}

export function periodText(start: DateValue, end: DateValue, form = DAY_FORMAT): string {
  const [from, to] = [dayText(start, form), dayText(end, form)];
  return from && from === to ? from : `${from} - ${to}`;
}
