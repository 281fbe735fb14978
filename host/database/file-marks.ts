import { createHash } from 'node:crypto';
import type { FieldMap } from '../../contracts/cloud';

/**
 * Field of a cloud record that tells which files belong to it: name to a digest of the content, or null when the file
 * was removed. Pulled with the record, it shows the other tills that a picture is new.
 */
const MARKS = '_files';

// Dots separate fields where a single one is written.
const markOf = (name: string) => name.replaceAll('.', ',');
const nameOf = (mark: string) => mark.replaceAll(',', '.');

/** The fields that tell the record's other readers of a file; without data, that it is gone. */
export function fileMark(name: string, data?: Uint8Array): FieldMap {
  const digest = data && createHash('sha256').update(data).digest('base64url').slice(0, 22);
  return { [`${MARKS}.${markOf(name)}`]: digest ?? null };
}

/** The files that a record tells of, and whether the record of before told the same. */
export function markedFiles(record: FieldMap, before: FieldMap = {}) {
  const old = (before[MARKS] ?? {}) as FieldMap;
  return Object.entries((record[MARKS] ?? {}) as FieldMap).map(([mark, digest]) => ({
    name: nameOf(mark),
    isThere: !!digest,
    isKnown: digest === old[mark],
  }));
}
