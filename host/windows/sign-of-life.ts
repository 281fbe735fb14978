/** Five unanswered questions make ten seconds. */
const INTERVAL = 2_000;
const PATIENCE = 5;

/**
 * A page that hangs can't be asked to close and says nothing of its own. Questions are counted, not seconds: a
 * computer that wakes up from its sleep has no hanging page.
 */
export class SignOfLife {
  private timer: NodeJS.Timeout | undefined;
  private unanswered = 0;

  constructor(
    private readonly page: {
      ask(): void;
      /** The page has been silent for too long. */
      silent(): void;
      /** It has found its voice again. */
      back(): void;
    },
    private readonly interval = INTERVAL,
  ) {}

  start(): void {
    this.stop();
    this.timer = setInterval(() => {
      if (this.unanswered++ === PATIENCE) this.page.silent();
      this.page.ask();
    }, this.interval);
    this.timer.unref();
  }

  answered(): void {
    if (this.unanswered > PATIENCE) this.page.back();
    this.unanswered = 0;
  }

  stop(): void {
    clearInterval(this.timer);
    this.unanswered = 0;
  }
}
