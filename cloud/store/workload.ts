import { setImmediate as othersHaveRun } from 'node:timers/promises';
import { Refusal } from '../refusal';

/** Milliseconds after which a transaction lets the other accounts have their turn. */
const TURN = 10;
/** An honest deed reads a record a few times: as it is written, completed and answered. */
const USUAL_READS = 5;
/** Characters that a transaction may read beyond that, which leaves room for counters and other small records. */
const MOST_REREAD = 16 * 1024 * 1024;

/**
 * The work of one transaction. It may be as long as its deed, for all accounts share one thread by turns. What it may
 * not do is make much work of few words, by going over the same large record again and again.
 */
export class Workload {
  private readonly reads = new Map<string, number>();
  private reread = 0;
  private turnEnds = performance.now() + TURN;

  async turn(): Promise<void> {
    if (performance.now() < this.turnEnds) return;
    await othersHaveRun();
    this.turnEnds = performance.now() + TURN;
  }

  read(collection: string, key: string, size: number): void {
    const record = `${collection}/${key}`;
    const reads = (this.reads.get(record) ?? 0) + 1;
    this.reads.set(record, reads);
    if (reads > USUAL_READS) this.reread += size;
    if (this.reread > MOST_REREAD)
      throw new Refusal(413, 'request/too-much-work', `This request goes over ${record} too often.`);
  }
}
