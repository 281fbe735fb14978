import type { Contact } from '../../core/records';
import type { ListOptions, SearchOptions } from '../../services/people';
import { pageOf, type Lettered, type Page, type Paging } from '../frame';

const PAGE_SIZE = 16;

export interface PageRequest {
  /** The list goes on from this letter. */
  charIndex?: string | null;
  find?: string | null;
  /** False for a refresh without a placeholder. */
  isLoading?: boolean;
}

/** Where people come from: contacts or customers. */
export interface PeopleSource<Person> {
  collection: 'contacts' | 'customers';
  byName(letters: readonly string[], options: ListOptions): Promise<Person[]>;
  search(text: string, options: SearchOptions, listed: readonly Person[]): Promise<Person[]>;
}

/** The people who come next, none of whom is listed yet. */
export async function nextPeople<Person extends Contact>(
  { collection, byName, search }: PeopleSource<Person>,
  { charIndex, find }: PageRequest,
  listed: readonly Person[],
  { startkey, charIndexes }: Paging<Person> & Lettered,
): Promise<{ people: Person[]; page: Page<Person> }> {
  const startIndex = listed.length;
  if (find?.trim()) {
    const people = await search(find, { limit: PAGE_SIZE, startIndex, charIndexes }, listed);
    return { people, page: pageOf(people) };
  }
  const start = charIndex ? `${collection}:${charIndex.trim().toLowerCase()}` : startkey;
  // Several may bear the name at which the list ended, and that one may be gone: all of the name are read again.
  const known = new Map(listed.filter(({ _key }) => _key === start).map(person => [person._id, person]));
  const options = { startkey: start, limit: PAGE_SIZE + known.size, startIndex: startIndex - known.size };
  const people = (await byName(charIndexes, options)).filter(({ _id }) => !known.has(_id));
  return { people, page: pageOf(people) };
}
