const FRESH = 15_000;

/**
 * Whether a synchronisation that was stamped with this text is still under way. Its window renews the stamp as long
 * as it works; one that has crashed leaves a stamp that grows old.
 */
export function isUnderWay(stamp: string, now: number): boolean {
  if (!stamp) return false;
  const age = now - Date.parse(stamp);
  // A stamp from the future comes from a clock since put right, a broken one from nobody: neither is waited for.
  return age >= 0 && age <= FRESH;
}
