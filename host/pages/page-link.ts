/*
 * Carries messages and service calls between the host and its pages over one socket for each
 * window. `connect` registers a socket, and `receive` turns its frames into `message` events or
 * into calls that `answer` runs on a service. Whatever goes back is sent only while the socket is
 * open. Each connection has its own Caller objects, by which the services send events and are told
 * when the page has gone.
 */
import { EventEmitter } from 'node:events';
import type { WebSocket } from 'ws';
import type { BridgeError, BridgeFrame } from '../../contracts/bridge';
import type { HostChannels } from '../../contracts/channels';
import { RawJson, type Caller, type HostedService } from '../service';

interface LinkEvents {
  /** A page has opened its channel: at every load of a window's page. */
  ready: [windowId: string];
  /** The window's page has gone and no other has taken its place. */
  gone: [windowId: string];
  message: [windowId: string, channel: string, data: unknown];
}

/** Closes a channel whose window has loaded its page anew or elsewhere. */
const REPLACED = 4001;

/** The open channels to the pages, one for each window. */
export class PageLink extends EventEmitter<LinkEvents> {
  private readonly sockets = new Map<string, WebSocket>();

  constructor(private readonly services: readonly HostedService[]) {
    super();
  }

  has(windowId: string): boolean {
    return this.sockets.has(windowId);
  }

  /**
   * A message to a window without an open channel is dropped, not kept for later.
   */
  send<Channel extends keyof HostChannels>(
    windowId: string,
    channel: Channel,
    ...[data]: undefined extends HostChannels[Channel] ? [data?: HostChannels[Channel]] : [HostChannels[Channel]]
  ): void {
    this.post(this.sockets.get(windowId), { kind: 'message', channel, data });
  }

  connect(windowId: string, socket: WebSocket): void {
    // One caller for each service and connection. Its `emit` is bound to this socket, so events
    // meant for an earlier load of the page never reach the new one.
    const callers = new Map<string, Caller>();
    for (const { name: service } of this.services)
      callers.set(service, {
        window: windowId,
        emit: (name, data) => this.post(socket, { kind: 'event', service, name, data }),
      });
    // The old socket's close event comes later, when the map already holds the new one. That is
    // how the handler below tells a reload from a window that has gone.
    this.sockets.get(windowId)?.close(REPLACED);
    this.sockets.set(windowId, socket);
    socket.on('error', error => console.warn('The channel to a page has failed', windowId, error.message));
    socket.on('message', data => this.receive(windowId, socket, callers, String(data)));
    socket.on('close', () => {
      // Services are released for a replaced socket too, since its callers end with it.
      for (const service of this.services) {
        const released = callers.get(service.name);
        if (released) service.released?.(released);
      }
      if (this.sockets.get(windowId) !== socket) return;
      this.sockets.delete(windowId);
      this.emit('gone', windowId);
    });
    // Comes last, so a listener can send to the window at once.
    this.emit('ready', windowId);
  }

  private receive(windowId: string, socket: WebSocket, callers: Map<string, Caller>, text: string): void {
    const frame = readFrame(text);
    if (frame?.kind === 'message') this.emit('message', windowId, frame.channel, frame.data);
    else if (frame?.kind === 'call') void this.answer(socket, callers, frame);
  }

  private async answer(
    socket: WebSocket,
    callers: Map<string, Caller>,
    { id, service: name, method, args }: BridgeFrame & { kind: 'call' },
  ): Promise<void> {
    const service = this.services.find(service => service.name === name);
    const caller = callers.get(name);
    try {
      // Thrown inside the try, so the page gets an error as its answer instead of waiting for one
      // that never comes.
      if (!service || !caller) throw new Error(`The host has no service "${name}".`);
      const value = await service.handle(method, args, caller);
      // The page may have closed its channel while the service was at work.
      if (socket.readyState !== socket.OPEN) return;
      // The text is JSON already and is put in as it stands, which spares parsing and writing it
      // again: id 7 with the text [1,2] gives {"kind":"answer","id":7,"value":[1,2]}. The id can
      // go in unquoted because readFrame has made sure that it is an integer.
      if (value instanceof RawJson) socket.send(`{"kind":"answer","id":${id},"value":${value.text}}`);
      else this.post(socket, { kind: 'answer', id, value });
    } catch (error) {
      this.post(socket, { kind: 'answer', id, error: asBridgeError(error) });
    }
  }

  private post(socket: WebSocket | undefined, frame: BridgeFrame): void {
    // Without a socket both sides are undefined and so equal; the optional call then does nothing.
    if (socket?.readyState === socket?.OPEN) socket?.send(JSON.stringify(frame));
  }
}

function readFrame(text: string): BridgeFrame | undefined {
  try {
    // The text "null" parses, but reading its `kind` throws, so it ends in the catch like broken
    // JSON.
    const frame = JSON.parse(text) as BridgeFrame;
    if (frame.kind === 'message' && typeof frame.channel === 'string') return frame;
    // The service name is not checked here; `answer` replies to an unknown one with an error.
    const isCall = frame.kind === 'call' && Number.isSafeInteger(frame.id) && Array.isArray(frame.args);
    return isCall && typeof frame.method === 'string' ? frame : undefined;
  } catch {
    return undefined;
  }
}

/**
 * JSON.stringify would leave out an Error's message, so the fields are copied into a plain object;
 * those that are undefined vanish from the frame. A thrown value that is no Error is sent as its
 * text.
 */
function asBridgeError(error: unknown): BridgeError {
  if (!(error instanceof Error)) return { message: String(error) };
  const { message, name, code, status, data } = error as Error & Partial<BridgeError>;
  return { message, name, code, status, data };
}
