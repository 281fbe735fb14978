/*
 * Helpers with which the cloud tests start a server and talk to it over HTTP as a till does. What
 * is started or created here is entered in `open`, and `afterEach` undoes it. `Till` holds a
 * session and turns records and queries into requests, which end in the function `send`; that
 * reports the status and doesn't throw on a refusal. With more than one delivery, `cut` first
 * sends the same message and drops the answer, as a bad line would.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach } from 'vitest';
import type { CloudQuery, CloudWrite, FieldMap } from '../../contracts/cloud';
import { ROUTES, type CommitAnswer, type QueryAnswer, type RestApi, type SignedIn } from '../../contracts/cloud-api';
import { createCloudServer, type CloudServer, type CloudServerOptions } from '../server';

const open: (() => Promise<void>)[] = [];
afterEach(async () => {
  // Last in, first out: a server is closed before the folder made for it is deleted. `splice(0)`
  // empties the list, so the next test starts without the ends of this one.
  for (const end of open.splice(0).reverse()) await end();
});

/** A server with a data folder of its own; both are gone after the test. */
export async function startServer(options: Partial<CloudServerOptions> = {}): Promise<CloudServer> {
  const dataFolder = options.dataFolder ?? newFolder();
  const server = await createCloudServer({ dataFolder, ...options });
  // A test may have closed the server itself, in which case `close` is called a second time here.
  open.push(() => server.close());
  return server;
}

export function newFolder(): string {
  const folder = mkdtempSync(path.join(tmpdir(), 'savanto-cloud-'));
  open.push(async () => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

export interface Answer<Body = FieldMap> {
  status: number;
  body: Body;
}

/** A till as the server sees it. */
export class Till {
  private commits = 0;

  constructor(
    readonly server: CloudServer,
    readonly session: SignedIn,
    /** How often each message is delivered; of all but the last the answers are lost. */
    private readonly deliveries = 1,
  ) {}

  static async open(server: CloudServer, deliveries = 1): Promise<Till> {
    const { status, body } = await send<SignedIn>(server, 'POST', ROUTES.anonymous, {});
    if (status !== 200) throw new Error(`Nobody can sign in: ${JSON.stringify(body)}`);
    return new Till(server, body, deliveries);
  }

  /** The till of a registered shop; `open` gives a demo account. */
  static async register(server: CloudServer): Promise<Till> {
    const credentials = { email: `${randomUUID()}@shop.example`, password: 'secret-1' };
    return new Till(server, (await send<SignedIn>(server, 'POST', ROUTES.signUp, credentials)).body);
  }

  /** Another till of the same account. */
  another(): Till {
    return new Till(this.server, this.session, this.deliveries);
  }

  async send<Body = FieldMap>(method: string, address: string, body?: unknown): Promise<Answer<Body>> {
    const { idToken } = this.session;
    // With `deliveries` at 3, two copies are cut and the third is answered. Each cut is awaited,
    // so the server has begun to answer it before the next copy is sent.
    for (let left = this.deliveries - 1; left > 0; left--) await cut(this.server, method, address, body, idToken);
    return send<Body>(this.server, method, address, body, idToken);
  }

  async call<Path extends keyof RestApi>(path: Path, body: RestApi[Path]['body']): Promise<RestApi[Path]['answer']> {
    return (await this.send<RestApi[Path]['answer']>('POST', ROUTES.api + path, body)).body;
  }

  async commit(...writes: CloudWrite[]): Promise<Answer<CommitAnswer>> {
    // The id is made once per call, so repeated deliveries carry the same one and can be told from
    // a new commit. The random part keeps apart the tills made by `another`, which share the
    // refresh token and each count from 1.
    return this.send('POST', ROUTES.commit, {
      id: `${this.session.refreshToken} ${++this.commits} ${Math.random()}`,
      writes,
    });
  }

  /** Writes whole records under their ids. */
  put(...records: (FieldMap & { _id: string })[]): Promise<Answer<CommitAnswer>> {
    return this.commit(...records.map(record => ({ ...place(record._id), kind: 'set' as const, fields: record })));
  }

  async get<Data = FieldMap>(id: string): Promise<Data> {
    const { body } = await this.send<{ document: { data: Data } | null }>('POST', ROUTES.get, place(id));
    // A missing document gives undefined instead of an error, and so does a refusal whose body has
    // no `document`.
    return body.document?.data as Data;
  }

  async find<Data = FieldMap>(collection: string, ...where: NonNullable<CloudQuery['where']>): Promise<Data[]> {
    const { body } = await this.send<QueryAnswer>('POST', ROUTES.query, { collection, where });
    return body.documents.map(({ data }) => data as Data);
  }
}

/**
 * Splits at the first colon, so a key may contain more of them: `x:a:b` gives collection `x` and
 * key `a:b`.
 */
function place(id: string): { collection: string; key: string } {
  const colon = id.indexOf(':');
  return { collection: id.slice(0, colon), key: id.slice(colon + 1) };
}

export async function send<Body>(
  server: CloudServer,
  method: string,
  address: string,
  body?: unknown,
  token?: string,
): Promise<Answer<Body>> {
  const answer = await fetch(server.address + address, { method, headers: headers(token, body), body: text(body) });
  return { status: answer.status, body: (await answer.json()) as Body };
}

/** Delivers a message whole and hangs up as soon as the server begins to answer. */
function cut(server: CloudServer, method: string, address: string, body: unknown, token: string): Promise<void> {
  return new Promise((done, failed) => {
    // Node's `request` calls back on the headers, before the body is read, which leaves time to
    // drop the connection. An error that follows `done` changes nothing, as the promise is
    // settled.
    const sent = request(server.address + address, { method, headers: headers(token, body) }, answer => {
      answer.destroy();
      done();
    });
    sent.on('error', failed);
    sent.end(text(body));
  });
}

const text = (body: unknown) => (body === undefined ? undefined : JSON.stringify(body));

/**
 * Spreading `undefined` or `false` adds nothing, so a header without a value is left out
 * altogether.
 */
function headers(token: string | undefined, body: unknown): Record<string, string> {
  return {
    ...(token && { authorization: `Bearer ${token}` }),
    ...(body !== undefined && { 'content-type': 'application/json' }),
  };
}
