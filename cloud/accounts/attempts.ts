import { Refusal } from '../refusal';

const FREE = 5;
const LONGEST_PAUSE = 15 * 60_000;
const FORGOTTEN_AFTER = 60 * 60_000;

/** Slows down whoever guesses: after a few failures each further attempt has to wait twice as long. */
export class Attempts {
  private readonly failures = new Map<string, { count: number; last: number }>();

  constructor(private readonly now: () => Date) {}

  /** Counts the attempt as a failure until `succeeded` is called, so that guesses side by side gain nothing. */
  begin(who: string): void {
    const now = this.now().getTime();
    this.forget(now);
    const before = this.failures.get(who) ?? { count: 0, last: 0 };
    const pause = before.count < FREE ? 0 : Math.min(1000 * 2 ** (before.count - FREE), LONGEST_PAUSE);
    if (now < before.last + pause)
      throw new Refusal(429, 'auth/too-many-requests', 'Too many attempts. Please wait before you try again.');
    this.failures.delete(who);
    this.failures.set(who, { count: before.count + 1, last: now });
  }

  succeeded(who: string): void {
    this.failures.delete(who);
  }

  /** The oldest attempts come first. One that lies ahead is from before the clock was set back. */
  private forget(now: number): void {
    for (const [who, { last }] of this.failures) {
      if (last <= now && now - last < FORGOTTEN_AFTER) return;
      this.failures.delete(who);
    }
  }
}
