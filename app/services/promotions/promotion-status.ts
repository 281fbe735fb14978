import { startOfDay } from 'date-fns';
import { readDate } from '../../core/utils';

export type PromotionStatus = 'pending' | 'active' | 'completed';

/** Where a promotion stands at the start of a day; nothing when its dates say nothing. */
export function statusOn(
  day: Date,
  { startDate, endDate }: { startDate?: unknown; endDate?: unknown },
): PromotionStatus | undefined {
  const [start, end] = [readDate(startDate), readDate(endDate)];
  if (!start || !end) return undefined;
  const now = startOfDay(day);
  if (now >= end) return 'completed';
  return now >= start ? 'active' : 'pending';
}
