/*
 * Runs the account databases in the caller's thread or in a worker, behind one interface of
 * promises. The direct engine goes straight to Accounts. The thread engine numbers each request,
 * keeps its promise's two functions in pending and posts it; the answer with the same number
 * settles the promise, while events carry no number and go to the event handlers. The worker
 * starts with the first request. After one dies, the next request starts another, which is first
 * told to open the folders noted in opened.
 */
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import { Accounts, type AccountMethod, type EngineEvents } from './accounts';
import { DatabaseError } from './database-error';

/** The account databases, wherever they work. Calls of one engine are done in the order in which they are made. */
export interface Engine {
  open(folder: string, syncs: boolean): Promise<void>;
  close(folder: string): Promise<void>;
  destroy(folder: string): Promise<void>;
  call(folder: string, method: AccountMethod, args: unknown[]): Promise<unknown>;
  end(): Promise<void>;
}

export type EngineRequest =
  | { id: number; kind: 'open'; folder: string; syncs: boolean }
  | { id: number; kind: 'close' | 'destroy'; folder: string }
  | { id: number; kind: 'call'; folder: string; method: AccountMethod; args: unknown[] }
  | { id: number; kind: 'end' };

/**
 * Errors travel as plain fields, since cloning between threads would lose the class and status of
 * a DatabaseError; answered builds it anew.
 */
export type EngineAnswer =
  | { id: number; value: unknown }
  | { id: number; error: { status: number; message: string; data?: unknown } }
  | { event: keyof EngineEvents; folder: string; reason: string };

/** A thread of its own when the program runs as built; the caller's thread otherwise. */
export function createEngine(events: EngineEvents): Engine {
  // Seen from host/database, this path is host/database/database/worker.js; where no such file
  // exists, the direct engine is taken.
  const worker = fileURLToPath(new URL('./database/worker.js', import.meta.url));
  return existsSync(worker) ? new ThreadEngine(worker, events) : new DirectEngine(events);
}

export class DirectEngine implements Engine {
  private readonly accounts: Accounts;

  constructor(events: EngineEvents) {
    this.accounts = new Accounts(events);
  }

  async open(folder: string, syncs: boolean): Promise<void> {
    this.accounts.openFolder(folder, syncs);
  }

  async close(folder: string): Promise<void> {
    this.accounts.closeFolder(folder);
  }

  async destroy(folder: string): Promise<void> {
    this.accounts.destroyFolder(folder);
  }

  async call(folder: string, method: AccountMethod, args: unknown[]): Promise<unknown> {
    return this.accounts.call(folder, method, args);
  }

  async end(): Promise<void> {
    this.accounts.closeAll();
  }
}

interface Pending {
  done: (value: unknown) => void;
  failed: (error: unknown) => void;
}

/**
 * Omit on the union itself would leave only the shared field kind; the conditional type takes each
 * member separately.
 */
type Unnumbered<Request> = Request extends unknown ? Omit<Request, 'id'> : never;

export class ThreadEngine implements Engine {
  private thread: Worker | undefined;
  private readonly pending = new Map<number, Pending>();
  private readonly opened = new Map<string, boolean>();
  private last = 0;

  constructor(
    private readonly file: string,
    private readonly events: EngineEvents,
  ) {}

  async open(folder: string, syncs: boolean): Promise<void> {
    await this.ask({ kind: 'open', folder, syncs });
    // Noted only after success, so a restart doesn't repeat an opening that failed.
    this.opened.set(folder, syncs);
  }

  async close(folder: string): Promise<void> {
    // Forgotten before asking: ask may start a new thread, which would otherwise open the folder
    // just to close it.
    this.opened.delete(folder);
    await this.ask({ kind: 'close', folder });
  }

  async destroy(folder: string): Promise<void> {
    this.opened.delete(folder);
    await this.ask({ kind: 'destroy', folder });
  }

  call(folder: string, method: AccountMethod, args: unknown[]): Promise<unknown> {
    return this.ask({ kind: 'call', folder, method, args });
  }

  async end(): Promise<void> {
    if (!this.thread) return;
    this.opened.clear();
    // Waits for the answer first, as terminate alone would cut off work still queued.
    await this.ask({ kind: 'end' });
    await this.thread.terminate();
  }

  private ask(request: Unnumbered<EngineRequest>): Promise<unknown> {
    const thread = (this.thread ??= this.start());
    const id = ++this.last;
    return new Promise((done, failed) => {
      this.pending.set(id, { done, failed });
      thread.postMessage({ ...request, id });
    });
  }

  private start(): Worker {
    const thread = new Worker(this.file);
    thread.on('message', (answer: EngineAnswer) => this.answered(answer));
    // A thread that dies takes its unanswered calls with it; the next call finds a new one with the same accounts.
    const ended = (error?: unknown) => {
      // A crash raises both error and exit. The first clears thread, so the second stops here, and
      // a late exit can't fail the calls of a successor.
      if (this.thread !== thread) return;
      this.thread = undefined;
      const reason = error instanceof Error ? error.message : 'it has ended';
      for (const { failed } of this.pending.values())
        failed(new DatabaseError(500, `The database had to be started again: ${reason}.`));
      this.pending.clear();
    };
    thread.on('error', ended);
    thread.on('exit', () => ended());
    // Ids of real requests begin at 1, so an answer to 0 finds nobody in pending and is dropped.
    // These go out before the request that caused the start.
    for (const [folder, syncs] of this.opened) thread.postMessage({ id: 0, kind: 'open', folder, syncs });
    return thread;
  }

  private answered(answer: EngineAnswer): void {
    if ('event' in answer) {
      this.events[answer.event](answer.folder, answer.reason);
      return;
    }
    const caller = this.pending.get(answer.id);
    this.pending.delete(answer.id);
    if ('error' in answer)
      caller?.failed(new DatabaseError(answer.error.status, answer.error.message, answer.error.data));
    else caller?.done(answer.value);
  }
}
