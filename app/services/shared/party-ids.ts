/** Values that one "in" condition may hold. */
const MOST_PARTIES = 10;

/** The parties that a search names, if it names any. Ids keep their letter case behind the colon. */
export function partyIds(find: string, parties: 'customers' | 'contacts'): string[] | undefined {
  if (!find.toLowerCase().startsWith(`${parties}:`)) return undefined;
  return find
    .split(',')
    .map(part => part.trim())
    .filter(Boolean)
    .slice(0, MOST_PARTIES)
    .map(part => `${parties}:${part.slice(part.indexOf(':') + 1)}`);
}
