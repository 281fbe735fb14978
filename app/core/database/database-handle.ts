import type { ServiceCaller } from '../../../contracts/bridge';
import {
  type DatabaseCalls,
  type DatabaseHandle,
  type NewDocument,
  type RangeOptions,
  type Rows,
  rowsOf,
  type StoredDocument,
  type ViewOptions,
  type WriteOptions,
  type WriteResult,
} from '../../../contracts/database';

/** Documents in one answer of a long scan: a sale gets its turn between two answers. */
const SCAN_PAGE = 2000;

/** A write that was refused: 409 when the document has changed since it was read, 404 when there is none. */
export class RefusedWrite extends Error {
  override readonly name: string;
  readonly error: string;
  readonly status: number;

  constructor(refusal: { id: string; error: 'conflict' | 'missing' | 'invalid'; message: string }) {
    super(refusal.message);
    this.name = this.error = refusal.error;
    this.status = { conflict: 409, missing: 404, invalid: 400 }[refusal.error];
  }
}

export type Written = Extract<WriteResult, { ok: true }>;

export function accepted(result: WriteResult | undefined): Written {
  if (result?.ok) return result;
  throw new RefusedWrite(result ?? { id: '', error: 'invalid', message: 'The database gave no answer.' });
}

type AfterAccount<Arguments> = Arguments extends [account: string, ...rest: infer Rest] ? Rest : never;

/** One account's database as the host answers for it. */
export class AccountHandle implements DatabaseHandle {
  constructor(
    private readonly service: ServiceCaller,
    readonly account: string,
  ) {}

  call<Method extends keyof DatabaseCalls>(
    method: Method,
    ...args: AfterAccount<Parameters<DatabaseCalls[Method]>>
  ): Promise<ReturnType<DatabaseCalls[Method]>> {
    return this.service.call(method, this.account, ...args);
  }

  async allDocs<Doc = StoredDocument>(options: RangeOptions = {}): Promise<Rows<Doc>> {
    return rowsOf(await this.call('allDocs', options));
  }

  get<Doc = StoredDocument>(id: string): Promise<Doc> {
    return this.call('get', id) as Promise<Doc>;
  }

  async put(doc: StoredDocument) {
    return accepted((await this.bulkDocs([doc]))[0]);
  }

  bulkDocs(docs: NewDocument[], options: WriteOptions = {}): Promise<WriteResult[]> {
    return this.call('write', docs, options);
  }

  remove(doc: StoredDocument) {
    return this.put({ _id: doc._id, _rev: doc._rev, _deleted: true });
  }

  async query<Doc = StoredDocument>(view: string, options: ViewOptions = {}): Promise<Rows<Doc>> {
    return rowsOf(await this.call('query', view, options));
  }

  async getAttachment(id: string, name: string): Promise<Blob> {
    const file = await this.call('getAttachment', id, name);
    return new Blob([bytesOf(file.data ?? '')], { type: file.content_type });
  }

  async putAttachment(id: string, name: string, rev: string | undefined, data: Blob | string, contentType: string) {
    const file = { content_type: contentType, data: typeof data === 'string' ? data : await base64Of(data) };
    return accepted(await this.call('putAttachment', id, name, rev, file));
  }

  async removeAttachment(id: string, name: string, rev: string) {
    return accepted(await this.call('removeAttachment', id, name, rev));
  }

  /** Remembers that the cloud has no such file, outside the document. */
  markNoFile(id: string, name: string): Promise<void> {
    return this.call('markNoFile', id, name);
  }
}

/** The same documents, for scans of whole collections that must not keep a sale waiting. */
export class ScanHandle extends AccountHandle {
  override async allDocs<Doc = StoredDocument>(options: RangeOptions = {}): Promise<Rows<Doc>> {
    if (options.keys || options.prefixes || options.limit || options.skip || options.descending)
      return super.allDocs(options);
    const rows: Rows<Doc>['rows'] = [];
    let startkey = options.startkey;
    for (;;) {
      const page = await super.allDocs<Doc>({ ...options, startkey, limit: SCAN_PAGE });
      for (const row of page.rows) rows.push(row);
      const last = page.rows.at(-1);
      if (!last || page.rows.length < SCAN_PAGE) return { rows };
      // The first id that may follow, whether or not the last one is still there.
      startkey = `${last.id}\0`;
    }
  }
}

function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(base64), letter => letter.charCodeAt(0));
}

export async function base64Of(data: Blob): Promise<string> {
  const bytes = new Uint8Array(await data.arrayBuffer());
  const parts: string[] = [];
  for (let start = 0; start < bytes.length; start += 0x8000)
    parts.push(String.fromCharCode(...bytes.subarray(start, start + 0x8000)));
  return btoa(parts.join(''));
}
