import { Logger } from '../../core/logger';

/** Handles values one at a time. While one is being handled only the newest of those that arrive is kept. */
export class LatestOnly<Value> {
  private next: { value: Value } | undefined;
  private busy = false;

  constructor(private readonly handle: (value: Value) => Promise<unknown>) {}

  push(value: Value): void {
    this.next = { value };
    if (!this.busy) void this.run();
  }

  private async run(): Promise<void> {
    this.busy = true;
    while (this.next) {
      const { value } = this.next;
      this.next = undefined;
      try {
        await this.handle(value);
      } catch (error) {
        Logger.error('start-up step', error);
      }
    }
    this.busy = false;
  }
}
