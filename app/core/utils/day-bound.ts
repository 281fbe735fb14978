import { endOfDay, startOfDay } from 'date-fns';
import { readDate } from './dates';

/** The bounds of a calendar day on this computer's clock. */
export class DayBound {
  /** The start or the end of the date's day; without a bound its start. What is no date comes back unchanged. */
  static help(date: Date, bound?: 'start' | 'end'): Date;
  static help<Value>(date: Value, bound?: 'start' | 'end'): Date | Value;
  static help(date: unknown, bound?: 'start' | 'end'): unknown {
    const moment = readDate(date);
    if (!moment) return date;
    return bound === 'end' ? endOfDay(moment) : startOfDay(moment);
  }
}
