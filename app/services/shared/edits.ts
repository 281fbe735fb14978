import type { CloudWrite } from '../../../contracts/cloud';
import type { NewDocument, StoredDocument } from '../../../contracts/database';
import type { LocalDatabaseApi } from '../../core/database';
import { statusOf } from './failures';

/** A record as it came from the local database. */
export type Stored<Fields> = Fields & StoredDocument;

/** A changed record with everything that stands or falls with it. */
export interface Edit<Fields> {
  record: Stored<Fields>;
  /** Further records of this computer. */
  others?: NewDocument[];
  /** Histories, movements and the like. */
  cloud?: CloudWrite[];
}

/**
 * Reads a record, lets it be changed and writes it together with its traces. After somebody else's change in between
 * it is read again once; then, and for every other reason, the edit fails and nothing of it is stored.
 */
export function editRecord<Fields, Done extends Edit<Fields> = Edit<Fields>>(
  db: LocalDatabaseApi,
  read: () => Promise<Stored<Fields>>,
  change: (stored: Stored<Fields>) => Done | Promise<Done>,
): Promise<Done> {
  return againOnConflict(async () => {
    const edit = await change(await read());
    const documents = [edit.record, ...(edit.others ?? [])];
    const [written] = await db.commit(documents, edit.cloud);
    return { ...edit, record: { ...edit.record, _rev: written?._rev } };
  });
}

/** Does work that reads and writes once more when somebody else has changed a record in between. */
export async function againOnConflict<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    if (statusOf(error) !== 409) throw error;
    return work();
  }
}

/** The stored record, or nothing when it is missing or can't be read: callers have a failure of their own for it. */
export async function readRecord<Fields>(
  db: LocalDatabaseApi,
  id: string | undefined,
): Promise<Stored<Fields> | undefined> {
  if (!id) return undefined;
  return db.one<Stored<Fields>>(id).catch(() => undefined);
}

/** The stored record, or a rejection with the given refusal. */
export async function requireRecord<Fields>(
  db: LocalDatabaseApi,
  id: string | undefined,
  refusal: object,
): Promise<Stored<Fields>> {
  const stored = await readRecord<Fields>(db, id);
  if (!stored) throw refusal;
  return stored;
}
