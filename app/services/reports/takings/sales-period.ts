import { differenceInDays, format } from 'date-fns';
import type { ReportPeriod } from '../report-generator';

const MOST_DAYS = 31;

export const isTooLong = ({ start, end }: ReportPeriod): boolean => differenceInDays(end, start) + 1 > MOST_DAYS;

/** What a report is called that was given no name. */
export function periodName({ start, end }: ReportPeriod, worth: number): string {
  const days = [...new Set([start, end].map(day => format(day, 'dd/MM/yy')))].join('-');
  return worth > 0 ? `${days}, มูลค่า ฿${worth}` : days;
}
