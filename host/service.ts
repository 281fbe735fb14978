import type { IncomingMessage, ServerResponse } from 'node:http';
import type { HostService } from '../contracts/bridge';

/** The page that calls, as a service sees it. */
export interface Caller {
  /** The window's id: "main_app", "customer_display" ... */
  readonly window: string;
  emit(name: string, data?: unknown): void;
}

/** A part of the host that answers the pages' `call` frames. Errors thrown here reach the page as rejections. */
export interface HostedService {
  readonly name: HostService;
  handle(method: string, args: unknown[], caller: Caller): Promise<unknown>;
  /** The page has gone: its watches and listeners end. */
  released?(caller: Caller): void;
  /** Paths of the pages' origin that this service answers itself, such as "/files/". Only the pages get there. */
  readonly servedPath?: string;
  serve?(request: IncomingMessage, response: ServerResponse): void | Promise<void>;
  close(): Promise<void>;
}

/** A result that is JSON text already: it is put into the answer as it stands and parsed once, in the page. */
export class RawJson {
  constructor(readonly text: string) {}
}
