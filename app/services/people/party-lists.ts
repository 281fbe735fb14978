import { keyOf } from '../../../contracts/rules';
import { type LocalDatabase, LocalQuery } from '../../core/database';
import { type Contact, fillModel } from '../../core/records';
import { LAST, type Stored } from '../shared';
import type { PartyFields } from './records';

export interface ListOptions {
  /** A key of the name index: the collection, a colon and the name in lower case. */
  startkey?: string | null;
  endkey?: string | null;
  limit?: number | null;
  skip?: number | null;
  /** How many records the list shows already. */
  startIndex?: number | null;
}

export interface SearchOptions extends Omit<ListOptions, 'startkey' | 'endkey' | 'skip'> {
  /** The letters that the list shows already. */
  charIndexes?: readonly string[];
}

interface Found {
  key: string;
  doc: Stored<PartyFields>;
}

const SEARCHED = ['name', 'phoneNumber', 'email', 'taxId', 'keywords'];
const PUNCTUATION = /[`~!@#$^&*()_|+=?;:'",<>{}[\]\\/]+/g;

/** Customers or contacts in the order of their names, and by what was typed. */
export class PartyLists<Party extends Contact> {
  constructor(
    private readonly db: LocalDatabase,
    private readonly collection: 'customers' | 'contacts',
    private readonly view: string,
    private readonly create: (index: number, charIndex: string | null) => Party,
  ) {}

  async byName(letters: readonly string[] = [], options: ListOptions = {}): Promise<Party[]> {
    const { startkey, endkey, limit, skip, startIndex } = options;
    const { rows } = await this.db.query<Found['doc']>(this.view, {
      startkey: startkey || `${this.collection}:`,
      endkey: endkey || `${this.collection}:${LAST}`,
      limit: limit ?? undefined,
      skip: skip ?? undefined,
      include_docs: true,
    });
    const found = rows.flatMap(({ key, doc }) => (doc ? { key, doc } : []));
    return this.models(found, letters, startIndex);
  }

  /**
   * The next page behind the records that the list shows: names that begin with the text, then names that begin with
   * its first word, then whoever has all its words anywhere.
   */
  async search(typed: string, options: SearchOptions = {}, listed: readonly { _id: string }[] = []): Promise<Party[]> {
    const text = searched(typed);
    if (!text) return [];
    const page = new Page(listed, options.limit ?? Infinity);
    const reach = options.limit ? options.limit + listed.length : undefined;
    const [first = '', ...others] = text.split(' ');

    page.add(await this.namesFrom(text, text, { limit: reach }));
    if (!page.isFull && others.length) page.add(await this.namesFrom(first, others.join(' '), { filterLimit: reach }));
    if (!page.isFull) page.add(await this.anywhere(text, reach));
    return this.models(page.found, options.charIndexes, options.startIndex);
  }

  /** Whose name begins with the start and who has the text in some field. */
  private async namesFrom(
    start: string,
    text: string,
    most: { limit?: number; filterLimit?: number },
  ): Promise<Found[]> {
    const query = new LocalQuery(this.db.instance, this.view);
    const startkey = `${this.collection}:`;
    const range = { startkey, endkey: startkey + start, fields: SEARCHED, ...most };
    const rows = await query.find<Found['doc']>(start, this.collection, text, range);
    return rows.flatMap(({ key, doc }) => (doc ? { key, doc } : []));
  }

  private async anywhere(text: string, limit?: number): Promise<Found[]> {
    const { docs } = await this.db.find<Found['doc']>(SEARCHED, text, this.collection, undefined, { limit });
    return docs.flatMap(doc => (doc.$deletedAt ? [] : { key: doc._id, doc }));
  }

  /** The first record of each letter that isn't shown yet carries it. */
  private models(found: readonly Found[], letters: readonly string[] = [], startIndex?: number | null): Party[] {
    const shown = new Set(letters);
    return found.map(({ key, doc }, position) => {
      const letter = [...(doc.name ?? '').trim()][0]?.toUpperCase() ?? '';
      const isNew = letter !== '' && !shown.has(letter);
      shown.add(letter);
      const party = this.create((startIndex ?? 0) + position, isNew ? letter : null);
      return fillModel(party, { ...doc, docId: keyOf(doc._id), _key: key });
    });
  }
}

class Page {
  readonly found: Found[] = [];
  private readonly known: Set<string>;

  constructor(
    listed: readonly { _id: string }[],
    private readonly limit: number,
  ) {
    this.known = new Set(listed.map(({ _id }) => _id));
  }

  get isFull(): boolean {
    return this.found.length >= this.limit;
  }

  add(found: readonly Found[]): void {
    for (const entry of found) {
      if (this.isFull) return;
      if (this.known.has(entry.doc._id)) continue;
      this.known.add(entry.doc._id);
      this.found.push(entry);
    }
  }
}

const searched = (typed: string) => typed.replace(PUNCTUATION, ' ').trim().replace(/\s+/g, ' ').toLowerCase();
