/** How far a list has been read. */
export interface Paging<Entry> {
  latestItem?: Entry;
  skip?: number | null;
  startkey?: string | null;
}

/** The letters whose records have been loaded, for lists that are read letter by letter. */
export interface Lettered {
  charIndexes: string[];
}

interface Row {
  _id?: string;
  _key?: string | null;
  name?: string;
}

export interface Page<Entry> extends Paging<Entry> {
  charIndex?: string;
}

/** What an answer says of a page, so that the list can go on behind it. */
export function pageOf<Entry extends Row>(entries: readonly Entry[]): Page<Entry> {
  const latestItem = entries.at(-1);
  const [charIndex] = latestItem?.name?.trim() ?? '';
  return { latestItem, skip: 1, startkey: latestItem?._key || latestItem?._id || null, charIndex };
}

/** The list with a page behind it. A page that ends as the list does has come twice. */
export function appended<Entry extends Row>(list: Entry[], page: readonly Entry[], latest: Entry | undefined): Entry[] {
  const isRepeated = !!latest?._id && latest._id === list.at(-1)?._id;
  return isRepeated ? list : [...list, ...page];
}

/** The same for people, of whom none is listed twice. */
export function appendedNew<Entry extends Row>(list: Entry[], page: readonly Entry[]): Entry[] {
  const known = new Set(list.map(({ _id }) => _id));
  return [...list, ...page.filter(({ _id }) => _id && !known.has(_id) && known.add(_id))];
}

/** The paging fields after an answer. */
export function turned<Entry>(state: Paging<Entry>, page: Page<Entry>): Paging<Entry> {
  const { latestItem, skip, startkey } = page;
  return { latestItem, skip, startkey: startkey || state.startkey || null };
}

export function lettersWith(letters: string[], charIndex: string | undefined): string[] {
  const letter = charIndex?.toUpperCase();
  return letter && !letters.includes(letter) ? [...letters, letter] : letters;
}
