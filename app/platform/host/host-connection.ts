/*
 * Carries named messages, service calls and service events between page and host as JSON frames
 * over one WebSocket. Outgoing frames queue until the socket opens; incoming ones are sorted by
 * kind to channel listeners, waiting calls or event listeners. Calls are matched to their answers
 * by number, while messages go to whoever listens on the channel. When the socket closes, pending
 * calls are rejected and the owner is told; nothing here connects again.
 */
import type { BridgeError, BridgeFrame, HostService, ServiceCaller } from '../../../contracts/bridge';
import type { HostChannel } from './host-channel';

/**
 * With `never` as payload, listeners for any channel's payload fit this one type.
 */
type Listener = (event: { channel: string }, payload: never) => void;

interface WaitingCall {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** Said once, when the page may not listen yet: kept for whoever listens first. The host waits for its page to close. */
const KEPT_UNTIL_HEARD = new Set(['init', 'app-menu', 'app-before-quit']);

/** The code with which the host closes a channel when its window's page is open elsewhere. */
const REPLACED = 4001;

/** A refusal of a host service, with the fields that it named: `code`, `status`, `data`. */
class HostServiceError extends Error {
  readonly code?: string;
  readonly status?: number;
  readonly data?: unknown;

  constructor(error: BridgeError) {
    super(error.message);
    this.name = error.name ?? 'HostServiceError';
    this.code = error.code;
    this.status = error.status;
    this.data = error.data;
  }
}

/**
 * The page's one connection to its host. What is sent before it stands waits for it; what is still unanswered
 * when it breaks is refused.
 */
export class HostConnection {
  readonly channel: HostChannel = {
    send: (channel: string, data?: unknown) => this.post({ kind: 'message', channel, data }),
    on: (channel: string, listener: Listener) => this.listen(channel, listener, false),
    once: (channel: string, listener: Listener) => this.listen(channel, listener, true),
    off: (channel: string, listener: Listener) => this.forget(channel, listener),
  };

  private readonly socket: WebSocket;
  /**
   * The arrays are replaced, not changed. A listener added twice is called twice, and each `off`
   * takes away one entry.
   */
  private readonly listeners = new Map<string, { listener: Listener; once: boolean }[]>();
  private readonly serviceListeners = new Map<string, Set<(data: never) => void>>();
  /**
   * Holds only the latest data for a channel.
   */
  private readonly unheard = new Map<string, unknown>();
  private readonly calls = new Map<number, WaitingCall>();
  /**
   * An array while the socket is connecting; undefined once it has opened or closed. `post` tells
   * the two states apart by it.
   */
  private waiting: string[] | undefined = [];
  private lastCall = 0;

  constructor(address: string, lost: (isOpenElsewhere: boolean) => void) {
    this.socket = new WebSocket(address);
    this.socket.onopen = () => {
      // Taken before the field is cleared, then sent in the order in which it was posted.
      const waiting = this.waiting ?? [];
      this.waiting = undefined;
      for (const text of waiting) this.socket.send(text);
    };
    this.socket.onmessage = event => this.receive(JSON.parse(event.data as string) as BridgeFrame);
    this.socket.onclose = ({ code }) => {
      this.waiting = undefined;
      // No answer can come any more, so callers would otherwise wait for ever.
      for (const call of this.calls.values()) call.reject(disconnected());
      this.calls.clear();
      lost(code === REPLACED);
    };
  }

  service(name: HostService): ServiceCaller {
    return {
      call: <Result>(method: string, ...args: unknown[]) => this.call(name, method, args) as Promise<Result>,
      on: <Data>(event: string, listener: (data: Data) => void) => {
        const key = `${name}:${event}`;
        // A Set, unlike the channel listeners: adding the same function twice for an event still
        // calls it once, and one removal ends it.
        const listeners = this.serviceListeners.get(key) ?? new Set();
        this.serviceListeners.set(key, listeners.add(listener as (data: never) => void));
        return () => listeners.delete(listener as (data: never) => void);
      },
    };
  }

  private call(service: HostService, method: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      // Closing and closed sockets come after OPEN in `readyState`. A call made while still
      // connecting passes and waits in the queue.
      if (this.socket.readyState > WebSocket.OPEN) return reject(disconnected());
      const id = ++this.lastCall;
      this.calls.set(id, { resolve, reject });
      this.post({ kind: 'call', id, service, method, args });
    });
  }

  private post(frame: BridgeFrame): void {
    const text = JSON.stringify(frame);
    if (this.waiting) this.waiting.push(text);
    else if (this.socket.readyState === WebSocket.OPEN) this.socket.send(text);
  }

  private receive(frame: BridgeFrame): void {
    // The host's sign-of-life question is sent straight back and does not reach the listeners.
    if (frame.kind === 'message' && frame.channel === 'app-alive') this.post(frame);
    else if (frame.kind === 'message') this.deliver(frame.channel, frame.data);
    else if (frame.kind === 'answer') this.settle(frame);
    else if (frame.kind === 'event')
      for (const listener of [...(this.serviceListeners.get(`${frame.service}:${frame.name}`) ?? [])])
        listener(frame.data as never);
  }

  private settle({ id, value, error }: { id: number; value?: unknown; error?: BridgeError }): void {
    const call = this.calls.get(id);
    // Removed before it is settled, so a second answer with the same number finds nothing and is
    // ignored.
    this.calls.delete(id);
    if (error) call?.reject(new HostServiceError(error));
    else call?.resolve(value);
  }

  private deliver(channel: string, data: unknown): void {
    const listeners = this.listeners.get(channel) ?? [];
    if (!listeners.length && KEPT_UNTIL_HEARD.has(channel)) this.unheard.set(channel, data);
    // Runs over a copy, so listeners may come and go while the message is delivered.
    for (const { listener, once } of [...listeners]) {
      // Forgotten before it is called, so a message that arrives through the listener's own work
      // cannot call it again.
      if (once) this.forget(channel, listener);
      listener({ channel }, data as never);
    }
  }

  private listen(channel: string, listener: Listener, once: boolean): void {
    this.listeners.set(channel, [...(this.listeners.get(channel) ?? []), { listener, once }]);
    // Asks `has` and not the value, as a kept message may carry no data.
    if (!this.unheard.has(channel)) return;
    const data = this.unheard.get(channel);
    // Removed first, so that a second listener does not schedule it again. Should the first be
    // gone before the microtask runs, `deliver` keeps the message once more.
    this.unheard.delete(channel);
    // Not before the caller has finished what it is doing, as with every other message.
    queueMicrotask(() => this.deliver(channel, data));
  }

  private forget(channel: string, listener: Listener): void {
    const listeners = this.listeners.get(channel) ?? [];
    // Finds the first entry for the function, whether it was added by `on` or `once`; an unknown
    // one changes nothing.
    const index = listeners.findIndex(entry => entry.listener === listener);
    if (index >= 0) this.listeners.set(channel, listeners.toSpliced(index, 1));
  }
}

/**
 * Made anew for each refusal. The code lets a caller tell a lost connection from a refusal by the
 * host.
 */
const disconnected = () =>
  new HostServiceError({ message: 'The connection to the program was lost.', code: 'disconnected' });
