import { createHash } from 'node:crypto';
import type { StoredDocument } from '../../contracts/database';
import type { WantedFile } from '../../contracts/gateway';

/**
 * Field of a cloud record that tells which files belong to it: name to a digest of the content, or null when the file
 * was removed. Pulled with the record, it shows the other tills that a picture is new.
 */
const MARKS = '_files';
type Marks = Record<string, string | null>;

// Dots separate fields where a single one is written.
const markOf = (name: string) => name.replaceAll('.', ',');
const nameOf = (mark: string) => mark.replaceAll(',', '.');

export function fileMark(name: string, data: Uint8Array | undefined): Marks {
  const digest = data && createHash('sha256').update(data).digest('base64url').slice(0, 22);
  return { [`${MARKS}.${markOf(name)}`]: digest ?? null };
}

/** What to do about a pulled document's files: those to fetch, and those that are gone in the cloud but still here. */
export function fileChanges(now: StoredDocument, before?: StoredDocument): { wanted: WantedFile[]; gone: string[] } {
  const marks = Object.entries((now[MARKS] ?? {}) as Marks);
  const old = (before?.[MARKS] ?? {}) as Marks;
  const isHere = (mark: string) => now._attachments?.[nameOf(mark)] !== undefined;
  const wanted = marks.filter(([mark, digest]) => digest && (digest !== old[mark] || !isHere(mark)));
  const gone = marks.filter(([mark, digest]) => !digest && old[mark] && isHere(mark));
  const colon = now._id.indexOf(':');
  const place = { collection: now._id.slice(0, colon), key: now._id.slice(colon + 1) };
  return {
    wanted: wanted.map(([mark]) => ({ _id: now._id, name: nameOf(mark), file: { ...place, name: nameOf(mark) } })),
    gone: gone.map(([mark]) => nameOf(mark)),
  };
}
