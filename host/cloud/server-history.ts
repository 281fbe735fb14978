import { ROUTES } from '../../contracts/cloud-api';
import type { Confirmed } from '../../contracts/history';
import type { AccountStore } from '../database';
import type { Access, Witness } from './access';
import { Resending } from './resending';
import { Rounds } from './rounds';
import { CloudError, noAnswer } from './server-client';

export interface HistoryLine {
  access(): Access;
  isReached(): boolean;
  /** The server was found to be behind, or has got what this till holds. */
  changed(): void;
  log(message: string, error?: unknown): void;
}

/**
 * Knows how far one account's history had come on the server. From the moment that the server turns out to be behind
 * it, until it has been sent what this till holds, the till works as it does without a network.
 */
export class ServerHistory implements Witness {
  isBehind = false;
  private latest = '';
  private known: Promise<void> | undefined;
  private readonly rounds = new Rounds(
    () => this.resend(),
    () => this.line.isReached(),
  );

  constructor(
    readonly store: AccountStore,
    private readonly line: HistoryLine,
  ) {
    void this.check();
  }

  async mark(): Promise<string> {
    await this.recall();
    if (this.isBehind) throw noAnswer();
    return this.latest;
  }

  async heard(mark: string): Promise<void> {
    if (this.isBehind || mark <= this.latest) return;
    this.latest = mark;
    // The answer is good all the same, and the next mark stands for this one.
    await this.store.history.change({ mark }).catch((error: unknown) => {
      if (this.store.isOpen) this.line.log('The server’s mark could not be kept.', error);
    });
  }

  async keep(mark: string, entries: Confirmed[]): Promise<void> {
    if (entries.length && this.store.isOpen) await this.store.history.keep(mark, entries);
  }

  /** Without a mark, or with the present one: a refusal that was long on its way may be about what is mended by now. */
  fellBehind(shown = this.latest): void {
    if (this.isBehind || shown !== this.latest) return;
    this.isBehind = true;
    this.line.log('The server is behind what it had confirmed: it was put back from an older copy.');
    this.line.changed();
    this.rounds.wake();
  }

  /** Asks the server, so that a till that is only standing by notices too. Never rejects. */
  async check(): Promise<void> {
    try {
      await this.recall();
      if (this.isBehind) this.rounds.wake();
      else if (this.latest && this.line.isReached()) await this.line.access().json(ROUTES.status);
    } catch {
      // Every other request shows the mark as well.
    }
  }

  close(): void {
    this.rounds.close();
  }

  /** Every request waits for this: what fails once must not keep the till from its server until the next start. */
  private recall(): Promise<void> {
    return (this.known ??= this.store.history.state().then(
      ({ mark = '', resending }) => {
        this.latest = mark;
        if (resending) this.fellBehind();
      },
      (error: unknown) => {
        this.known = undefined;
        throw error;
      },
    ));
  }

  private async resend(): Promise<boolean> {
    if (!this.isBehind) return true;
    if (!this.line.isReached()) return false;
    try {
      this.latest = await new Resending(this.line.access(), this.store.history, this.latest).run();
    } catch (error) {
      if (!this.store.isOpen) this.close();
      else if (!(error instanceof CloudError) || error.status)
        this.line.log('The server has not caught up yet.', error);
      return false;
    }
    this.isBehind = false;
    this.line.changed();
    return true;
  }
}
