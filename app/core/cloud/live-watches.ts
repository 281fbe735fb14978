/*
 * Gives each followed document or query a number and passes the host's 'watched' states to the
 * callbacks kept under it. A watch leaves the map when it is stopped, when its state carries an
 * error or when the 'watch' call is rejected. States that come for it afterwards are dropped.
 */
import type { WatchTarget, WatchedState } from '../../../contracts/gateway';
import type { CloudLink } from './cloud-link';

interface Watch {
  next(state: WatchedState): void;
  failed?(error: unknown): void;
}

/** The live documents and queries that this window follows. The host keeps them alive over a lost network. */
export class LiveWatches {
  private readonly open = new Map<number, Watch>();
  private listening: (() => void) | undefined;
  private last = 0;

  constructor(private readonly link: CloudLink) {}

  start(
    account: string,
    target: WatchTarget,
    next: (state: WatchedState) => void,
    failed?: (error: unknown) => void,
  ): () => void {
    this.listening ??= this.link.on('watched', state => this.deliver(state));
    const id = ++this.last;
    // Kept before the call goes out, so that a state arriving ahead of the call's own answer finds
    // its callbacks.
    this.open.set(id, { next, failed });
    this.link.call('watch', account, id, target).catch((error: unknown) => this.fail(id, error));
    return () => this.stop(id);
  }

  end(): void {
    for (const id of [...this.open.keys()]) this.stop(id);
  }

  private stop(id: number): void {
    // A host that is gone has ended the watch itself.
    if (this.open.delete(id)) this.link.call('unwatch', id).catch(() => undefined);
  }

  private deliver(state: WatchedState): void {
    if ('error' in state) this.fail(state.id, Object.assign(new Error(state.error.message), state.error));
    else this.open.get(state.id)?.next(state);
  }

  private fail(id: number, error: unknown): void {
    const watch = this.open.get(id);
    // Removed first, so a second error finds nothing to tell.
    this.open.delete(id);
    watch?.failed?.(error);
  }
}
