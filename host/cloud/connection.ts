import { ROUTES, type Health } from '../../contracts/cloud-api';
import { Pauses } from './pauses';
import type { ServerClient } from './server-client';

const HEARTBEAT = 15_000;

/** Knows whether the product's server answers. The computer's own idea of being online says nothing about that. */
export class Connection {
  reached = false;
  private readonly pauses = new Pauses(100, 3_000);
  private heartbeat: NodeJS.Timeout | undefined;
  private asking: Promise<void> | undefined;
  private closed = false;

  constructor(
    private readonly client: ServerClient,
    private readonly changed: () => void,
  ) {}

  /** What each request tells about the server. News is looked into before anybody hears of it. */
  heard(answered: boolean): void {
    if (answered !== this.reached) void this.check();
    else if (answered) this.set(true);
  }

  /** Asks now, and goes on asking until the server answers. Resolves with the first outcome. */
  check(): Promise<void> {
    this.pauses.skip();
    return (this.asking ??= this.ask());
  }

  close(): void {
    this.closed = true;
    clearTimeout(this.heartbeat);
    this.pauses.skip();
  }

  private async ask(): Promise<void> {
    const answers = await this.client.json<Partial<Health>>(ROUTES.health, { patience: 3_000 }).then(
      ({ ok }) => ok === true,
      () => false,
    );
    this.set(answers);
    if (answers) this.asking = undefined;
    else void this.askAgain();
  }

  private async askAgain(): Promise<void> {
    await this.pauses.wait();
    this.asking = undefined;
    if (!this.closed && !this.reached) await this.check();
  }

  private set(reached: boolean): void {
    clearTimeout(this.heartbeat);
    if (this.closed) return;
    if (reached) {
      this.pauses.reset();
      this.heartbeat = setTimeout(() => void this.check(), HEARTBEAT);
      this.heartbeat.unref();
    }
    if (reached === this.reached) return;
    this.reached = reached;
    this.changed();
  }
}
