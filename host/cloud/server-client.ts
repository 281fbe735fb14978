import { Agent as PlainAgent, request as plainRequest, type ClientRequest, type IncomingMessage } from 'node:http';
import { Agent as SecureAgent, request as secureRequest } from 'node:https';
import { pipeline, type Readable } from 'node:stream';
import { buffer, text } from 'node:stream/consumers';
import type { CloudFailure } from '../../contracts/cloud-api';
import { MARK_HEADER } from '../../contracts/history';

/** A refusal of the server as it stands, or status 0 when there was no answer. */
export class CloudError extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
  ) {
    super(message);
    this.name = 'CloudError';
  }
}

export const noAnswer = () => new CloudError(0, 'unavailable', 'The server cannot be reached.');
export const tokenRefused = () =>
  new CloudError(403, 'auth/token-refused', 'The account is not signed in here any more.');

export interface ServerRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE' | 'HEAD';
  body?: unknown;
  /** Sent as it is, in place of a JSON body. What is too large to hold is opened anew for each attempt. */
  content?: { type: string; data: Uint8Array | (() => Readable); length?: number };
  token?: string;
  /** The last that was heard of the account's history; empty before anything was. */
  mark?: string;
  /** Milliseconds without a sign of life from the server after which it counts as gone. */
  patience?: number;
  /** A second delivery would do more than the first: a lost answer is then a failure. */
  onlyOnce?: boolean;
}

export class ServerAnswer {
  constructor(readonly stream: IncomingMessage) {}

  get status(): number {
    return this.stream.statusCode ?? 500;
  }

  header(name: string): string | undefined {
    const value = this.stream.headers[name];
    return Array.isArray(value) ? value[0] : value;
  }

  json<Content>(): Promise<Content> {
    return whole(text(this.stream).then(read => JSON.parse(read) as Content));
  }

  bytes(): Promise<Uint8Array> {
    return whole(buffer(this.stream));
  }
}

/** An answer that breaks off is none. */
const whole = <Content>(reading: Promise<Content>) =>
  reading.catch(() => {
    throw noAnswer();
  });

const PATIENCE = 20_000;

/** The one way to the product's server. Nothing here ever speaks to another address, so no token gets there. */
export class ServerClient {
  private readonly plain = new PlainAgent({ keepAlive: true });
  private readonly secure = new SecureAgent({ keepAlive: true });
  private readonly open = new Set<ClientRequest>();

  constructor(
    private readonly address: () => string | undefined,
    /** Told after each request whether there was an answer. */
    private readonly heard: (answered: boolean) => void,
  ) {}

  async json<Content>(path: string, request?: ServerRequest): Promise<Content> {
    return (await this.send(path, request)).json<Content>();
  }

  async send(path: string, request: ServerRequest = {}): Promise<ServerAnswer> {
    const url = this.locate(path);
    let answer: ServerAnswer;
    try {
      answer = await this.attempt(url, request).catch((error: unknown) => {
        // A connection that the server had closed meanwhile fails at its next use.
        if (request.onlyOnce || error instanceof Silence) throw error;
        return this.attempt(url, request);
      });
    } catch {
      this.heard(false);
      throw noAnswer();
    }
    if (answer.status < 300) {
      this.heard(true);
      return answer;
    }
    const failure = await readFailure(answer);
    // Proxies and guest networks answer in the server's place, with pages of their own.
    const isForeign = !failure && request.method !== 'HEAD';
    this.heard(!isForeign);
    if (isForeign && answer.status < 500 && answer.status !== TOO_LARGE) throw noAnswer();
    const { code = 'server/failed', message = `The server answered with ${answer.status}.` } = failure ?? {};
    throw new CloudError(answer.status, code, message);
  }

  /** Where a path lies on the server; a path that would lead elsewhere is refused. */
  locate(path: string): URL {
    const address = this.address();
    if (!address) throw noAnswer();
    const base = new URL(address);
    const url = new URL(path, base);
    if (url.origin !== base.origin) throw new CloudError(400, 'request/invalid', 'This is no address of the server.');
    return url;
  }

  /** The line is dead: whoever still waits for an answer hears it now. */
  abandon(): void {
    for (const request of this.open) request.destroy(new Silence());
  }

  close(): void {
    this.plain.destroy();
    this.secure.destroy();
  }

  private attempt(url: URL, { method, body, content, token, mark, patience = PATIENCE }: ServerRequest) {
    const data = content?.data ?? (body === undefined ? undefined : Buffer.from(JSON.stringify(body)));
    const length = typeof data === 'function' ? content?.length : data?.length;
    const options = {
      method: method ?? (data ? 'POST' : 'GET'),
      timeout: patience,
      headers: {
        ...(data && { 'Content-Type': content?.type ?? 'application/json' }),
        ...(length !== undefined && { 'Content-Length': length }),
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(mark !== undefined && { [MARK_HEADER]: mark }),
      },
    };
    return new Promise<ServerAnswer>((answered, failed) => {
      const request =
        url.protocol === 'https:'
          ? secureRequest(url, { ...options, agent: this.secure })
          : plainRequest(url, { ...options, agent: this.plain });
      this.open.add(request);
      request.on('close', () => this.open.delete(request));
      request.on('response', response => answered(new ServerAnswer(response)));
      request.on('timeout', () => request.destroy(new Silence()));
      request.on('error', failed);
      // Whatever breaks the stream fails the request.
      if (typeof data === 'function') pipeline(data(), request, () => undefined);
      else request.end(data);
    });
  }
}

/** A proxy's own limit holds for good. */
const TOO_LARGE = 413;

class Silence extends Error {}

async function readFailure(answer: ServerAnswer): Promise<CloudFailure | undefined> {
  const failure = await answer.json<Partial<CloudFailure> | null>().catch(() => undefined);
  return failure?.code && failure.message !== undefined ? (failure as CloudFailure) : undefined;
}
