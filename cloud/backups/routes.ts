/*
 * Takes in a till's backup as a multipart upload and hands stored ones back as ZIP files. An
 * upload is pulled through two generators on its way to the store: one strips the form from around
 * the file, the other counts and hashes the bytes. After a save the account's list is read again,
 * and whatever is outdated goes. A download ranks that list for the asking till and takes the
 * entry that `skip` points at.
 */
import { createHash, randomBytes } from 'node:crypto';
import { Readable } from 'node:stream';
import type { FastifyInstance } from 'fastify';
import { ROUTES, type BackupAnswer, type BackupLabel, type BackupWish } from '../../contracts/cloud-api';
import type { Accounts } from '../accounts/accounts';
import { Refusal } from '../refusal';
import type { BackupStore } from '../store/backup-store';
import { formFile } from './form-file';
import { inOrderFor, outdated } from './generations';

/**
 * 4 GiB, held against the announced length first and then against the bytes of the file as they
 * come.
 */
const LARGEST = 4 * 1024 ** 3;
/** What an account's other tills may hold when one sends a backup: its own make room for each other. */
const ROOM = { bytes: 64 * 1024 ** 3, backups: 1000 };

// They become parts of a file's name.
const name = { type: 'string', pattern: '^[a-z0-9]{1,32}$', default: 'unnamed' };
/**
 * Nine digits at most, so `Number` turns it into an exact integer. Left out, it means no receipts,
 * or the first choice of a pull.
 */
const count = { type: 'string', pattern: '^\\d{1,9}$', default: '0' };
const sha256 = { type: 'string', pattern: '^([a-f0-9]{64})?$', default: '' };
const query = (properties: object) => ({
  schema: { querystring: { type: 'object', properties: { till: name, computer: name, ...properties } } },
});

type Query<Fields> = { Querystring: Record<keyof Fields, string> };

/** The copies of the tills' databases. The token alone says whose they are. */
export async function backupRoutes(app: FastifyInstance, accounts: Accounts, backups: BackupStore): Promise<void> {
  // A scope of its own: the parsers removed here stay in place for the app's other routes.
  await app.register(async scope => {
    scope.removeAllContentTypeParsers();
    // Passes the stream on unread, so the handler decides how it is consumed.
    scope.addContentTypeParser('multipart/form-data', (_, form, done) => done(null, form));

    scope.post<Query<BackupLabel> & { Body?: Readable }>(
      ROUTES.backup,
      query({ receipts: count, sha256 }),
      async ({ caller: { account }, query: label, headers, body = Readable.from([]) }): Promise<BackupAnswer> => {
        // So the removal of an abandoned demo leaves none behind.
        if (await accounts.isDemo(account)) throw new Refusal(413, 'storage/no-room', 'A demo account has no backups.');
        // A missing length counts as 0 and passes; `checked` still counts the bytes.
        if (Number(headers['content-length'] ?? 0) > LARGEST) throw tooLarge();
        const { till, computer, receipts } = label;
        if (!(await hasRoom(backups, account, till)))
          throw new Refusal(413, 'storage/no-room', 'The account has no room for more backups.');
        // The line stays open after a failure, for the answer.
        const form = body.iterator({ destroyOnReturn: false });
        // Nothing is read yet: both generators start when the store iterates, so their refusals
        // surface from `save`.
        const archive = checked(formFile(form, headers['content-type'] ?? '', 'backup'), label.sha256);
        // 8 random bytes make 16 hex digits, as long as the shortened announced digest.
        const digest = (label.sha256 || randomBytes(8).toString('hex')).slice(0, 16);
        const { time } = await backups.save(account, { till, computer, receipts: Number(receipts), digest }, archive);
        // Runs only after a successful save and covers all tills of the account, so one till's
        // upload also thins out those long silent.
        for (const old of outdated(await backups.list(account), time)) await backups.remove(account, old);
        return { backupStatus: true, message: 'The backup is stored.' };
      },
    );

    scope.get<Query<BackupWish>>(ROUTES.backup, query({ skip: count }), async ({ caller, query: wish }, reply) => {
      const chosen = inOrderFor(wish, await backups.list(caller.account))[Number(wish.skip)];
      if (!chosen) throw new Refusal(404, 'backup/none', 'There is no backup.');
      const { size, content } = await backups.read(caller.account, chosen);
      return reply
        .type('application/zip')
        .headers({ 'content-length': size, 'cache-control': 'no-store' })
        .send(content);
    });
  });
}

/**
 * With 999 backups of other tills there is room if they total less than 64 GiB; with 1000 there is
 * none.
 */
async function hasRoom(backups: BackupStore, account: string, till: string): Promise<boolean> {
  const others = (await backups.list(account)).filter(one => one.till !== till);
  const sizes = await Promise.all(others.map(one => backups.size(account, one)));
  return others.length < ROOM.backups && sizes.reduce((sum, size) => sum + size, 0) < ROOM.bytes;
}

const tooLarge = () => new Refusal(413, 'storage/too-large', 'The backup is too large.');

/** Fails at the end unless the archive is the one that was announced. */
async function* checked(archive: AsyncIterable<Buffer>, announced: string): AsyncGenerator<Buffer> {
  const digest = createHash('sha256');
  let size = 0;
  for await (const chunk of archive) {
    if ((size += chunk.length) > LARGEST) throw tooLarge();
    digest.update(chunk);
    yield chunk;
  }
  // The chunks have been passed on by now, so the consumer learns of a wrong digest only after the
  // last one.
  if (!size || (announced && digest.digest('hex') !== announced))
    throw new Refusal(400, 'backup/damaged', 'The backup has not arrived as it was sent.');
}
