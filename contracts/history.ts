import type { CloudWrite, FieldMap } from './cloud';

/**
 * How a till finds out that the server was put back from an older copy, and what it then sends again.
 *
 * Each step of an account's history has a mark: its stamp and a random ending. Answers name the latest one in this
 * header, and a till shows the latest that it has heard with every request. A server that doesn't know it has lost that
 * step, whatever was written to it since: it answers 412 with the code below, and does nothing.
 */
export const MARK_HEADER = 'savanto-mark';
export const SERVER_BEHIND = 'server/behind';

/** Marks sort as their stamps do. */
export const stampOf = (mark: string): string => mark.split('/')[0]!;

/** How long a till keeps what the server has confirmed. */
export const KEPT_DAYS = 60;

/** What the server has done in one step, told so that it can be done again. */
export interface Deed {
  kind: 'deed';
  /** Each is done once. */
  id: string;
  /** The stamp that it first had. */
  at: string;
  writes: CloudWrite[];
  /** Places of the writes that found no record and made one. */
  made: number[];
  /** For a settlement, the pending lot as it was settled: the writes take its goods out of the lots that it names. */
  settled?: FieldMap;
}

/** A call of the REST API that comes to the same whenever it is made. */
export interface RepeatableCall {
  kind: 'call';
  path: string;
  body: unknown;
}

export type Confirmed = Deed | RepeatableCall;

/** A record as a till has it, whoever wrote it. */
export interface HeldRecord {
  kind: 'held';
  collection: string;
  key: string;
  /** Its stamp on the till. */
  at: string;
  data: FieldMap;
  /** The server's copy is older than the deeds that this till keeps: the record counts as it is, a lot's too. */
  isAllThereIs: boolean;
}

export interface LostRequest {
  marks: string[];
}

export interface LostAnswer {
  /** Those of the marks that the server doesn't know. */
  lost: string[];
  /** The stamp of the last step that it has before the first of them; empty when there is none. */
  lastBefore: string;
}

export interface ResendRequest {
  /** The latest stamp that the till has seen: the server's go on behind it, whatever its clock says. */
  after: string;
  entries: (Deed | HeldRecord)[];
}

export interface ResendAnswer {
  /** Places of the entries that could not be done again. */
  refused: number[];
}

/** What the people at a till are told, once it has sent what it holds. */
export interface Rollback {
  /** About when the server's copy was made; empty when it has nothing of the account. */
  copiedAt: string;
  /** Sales of this till that the server had lost, and has taken again. */
  sales: number;
  /** Changes that the server did not take again. */
  refused: number;
  /** The copy is older than what this till has kept. */
  isIncomplete: boolean;
}
