let latest = 0;

/**
 * Now, as ISO text, and never the same moment twice in one window: ids are made from it, and two records of one
 * millisecond would overwrite each other.
 */
export function timeStamp(): string {
  const now = Date.now();
  const isClockSetBack = now < latest - 60_000;
  latest = now > latest || isClockSetBack ? now : latest + 1;
  return new Date(latest).toISOString();
}
