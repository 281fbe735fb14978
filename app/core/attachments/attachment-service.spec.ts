/*
 * Tests how pictures are loaded and kept, with a test database opened for each test and only the
 * cloud mocked. The mocks give an address for a file and keep a small picture under the record,
 * which the service can then find. Reported error codes gather in an array that all tests share
 * and that is emptied after each. The last test needs none of this and works on the static picture
 * cache.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../testing';
import { CloudDatabase } from '../cloud';
import { ErrorReporter } from '../logger';
import { PLACEHOLDER_PICTURE } from '../records';
import { AttachmentService } from './attachment-service';
import { PictureCache } from './holders';

const NAME = 'avatar.jpg';
const TYPE = 'image/jpeg';
const record = { _id: 'customers:1', docId: '1', baseModelName: 'customers' };
/**
 * Carries the storage code for a file that doesn't exist, which the service has to tell apart from
 * a failure such as a lost network.
 */
const missing = Object.assign(new Error('no file'), { code: 'storage/object-not-found' });

let test: TestDatabase;
let service: AttachmentService;
const reported: string[] = [];
const storage = { downloadStorage: vi.fn(), storeAttachment: vi.fn() };
/**
 * Starts with no known pictures; a test that needs some, or the last argument, calls the service
 * itself.
 */
const load = (options = {}) => service.loadAttachment({}, NAME, TYPE, [record], options);

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  test = await openTestDatabase({ providers: [{ provide: CloudDatabase, useValue: storage }] });
  service = test.get(AttachmentService);
  ErrorReporter.use(({ code }) => void reported.push(code));
  storage.downloadStorage.mockResolvedValue('/files/1');
  // Really keeps the file, because the second load and the check of the attachment depend on it.
  // The text "picture" has seven bytes, hence the length of 7 expected later.
  storage.storeAttachment.mockImplementation(async (id: string, name: string) => {
    await test.store.keepFile(id, name, TYPE, Buffer.from('picture'));
    return { ok: true };
  });
  await test.db.add('customers', { _id: record._id });
});
afterEach(async () => {
  ErrorReporter.use(undefined);
  reported.length = 0;
  // Drops the prepared answers along with the call counts, so beforeEach has to set them anew.
  vi.resetAllMocks();
  await test.close();
});

it('fetches a missing picture once and leaves the record’s revision alone', async () => {
  // Read before the first load, to show that keeping the attachment makes no new revision.
  const { _rev } = await test.db.one<{ _rev: string }>(record._id);
  expect(await load({ type: 'base64' })).toEqual({ [record._id]: `data:image/jpeg;base64,${btoa('picture')}` });
  // The second load gives a blob address from the kept file: the store call is still counted once.
  expect((await load())[record._id]).toMatch(/^blob:/);
  expect(storage.storeAttachment).toHaveBeenCalledTimes(1);
  expect(await test.db.one(record._id)).toMatchObject({ _rev, _attachments: { [NAME]: { length: 7 } } });
});

it('asks once for a picture that the cloud doesn’t have, but again after a failure', async () => {
  // Fails for one call only; the next load meets the answer set further down.
  storage.downloadStorage.mockRejectedValueOnce(new Error('no network'));
  expect(await load()).toEqual({ [record._id]: '' });
  expect(reported).toEqual(['[118.001]']);
  storage.downloadStorage.mockRejectedValue(missing);
  // The first round asks the cloud and learns that the file doesn't exist; the other two don't ask
  // again. With the failed call before, that makes two downloads, and the missing file adds no
  // report.
  for (let time = 0; time < 3; time++) expect(await load({ placeholderPicture: 'p' })).toEqual({ [record._id]: 'p' });
  expect(storage.downloadStorage).toHaveBeenCalledTimes(2);
  expect(reported).toHaveLength(1);
});

it('shows the address itself when the file can’t be kept, and asks nobody when it must not', async () => {
  storage.storeAttachment.mockRejectedValue(new Error('disk full'));
  // The download worked and only the keeping failed, so the picture can still be shown from its
  // address, while the failure is reported.
  expect(await load()).toEqual({ [record._id]: '/files/1' });
  expect(reported).toEqual(['[118.004]']);
  // The last argument, false, forbids asking the cloud, so the count stays at the one download
  // from before.
  expect(await service.loadAttachment({}, NAME, TYPE, [record], {}, false)).toEqual({ [record._id]: '' });
  expect(storage.downloadStorage).toHaveBeenCalledTimes(1);
  // An entry counts as known even when it holds no picture, so this record isn't asked for again.
  const known = { [record._id]: '' };
  expect(await service.loadAttachment(known, NAME, TYPE, [record])).toEqual({ [record._id]: '' });
  expect(storage.downloadStorage).toHaveBeenCalledTimes(1);
});

it('holds pictures by record until they are forgotten', () => {
  // A held entry without a picture gets the placeholder, just like an id that isn't held.
  PictureCache.ContactAvatars = { a: 'x', b: '', c: 'z' };
  expect(['a', 'b', 'none'].map(id => PictureCache.GetContactAvatar(id))).toEqual([
    'x',
    PLACEHOLDER_PICTURE,
    PLACEHOLDER_PICTURE,
  ]);
  PictureCache.ClearContactAvatar('a');
  expect(PictureCache.ContactAvatars).toEqual({ b: '', c: 'z' });
  // Clearing an id that isn't held empties the whole cache, b and c included.
  PictureCache.ClearContactAvatar('none');
  expect(PictureCache.ContactAvatars).toEqual({});
});
