import type { PersonLink } from '../../../contracts/rules';
import type { ReportKind } from './report-kinds';

/** What every kind is asked with. */
export interface ReportRequest {
  user?: PersonLink;
  branch?: PersonLink;
  name: string;
}

/** From the start of the first day to the end of the last. */
export interface ReportPeriod {
  start: Date;
  end: Date;
}

export interface ReportProgress {
  stage: 'reading' | 'counting' | 'storing';
  /** How much of the stage is done, from 0 to 1, where that is known. */
  share?: number;
}

/** What a generator is given besides its request. */
export interface ReportWork {
  /** The request's branch, or the main one. */
  branchId: string;
  /** The moment of the request. */
  now: Date;
  /** Tells how far the reading of the sources has come. */
  reading(done: number, all: number): void;
  /** For a long loop: it shows its progress and lets the till go on selling. */
  each<Item>(items: readonly Item[], visit: (item: Item, index: number) => void): Promise<void>;
}

export interface ReportContent<Row = object, Fields = object> {
  /** The kind's own fields of the head: its filters, counts and sums. */
  fields: Fields;
  rows: Row[];
  /** In place of the request's. */
  name?: string;
  /** Stored as `date`, in ISO texts, in the head and in the entry of the list. */
  period?: ReportPeriod;
}

/** What a kind of report is to the storage. */
export interface ReportGenerator<Request extends ReportRequest = ReportRequest> {
  readonly kind: ReportKind;
  /** Undefined when there is nothing to report. A source that can't be read rejects: that is never "nothing". */
  generate(request: Request, work: ReportWork): Promise<ReportContent | undefined>;
}

/** An expected failure. Its reason is a key below `page.toast` of the kind's texts, or else below `reports.refusal`. */
export class ReportRefusal extends Error {
  constructor(readonly reason: string) {
    super(`No report: ${reason}.`);
  }
}
