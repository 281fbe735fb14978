import type { CloudFailure } from '../../contracts/cloud-api';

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
  /** Sent as it is, in place of a JSON body. */
  content?: { type: string; data: Uint8Array<ArrayBuffer> };
  token?: string;
  /** Milliseconds until the answer must have begun. */
  patience?: number;
  /** A second delivery would do more than the first: a lost answer is then a failure. */
  onlyOnce?: boolean;
}

const PATIENCE = 20_000;
/** A proxy says that the server behind it doesn't answer. */
const GATEWAY_FAILURES = [502, 503, 504];

/** The one way to the product's server. Nothing here ever speaks to another address, so no token gets there. */
export class ServerClient {
  constructor(
    private readonly address: () => string | undefined,
    /** Told after each request whether there was an answer. */
    private readonly heard: (answered: boolean) => void,
  ) {}

  async json<Answer>(path: string, request: ServerRequest = {}): Promise<Answer> {
    return (await (await this.send(path, request)).json()) as Answer;
  }

  async send(path: string, request: ServerRequest = {}): Promise<Response> {
    const url = this.locate(path);
    let response: Response;
    try {
      response = await this.attempt(url, request).catch((error: unknown) => {
        // A connection that the server had closed meanwhile fails at its next use.
        if (request.onlyOnce || isTimeout(error)) throw error;
        return this.attempt(url, request);
      });
    } catch {
      this.heard(false);
      throw noAnswer();
    }
    this.heard(!GATEWAY_FAILURES.includes(response.status));
    if (response.ok) return response;
    const { code, message } = await readFailure(response);
    throw new CloudError(response.status, code, message);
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

  private attempt(url: URL, { method, body, content, token, patience = PATIENCE }: ServerRequest): Promise<Response> {
    const type = content?.type ?? (body === undefined ? undefined : 'application/json');
    return fetch(url, {
      method: method ?? (type ? 'POST' : 'GET'),
      headers: { ...(type && { 'Content-Type': type }), ...(token && { Authorization: `Bearer ${token}` }) },
      body: content?.data ?? (body === undefined ? undefined : JSON.stringify(body)),
      redirect: 'error',
      signal: AbortSignal.timeout(patience),
    });
  }
}

const isTimeout = (error: unknown) => (error as Error).name === 'TimeoutError';

async function readFailure(response: Response): Promise<CloudFailure> {
  const text = await response.text().catch(() => '');
  try {
    const { code, message } = JSON.parse(text) as Partial<CloudFailure>;
    if (code && message) return { code, message };
  } catch {
    // A proxy answered in the server's place, with a page of its own.
  }
  return { code: 'server/failed', message: `The server answered with ${response.status}.` };
}
