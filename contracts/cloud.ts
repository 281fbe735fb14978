import type { FieldChoice } from './field-choice';

/** A record as it travels: plain data, with the marks below for what JSON can't say. */
export type FieldMap = Record<string, unknown>;

/** A true date-time. Most stamps are ISO texts; range queries must never mix the two. */
export interface CloudDate {
  $date: string;
}

/** Adds to a number where it is stored, so that two tills never overwrite each other's change. */
export interface CloudIncrement {
  $increment: number;
}

/** Takes the field out of the record. */
export interface CloudRemoval {
  $remove: true;
}

/** Puts a record in the place of the one in this field, where merging would mix the two. */
export interface CloudReplacement {
  $replace: FieldMap;
}

/** Changes single entries of a list by their `_id`, so that what another till has done to the others stays. */
export interface CloudEntries {
  $entries: {
    added: FieldMap[];
    /** The `_id` and the changed fields. An entry that is gone doesn't come back by them. */
    changed: FieldMap[];
    removed: string[];
  };
}

export const increment = (by: number): CloudIncrement => ({ $increment: by });
export const removal = (): CloudRemoval => ({ $remove: true });
export const cloudDate = (value: Date): CloudDate => ({ $date: value.toISOString() });

export type Operator = '==' | '!=' | '<' | '<=' | '>' | '>=' | 'in' | 'contains';

/**
 * A field may be dotted (`branch._id`). A missing field counts as null; "in" takes at most 10 values; "contains" finds a
 * part of a text, whatever the case of its Latin letters.
 */
export type Condition = [field: string, operator: Operator, value: unknown];

export interface CloudQuery {
  collection: string;
  where?: Condition[];
  orderBy?: [field: string, direction: 'asc' | 'desc'][];
  /** Start after a value of the first ordering, or after a document: dates are not unique, documents are. */
  startAfter?: { value: unknown } | { key: string };
  limit?: number;
  /** A client's list holds no more of each record than this. Not for records that are stored again. */
  only?: FieldChoice;
}

export interface CloudDocument {
  key: string;
  data: FieldMap;
}

/**
 * One change of one record.
 * - `set` replaces the record, `merge` lays the given fields over it (deeply) and creates it when missing
 * - `update` changes the given (dotted) fields and fails with "No document to update" when there is no record
 * - `create` writes only when there is no record yet, and otherwise leaves it as it is
 * - `expect` writes nothing, but the whole commit is refused (409) when the record has other values than these;
 *   a missing field, or record, counts as null
 */
export interface CloudWrite {
  collection: string;
  key: string;
  kind: 'set' | 'merge' | 'update' | 'create' | 'delete' | 'expect';
  fields: FieldMap;
}

/** Writes that stand or fall together. The id is made by the till; the server applies each id once. */
export interface CloudCommit {
  id: string;
  writes: CloudWrite[];
}

/**
 * Bytes that the writes of one commit may have as JSON; their number is free. The largest deed of a shop, the import of
 * its catalogue, has about 2 kB for each product.
 */
export const LARGEST_COMMIT = 64 * 1024 * 1024;

/** The server's stamps, in the order of the writes. */
export interface CloudCommitAnswer {
  stamps: { collection: string; key: string; $syncedAt: string }[];
  /** The commit's own stamp, and the places of the writes that made a record: the till keeps them with it. */
  at: string;
  made: number[];
}
