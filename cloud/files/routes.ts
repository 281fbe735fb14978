/*
 * Stores, returns and deletes an account's files. The content lies in the file store under a name
 * that it gives out, while a record among the account's documents links the client's path to that
 * name, with size and type. An upload is saved in full before its record is changed, and the old
 * content goes last, so the record doesn't point to content that is still being written.
 */
import { Readable } from 'node:stream';
import type { FastifyInstance } from 'fastify';
import { ROUTES, type Done, type FileAnswer } from '../../contracts/cloud-api';
import type { Accounts } from '../accounts/accounts';
import type { Documents } from '../documents/documents';
import { Refusal } from '../refusal';
import { FILE_RECORDS, type FileStore } from '../store/file-store';

const LARGEST = 64 * 1024 * 1024;

interface StoredFile {
  name: string;
  size: number;
  contentType: string;
}

const schema = {
  querystring: {
    type: 'object',
    required: ['path'],
    properties: { path: { type: 'string', minLength: 1, maxLength: 4000 } },
  },
};
interface Route {
  Querystring: { path: string };
}

/** Pictures and other files of the account, under the paths that clients give them. */
export async function fileRoutes(
  app: FastifyInstance,
  accounts: Accounts,
  documents: Documents,
  files: FileStore,
): Promise<void> {
  const stored = (account: string, path: string) =>
    documents.read(account, records => records.get<StoredFile>(FILE_RECORDS, path));

  /** Notes the new file, or none, in the place of the old one, whose content then goes. */
  const replace = async (account: string, path: string, file?: StoredFile) => {
    // The old record is read and replaced within one change, and handed out so that its content
    // can be removed. That happens only after the change has succeeded: if it fails, the old file
    // keeps both record and content.
    const old = await documents.change(account, async changes => {
      const old = await changes.get<StoredFile>(FILE_RECORDS, path);
      if (file) await changes.put(FILE_RECORDS, path, file);
      else if (old) await changes.remove(FILE_RECORDS, path);
      return old;
    });
    if (old) await files.remove(account, old.name);
  };

  // The scope of its own keeps the removal of the parsers to these routes; the others still get
  // their JSON read.
  await app.register(async scope => {
    // Whatever its type, a file goes to the disk as it comes in.
    scope.removeAllContentTypeParsers();
    scope.addContentTypeParser('*', (_, content, done) => done(null, content));

    scope.put<Route & { Body?: Readable }>(ROUTES.files, { schema }, async (request): Promise<FileAnswer> => {
      const { account } = request.caller;
      const { path } = request.query;
      // Its pictures stay on its computer.
      if (await accounts.isDemo(account)) throw new Refusal(413, 'storage/no-room', 'A demo account stores no files.');
      // Turns away a declared size before anything is written. Without the header this counts as
      // 0, and the limit is kept while the content streams in.
      if (Number(request.headers['content-length'] ?? 0) > LARGEST) throw tooLarge();
      // A request without a body becomes an empty file of size 0.
      const { name, size } = await files.save(account, Readable.from(limited(request.body ?? [])));
      await replace(account, path, {
        name,
        size,
        contentType: request.headers['content-type'] ?? 'application/octet-stream',
      });
      return { ok: true, path, size };
    });

    scope.get<Route>(ROUTES.files, { schema }, async ({ caller, query: { path } }, reply) => {
      const file = await stored(caller.account, path);
      if (!file) throw new Refusal(404, 'storage/object-not-found', 'There is no such file.');
      return reply
        .type(file.contentType)
        .headers({ 'content-length': file.size, 'x-content-type-options': 'nosniff' })
        .send(files.read(caller.account, file.name));
    });

    scope.delete<Route>(ROUTES.files, { schema }, async ({ caller, query: { path } }): Promise<Done> => {
      // Without a file, the record is removed. A path that holds nothing is answered with ok as
      // well, so a delete can be repeated.
      await replace(caller.account, path);
      return { ok: true };
    });
  });
}

const tooLarge = () => new Refusal(413, 'storage/too-large', 'The file is too large.');

/**
 * Counts the bytes that really arrive, whatever the header said. Exactly 64 MiB passes; the chunk
 * that goes beyond it is not passed on, and the error ends the save.
 */
async function* limited(content: AsyncIterable<Buffer> | Buffer[]): AsyncGenerator<Buffer> {
  let size = 0;
  for await (const chunk of content) {
    size += chunk.length;
    if (size > LARGEST) throw tooLarge();
    yield chunk;
  }
}
