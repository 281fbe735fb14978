import { isFinalRefusal, type CommitAnswer } from '../../contracts/cloud-api';
import type { CloudWrite } from '../../contracts/cloud';
import type { AccountStore, OutboxEntry } from '../database';
import { Pauses } from './pauses';
import { CloudError } from './server-client';

/** Entries read at a time: an attachment comes with its data. */
const PORTION = 20;
/** How long a caller waits for the server before the write counts as made here. */
const CALLER_PATIENCE = 2_500;
/** Failures of the server over one entry, before it is looked whether it is the entry's fault. */
const SUSPICIOUS = 3;

export interface Delivery {
  /** Hands an entry to the server, which answers a commit with its stamps. */
  send(entry: OutboxEntry): Promise<CommitAnswer | undefined>;
  isReached(): boolean;
  /** An answer takes long: is the server still there? */
  doubt(): void;
  refused(entry: OutboxEntry, error: CloudError): void;
  log(message: string, error?: unknown): void;
}

interface WaitingCaller {
  settle(sent: boolean): void;
  reject(error: CloudError): void;
}

/** Sends what waits in one account's outbox, in order, each entry until the server has taken it. */
export class OutboxSender {
  private readonly pauses = new Pauses(500, 60_000);
  /** Callers who wait for the server's own answer, by entry. */
  private readonly callers = new Map<string, WaitingCaller>();
  private readonly appending = new Set<Promise<unknown>>();
  private readonly failures = new Map<string, number>();
  private resting: (() => void)[] = [];
  private isRunning = false;
  private isAsked = false;
  private closed = false;
  /** The last in the queue of those who need the outbox and the server to stand still. */
  private turn: Promise<unknown> = Promise.resolve();
  private readonly unlisten: () => void;

  constructor(
    readonly store: AccountStore,
    private readonly delivery: Delivery,
  ) {
    this.unlisten = store.outbox.onAppended(() => this.wake());
    this.wake();
  }

  /**
   * Puts writes behind everything that waits. True when the server has them; false when they wait safely.
   * Rejects only when they could not be stored or the server refuses them.
   */
  async write(writes: CloudWrite[], wait: boolean): Promise<boolean> {
    const stored = this.store.outbox.append(writes).then(id => (wait ? { answer: this.answerTo(id) } : undefined));
    this.appending.add(stored);
    const caller = await stored.finally(() => this.appending.delete(stored));
    this.wake();
    return caller ? caller.answer : false;
  }

  /** Waits until nothing is left to send, or nothing more can be sent now. */
  async flush(patience?: number): Promise<void> {
    if (this.closed) return;
    let timer: NodeJS.Timeout | undefined;
    const rested = new Promise<void>(done => {
      this.resting.push(done);
      if (patience !== undefined) timer = setTimeout(done, patience).unref();
    });
    this.wake();
    await rested;
    clearTimeout(timer);
  }

  /** Does something while no entry leaves the outbox, so that what waits and what the server has fit together. */
  still<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.turn.then(work);
    this.turn = result.catch(() => undefined);
    return result;
  }

  wake(): void {
    this.isAsked = true;
    this.pauses.skip();
    if (!this.isRunning && !this.closed) void this.run();
  }

  close(): void {
    this.closed = true;
    this.unlisten();
    this.pauses.skip();
    this.rest();
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    while (this.isAsked && !this.closed) {
      this.isAsked = false;
      if (await this.sendAll()) {
        this.pauses.reset();
        continue;
      }
      this.rest();
      // When the server answers again, somebody wakes us.
      if (!this.delivery.isReached()) continue;
      await this.pauses.wait();
      this.isAsked = true;
    }
    this.isRunning = false;
    this.rest();
  }

  /** False when something is left that can't be sent now. */
  private async sendAll(): Promise<boolean> {
    try {
      while (!this.closed) {
        if (!this.delivery.isReached()) return false;
        const entries = await this.store.outbox.next(PORTION);
        if (!entries.length) return true;
        if (!(await this.sendPortion(entries))) return false;
      }
    } catch (error) {
      if (!this.store.isOpen) this.close();
      else this.delivery.log('The outbox could not be read.', error);
    }
    return false;
  }

  private async sendPortion(entries: OutboxEntry[]): Promise<boolean> {
    const suspects: [OutboxEntry, CloudError][] = [];
    for (const entry of entries) {
      if (this.closed) return false;
      const error = await this.still(() => this.sendOne(entry));
      if (!error) {
        // Others go through: the server is well, but it can't digest these.
        for (const [suspect, reason] of suspects.splice(0)) await this.refuse(suspect, reason);
        continue;
      }
      const failures = (this.failures.get(entry.id) ?? 0) + 1;
      this.failures.set(entry.id, failures);
      if (error.status < 500 || failures < SUSPICIOUS) return false;
      suspects.push([entry, error]);
    }
    return !suspects.length;
  }

  /** Answers the failure after which the entry stays where it is. */
  private async sendOne(entry: OutboxEntry): Promise<CloudError | undefined> {
    try {
      const answer = await this.delivery.send(entry);
      await this.store.outbox.done(entry.id, answer?.stamps);
      await this.callerOf(entry).then(caller => caller?.settle(true));
    } catch (error) {
      if (!(error instanceof CloudError)) throw error;
      if (!isFinalRefusal(error.status)) return error;
      await this.refuse(entry, error);
    }
    this.failures.delete(entry.id);
    return undefined;
  }

  private async refuse(entry: OutboxEntry, error: CloudError): Promise<void> {
    const caller = await this.callerOf(entry);
    if (caller) {
      await this.store.outbox.remove(entry.id);
      caller.reject(error);
    } else {
      await this.store.outbox.setAside(entry.id, `${error.status} ${error.code}: ${error.message}`);
      this.delivery.refused(entry, error);
    }
  }

  private async callerOf({ id }: OutboxEntry): Promise<WaitingCaller | undefined> {
    // An entry can be sent before the one who made it knows its id.
    await Promise.allSettled(this.appending);
    return this.callers.get(id);
  }

  private answerTo(id: string): Promise<boolean> {
    return new Promise((resolve, reject) => {
      const leave = () => {
        clearTimeout(patience);
        this.callers.delete(id);
      };
      const settle = (sent: boolean) => {
        leave();
        resolve(sent);
      };
      const patience = setTimeout(() => {
        settle(false);
        this.delivery.doubt();
      }, CALLER_PATIENCE);
      patience.unref();
      this.callers.set(id, {
        settle,
        reject(error) {
          leave();
          reject(error);
        },
      });
    });
  }

  /** Nothing more goes out for now: whoever waits for the server hears that the write is safe here. */
  private rest(): void {
    for (const caller of [...this.callers.values()]) caller.settle(false);
    for (const done of this.resting.splice(0)) done();
  }
}
