/** Growing pauses between attempts, ended early when there is reason to try at once. */
export class Pauses {
  private next: number;
  private end: (() => void) | undefined;

  constructor(
    private readonly first: number,
    private readonly longest: number,
  ) {
    this.next = first;
  }

  async wait(): Promise<void> {
    const length = this.next;
    this.next = Math.min(length * 2, this.longest);
    await new Promise<void>(done => {
      const timer = setTimeout(done, length);
      timer.unref();
      this.end = () => {
        clearTimeout(timer);
        done();
      };
    });
    this.end = undefined;
  }

  skip(): void {
    this.end?.();
  }

  /** The next pause is a short one again. */
  reset(): void {
    this.next = this.first;
  }
}
