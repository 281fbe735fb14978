import { SERVER_UNWELL, isFinalRefusal, type CommitAnswer } from '../../contracts/cloud-api';
import type { CloudCommit, CloudWrite } from '../../contracts/cloud';
import type { AccountStore } from '../database';
import { Rounds } from './rounds';
import { CloudError } from './server-client';

/** Commits read at a time. */
const PORTION = 20;
/** How long a caller waits for the server before the write counts as made here. */
const CALLER_PATIENCE = 2_500;
/** The one answer that may be a commit's own fault. Every other trouble is waited out, however long it lasts. */
const SERVER_FAILED = 500;
/** Failures of the server over one commit, before it is looked whether it is the commit's fault. */
const SUSPICIOUS = 3;
/** No answer, or a proxy that had none from the server behind it: the server may have done its work. */
const UNANSWERED = [0, 502, 503, 504];

export interface Delivery {
  send(commit: CloudCommit): Promise<Pick<CommitAnswer, 'stamps'>>;
  isReached(): boolean;
  /** An answer takes long: is the server still there? */
  doubt(): void;
  refused(writes: CloudWrite[], error: CloudError): void;
  log(message: string, error?: unknown): void;
}

interface WaitingCaller {
  settle(sent: boolean): void;
  reject(error: CloudError): void;
}

/** Sends the commits that wait in one account's outbox, in order, each until the server has taken it. */
export class OutboxSender {
  private readonly rounds = new Rounds(
    () => this.sendAll(),
    () => this.delivery.isReached(),
    () => this.release(),
  );
  /** Callers who wait for the server's own answer, by commit. */
  private readonly callers = new Map<string, WaitingCaller>();
  private readonly appending = new Set<Promise<unknown>>();
  private readonly failures = new Map<string, number>();
  /** Sent without an answer: the server may have taken it or not. */
  private unanswered: CloudCommit | undefined;
  /** The last in the queue of those who need the outbox and the server to stand still. */
  private turn: Promise<unknown> = Promise.resolve();
  private readonly unlisten: () => void;

  constructor(
    readonly store: AccountStore,
    private readonly delivery: Delivery,
  ) {
    this.unlisten = store.outbox.onAppended(() => this.rounds.wake());
    this.rounds.wake();
  }

  /**
   * Puts writes behind everything that waits. True when the server has them; false when they wait safely.
   * Rejects only when they could not be stored or the server refuses them.
   */
  async write(writes: CloudWrite[], wait: boolean, insists = false): Promise<boolean> {
    const stored = this.store.outbox
      .append(writes)
      .then(id => (wait ? { answer: this.answerTo(id, insists) } : undefined));
    this.appending.add(stored);
    const caller = await stored.finally(() => this.appending.delete(stored));
    this.rounds.wake();
    return caller ? caller.answer : false;
  }

  flush(patience?: number): Promise<void> {
    return this.rounds.flush(patience);
  }

  /**
   * Does something while no commit leaves the outbox, so that what waits and what the server has fit together. Rejects
   * when that can't be told: a change that the server has taken already would be laid over its records once more.
   */
  still<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.inTurn(async () => {
      const error = this.unanswered && (await this.sendOne(this.unanswered));
      if (this.unanswered) throw error;
      return work();
    });
  }

  close(): void {
    this.unlisten();
    this.rounds.close();
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.turn.then(work);
    this.turn = result.catch(() => undefined);
    return result;
  }

  /** False when something is left that can't be sent now. */
  private async sendAll(): Promise<boolean> {
    try {
      while (!this.rounds.isClosed) {
        if (!this.delivery.isReached()) return false;
        const commits = await this.store.outbox.next(PORTION);
        if (!commits.length) return true;
        if (!(await this.sendPortion(commits))) return false;
      }
    } catch (error) {
      if (!this.store.isOpen) this.close();
      else this.delivery.log('The outbox could not be read.', error);
    }
    return false;
  }

  private async sendPortion(commits: CloudCommit[]): Promise<boolean> {
    const suspects: [CloudCommit, CloudError][] = [];
    for (const commit of commits) {
      if (this.rounds.isClosed) return false;
      const error = await this.inTurn(() => this.sendOne(commit));
      if (!error) {
        // Others go through: the server is well, but it can't digest these.
        for (const [suspect, reason] of suspects.splice(0)) await this.refuse(suspect, reason);
        continue;
      }
      if (error.status !== SERVER_FAILED) return false;
      const failures = (this.failures.get(commit.id) ?? 0) + 1;
      this.failures.set(commit.id, failures);
      if (failures < SUSPICIOUS) return false;
      suspects.push([commit, error]);
    }
    return !suspects.length;
  }

  /** Answers the failure after which the commit stays where it is. */
  private async sendOne(commit: CloudCommit): Promise<CloudError | undefined> {
    this.unanswered = commit;
    try {
      const { stamps } = await this.delivery.send(commit);
      await this.store.outbox.done(commit.id, stamps);
      (await this.callerOf(commit))?.settle(true);
    } catch (error) {
      if (!(error instanceof CloudError)) throw error;
      if (!UNANSWERED.includes(error.status) || error.code === SERVER_UNWELL) this.unanswered = undefined;
      if (!isFinalRefusal(error.status)) return error;
      await this.refuse(commit, error);
    }
    this.unanswered = undefined;
    this.failures.delete(commit.id);
    return undefined;
  }

  private async refuse(commit: CloudCommit, error: CloudError): Promise<void> {
    const caller = await this.callerOf(commit);
    if (caller) {
      await this.store.outbox.remove(commit.id);
      caller.reject(error);
    } else {
      await this.store.outbox.setAside(commit.id, `${error.status} ${error.code}: ${error.message}`);
      this.delivery.refused(commit.writes, error);
    }
  }

  private async callerOf({ id }: CloudCommit): Promise<WaitingCaller | undefined> {
    // A commit can be sent before the one who made it knows its id.
    await Promise.allSettled(this.appending);
    return this.callers.get(id);
  }

  private answerTo(id: string, insists: boolean): Promise<boolean> {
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
        if (!insists) settle(false);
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
  private release(): void {
    for (const caller of [...this.callers.values()]) caller.settle(false);
  }
}
