/** Numbers begin with the year: a text whose first digit is 2 is one, whatever stands before it. */
const isDocumentNumber = (text: string): boolean => /^\D*2/.test(text);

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
