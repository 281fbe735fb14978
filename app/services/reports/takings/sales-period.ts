import { differenceInDays, format } from 'date-fns';

export interface SalesPeriod {
  start: Date;
  end: Date;
}

export const MOST_DAYS = 31;

export const isTooLong = ({ start, end }: SalesPeriod): boolean => differenceInDays(end, start) + 1 > MOST_DAYS;

/** What a report is called that was given no name. */
export function periodName({ start, end }: SalesPeriod, worth: number): string {
  const days = [...new Set([start, end].map(day => format(day, 'dd/MM/yy')))].join('-');
  return worth > 0 ? `${days}, มูลค่า ฿${worth}` : days;
}
