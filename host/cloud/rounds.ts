import { Pauses } from './pauses';

/** Works through what waits whenever it is woken. After a round that has left something it pauses and tries again. */
export class Rounds {
  isClosed = false;
  private readonly pauses = new Pauses(500, 60_000);
  private resting: (() => void)[] = [];
  private isRunning = false;
  private isAsked = false;

  constructor(
    /** False when something is left that can't be done now. */
    private readonly work: () => Promise<boolean>,
    /** Without a way to the server it is no use to try again; who finds one wakes us. */
    private readonly isReached: () => boolean,
    /** Told whenever nothing more is done for now. */
    private readonly rested: () => void = () => undefined,
  ) {}

  /** There is more to do, in its turn. */
  ask(): void {
    this.isAsked = true;
    if (!this.isRunning && !this.isClosed) void this.run();
  }

  /** There is reason to try at once, whatever has failed before. */
  wake(): void {
    this.pauses.skip();
    this.ask();
  }

  /** Waits, so long at most, until nothing is left to do, or nothing more can be done now. */
  async flush(patience?: number): Promise<void> {
    if (this.isClosed) return;
    let timer: NodeJS.Timeout | undefined;
    const rested = new Promise<void>(done => {
      this.resting.push(done);
      if (patience !== undefined) timer = setTimeout(done, patience).unref();
    });
    this.wake();
    await rested;
    clearTimeout(timer);
  }

  close(): void {
    this.isClosed = true;
    this.pauses.skip();
    this.rest();
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    while (this.isAsked && !this.isClosed) {
      this.isAsked = false;
      if (await this.work()) {
        this.pauses.reset();
        continue;
      }
      this.rest();
      if (!this.isReached()) continue;
      await this.pauses.wait();
      this.isAsked = true;
    }
    this.isRunning = false;
    this.rest();
  }

  private rest(): void {
    this.rested();
    for (const done of this.resting.splice(0)) done();
  }
}
