/**
 * What travels on the one connection between a page and its host.
 * - `message`: the named channels of `channels.ts`, in both directions, without an answer of their own
 * - `call` and `answer`: requests to a service that the host runs for the pages
 * - `event`: what such a service reports by itself (a watched record changed, the network is back)
 */
export type BridgeFrame =
  | { kind: 'message'; channel: string; data?: unknown }
  | { kind: 'call'; id: number; service: HostService; method: string; args: unknown[] }
  | { kind: 'answer'; id: number; value?: unknown; error?: BridgeError }
  | { kind: 'event'; service: HostService; name: string; data?: unknown };

/** `database`: the account's local database. `cloud`: accounts, cloud records, files and the REST API. */
export type HostService = 'database' | 'cloud';

export interface BridgeError {
  message: string;
  name?: string;
  code?: string;
  status?: number;
  data?: unknown;
}

/** The page's side of the two services; tests put the services themselves in its place. */
export interface ServiceCaller {
  call<Result>(method: string, ...args: unknown[]): Promise<Result>;
  /** Listens until the returned function is called. */
  on<Data>(event: string, listener: (data: Data) => void): () => void;
}
