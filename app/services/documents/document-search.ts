/** Values that one "in" condition may hold. */
const MOST_PARTIES = 10;

/** Numbers begin with the year: a text whose first digit is 2 is one, whatever stands before it. */
export const isDocumentNumber = (text: string): boolean => /^\D*2/.test(text);

/**
 * What a list of documents is asked for when a text is typed: the ids of the parties that it names, joined by commas,
 * or else the text itself, as a part of a number.
 */
export async function documentSearch(
  text: string,
  findParties: (text: string) => Promise<readonly { _id: string }[]>,
): Promise<string> {
  if (!text || isDocumentNumber(text)) return text;
  return (await findParties(text)).map(({ _id }) => _id).join(',') || text;
}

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
