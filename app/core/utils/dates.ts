import { format } from 'date-fns';

/** A date, an ISO text or any other date text, or a time stamp of the cloud; nothing when it is no date. */
export function readDate(value: unknown): Date | undefined {
  if (value === null || value === undefined || value === '' || typeof value === 'boolean') return undefined;
  const stamp = value as { seconds?: unknown; $date?: unknown };
  const date =
    value instanceof Date
      ? value
      : typeof stamp.seconds === 'number'
        ? new Date(stamp.seconds * 1000)
        : new Date(typeof stamp.$date === 'string' ? stamp.$date : (value as string | number));
  return Number.isNaN(date.getTime()) ? undefined : date;
}

/** The date in the given form (the letters of date-fns), or the other text when it is none. */
export function dateInWords(value: unknown, form: string, otherwise: string): string {
  const date = readDate(value);
  return date ? format(date, form) : otherwise;
}
