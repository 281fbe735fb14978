/*
 * Drives the local database of one account in a fresh folder, with no server behind it. Local
 * writes go in by put and change, and with sync they leave entries in the outbox. The tests play
 * the sender themselves through next, done and setAside, and through nextFile and fileDone for
 * attachments, while writePulled stands for what the server sends. Much of this is about both
 * directions meeting in one document. A test that restarts closes db and assigns a new one on the
 * same folder, which afterEach then closes.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { CloudWrite } from '../../contracts/cloud';
import { type NewDocument, rowsOf, type StoredDocument, type WriteOptions } from '../../contracts/database';
import { AccountDatabase } from './account-database';
import type { View } from './views';

let folder: string;
let db: AccountDatabase;
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'savanto-'));
  db = new AccountDatabase(folder, true);
});
afterEach(() => {
  // The database lets go of its files before the folder is removed.
  db.close();
  rmSync(folder, { recursive: true });
});

const rows = (text: string) => rowsOf<StoredDocument>(JSON.parse(text)).rows;
const ids = (text: string) => rows(text).map(({ id }) => id);
const read = (id: string) => JSON.parse(db.get(id)) as StoredDocument;
/**
 * A conflict comes back as a value and is not thrown, so a caller has to look at the result.
 */
const put = (doc: NewDocument, options?: WriteOptions) => db.write([doc], options)[0]!;
/**
 * Reads the present revision first, so the write can't be stale. Fields are replaced whole: a
 * nested object given here takes the place of the former one.
 */
const change = (id: string, fields: object, options?: WriteOptions) => put({ ...read(id), ...fields }, options);
/**
 * Only looks: an entry stays in the outbox until done or setAside is called with its id.
 */
const sent = () => db.next(100).flatMap(({ writes }) => writes);
/**
 * Acts as a server that took everything but gave no stamps back.
 */
const emptyOutbox = () => db.next(1000).forEach(({ id }) => db.done(id));
/**
 * A range given as where replaces the default collection and is not added to it.
 */
const found = (fields: string[], text: string, where: object = { collection: 'items' }) =>
  (JSON.parse(db.find({ fields, text, ...where })) as { docs: StoredDocument[] }).docs.map(({ _id }) => _id);

describe('documents', () => {
  it('refuses a write against anything but the present revision', () => {
    const first = put({ _id: 'items:1', name: 'a' });
    const second = change('items:1', { name: 'b' });
    expect([first, second]).toMatchObject([{ ok: true }, { ok: true }]);
    const stale = { _id: 'items:1', _rev: (first as { rev: string }).rev };
    // In turn: no revision for a document that exists, an old revision, a deletion with an old
    // revision, and a revision for a document that doesn't exist.
    for (const doc of [{ _id: 'items:1' }, stale, { ...stale, _deleted: true }, { _id: 'items:2', _rev: '1-x' }])
      expect(put(doc)).toMatchObject({ error: 'conflict' });
    expect(read('items:1')).toMatchObject({ name: 'b' });
    expect(change('items:1', { _deleted: true })).toMatchObject({ ok: true });
    expect(() => db.get('items:1')).toThrow(expect.objectContaining({ status: 404 }));
    // After a deletion the id is free again, and the new document needs no revision.
    expect(put({ _id: 'items:1', name: 'again' })).toMatchObject({ ok: true });
  });

  it('writes all of an atomic call or nothing, its cloud writes included', () => {
    put({ _id: 'items:1' });
    const cloud: CloudWrite[] = [{ collection: 'item_histories', key: 'h', kind: 'set', fields: {} }];
    // items:2 could be written by itself. It stands before the conflict on items:1, so the atomic
    // call has to undo it.
    const docs = [{ _id: 'items:2' }, { _id: 'items:1' }];
    expect(() => db.write(docs, { atomic: true, sync: true, cloud })).toThrow(expect.objectContaining({ status: 409 }));
    expect(ids(db.allDocs({}))).toEqual(['items:1']);
    expect(db.outboxSize()).toBe(0);
    // Without atomic each document has its own result, and the good one stays written.
    expect(db.write(docs, {})).toMatchObject([{ ok: true }, { error: 'conflict' }]);
  });

  it('reads ranges in the order of the ids, whatever they hold', () => {
    // By code points the emoji, U+1F600, follows U+F8FF, though its first UTF-16 unit, D83D, is
    // smaller. It even lies beyond U+FFFF, so that end key has to mean the end of the prefix. The
    // last two ids lie outside the range: "2" sorts before the colon and "x" after it.
    const all = ['items:', 'items:a', 'items:ก', 'items:\uf8ff', 'items:😀', 'items2:a', 'itemsx'];
    // Written backwards, so that the order of writing can't pass for the order of the ids.
    db.write([...all].reverse().map(_id => ({ _id })));
    const range = { startkey: 'items:', endkey: 'items:\uffff' };
    expect(ids(db.allDocs(range))).toEqual(all.slice(0, 5));
    expect(ids(db.allDocs({ ...range, descending: true, limit: 2 }))).toEqual(['items:😀', 'items:\uf8ff']);
    // When descending, the range may be given from either end; the line above names the lower end
    // first.
    expect(ids(db.allDocs({ startkey: 'items:\uffff', endkey: 'items:', descending: true }))).toHaveLength(5);
    // Asked by keys, the answer keeps the order of the question and leaves out an id that doesn't
    // exist.
    expect(ids(db.allDocs({ keys: ['items:ก', 'none', 'items:a'] }))).toEqual(['items:ก', 'items:a']);
    // Asked by prefixes, the answer follows the ids instead. Two of the prefixes overlap, and
    // items2:a still comes once.
    const prefixes = ['items:ก', 'items2:', 'items2', 'items:a'];
    expect(ids(db.allDocs({ prefixes, include_docs: true }))).toEqual(['items2:a', 'items:a', 'items:ก']);
    // Nothing sorts between an id and the same id with a zero character, so this start means
    // "right after items:a". A reader can go on from the last id of a page this way.
    expect(ids(db.allDocs({ startkey: 'items:a\0', endkey: 'items:\uffff', limit: 1 }))).toEqual(['items:ก']);
  });

  it('gives single fields as they are stored', () => {
    const fields = { name: '"ยา"', isDefault: true, price: 0.1, branch: { _id: 'b' } };
    db.write([{ _id: 'prices:2:a' }, { _id: 'prices:1:a', ...fields }, { _id: 'prices:10:a', ...fields }]);
    const picked = db.pick(['prices:2:', 'prices:1:'], Object.keys(fields));
    // Rows follow the ids and not the prefixes, and a missing field gives null. prices:10:a stays
    // out because the prefix prices:1: ends with the colon.
    expect(JSON.parse(picked)).toEqual([Object.values(fields), [null, null, null, null]]);
    db.write([{ _id: 'prices:1:b', name: 'free', price: 0 }]);
    // With price as the last argument the record that costs 0 is passed over, while the one
    // without any price still gives its null.
    expect(JSON.parse(db.pick(['prices:1:', 'prices:2:'], ['price'], 'price'))).toEqual([[0.1], [null]]);
  });
});

describe('attachments', () => {
  const picture = { content_type: 'image/jpeg', data: btoa('picture') };

  it('keeps data out of the document, and a fetched file when the writer has not seen it', () => {
    put({ _id: 'items:1', _attachments: { 'a.jpg': picture } });
    // The length is that of the decoded bytes: "picture" has 7, its base64 text more.
    expect(read('items:1')._attachments).toEqual({ 'a.jpg': { content_type: 'image/jpeg', length: 7, stub: true } });
    const open = read('items:1');
    db.keepFile('items:1', 'b.jpg', 'image/jpeg', Buffer.from('cloud'));
    // The revision read before keepFile still counts, so storing a fetched file makes no new one.
    // An editor that was open meanwhile can save, and b.jpg survives although his document doesn't
    // name it.
    expect(put({ ...open, name: 'edited meanwhile' })).toMatchObject({ ok: true });
    expect(Object.keys(read('items:1')._attachments!)).toEqual(['a.jpg', 'b.jpg']);
    change('items:1', { _attachments: {} });
    // The empty list takes away the till's own a.jpg. The fetched b.jpg stays until
    // removeAttachment names it.
    expect(Object.keys(read('items:1')._attachments!)).toEqual(['b.jpg']);
    const { rev } = db.removeAttachment('items:1', 'b.jpg', read('items:1')._rev!) as { rev: string };
    // With the last file gone, the field _attachments is gone too.
    expect(read('items:1')).toEqual({ _id: 'items:1', _rev: rev, name: 'edited meanwhile' });
    expect(db.removeAttachment('items:1', 'b.jpg', '1-old')).toMatchObject({ error: 'conflict' });
  });

  it('remembers beside the document that the cloud has no file, until the document comes again', () => {
    put({ _id: 'items:1' });
    const before = read('items:1');
    db.markNoFile('items:1', 'a.jpg');
    // An empty file instead of a 404 tells the reader that there is nothing to fetch.
    expect(db.getAttachment('items:1', 'a.jpg')).toEqual({ content_type: 'text/plain', data: '', length: 0 });
    expect(read('items:1')).toEqual(before);
    // The pulled document may come with a file, so the mark is dropped and the 404 returns.
    db.writePulled('items', [{ key: '1', data: { pictureURL: 'new' } }]);
    expect(() => db.getAttachment('items:1', 'a.jpg')).toThrow(expect.objectContaining({ status: 404 }));
  });

  it('go to the cloud when they are new, and tell the other tills once they are there', () => {
    put({ _id: 'items:1', _attachments: { 'a.jpg': picture } }, { sync: true });
    const waiting = db.nextFile(0)!;
    expect(waiting).toMatchObject({ collection: 'items', key: '1', name: 'a.jpg', content: { type: 'image/jpeg' } });
    // A place is a position in the queue: nextFile gives the first file after it, and 0 starts at
    // the beginning.
    expect(db.nextFile(waiting.place)).toBeUndefined();
    emptyOutbox();
    // Another picture while the first one is on its way: that one is yet to go.
    change('items:1', { _attachments: { 'a.jpg': { ...picture, data: btoa('another') } } }, { sync: true });
    emptyOutbox();
    // The upload that ended was of the first picture. Telling the other tills now would announce a
    // file that has since been replaced, so nothing is returned.
    expect(db.fileDone(waiting.place)).toBeUndefined();
    expect(db.fileDone(db.nextFile(0)!.place)).toEqual({ id: 'items:1', name: 'a.jpg' });
    // A dot parts the steps of a path in an update, so a.jpg is written with a comma, or it would
    // mean a field jpg within a.
    expect(sent()).toMatchObject([{ kind: 'update', fields: { '_files.a,jpg': expect.any(String) } }]);
    change('items:1', { name: 'same picture' }, { sync: true });
    // The document was written back with a stub for its picture, and a stub is no new file.
    expect(db.nextFile(0)).toBeUndefined();
  });

  it('follow the cloud’s, but for those whose own change still waits', () => {
    const $syncedAt = '2026-01-01';
    // The mark stands for the state of the file in the cloud, and null for no file. What comes
    // back are the files that now have to be fetched.
    const pull = (mark: string | null) =>
      db.writePulled('items', [{ key: '1', data: { _files: { 'a,jpg': mark }, $syncedAt } }]).files;
    const shown = () => Buffer.from(db.getAttachment('items:1', 'a.jpg').data!, 'base64').toString();
    expect(pull('one')).toEqual([{ id: 'items:1', name: 'a.jpg' }]);
    db.keepFile('items:1', 'a.jpg', 'image/jpeg', Buffer.from('one'));
    // The file is here and its mark is the same, so there is nothing to fetch.
    expect(pull('one')).toEqual([]);
    expect(pull('two')).toHaveLength(1);
    // A new mark makes the stored picture outdated, and it is no longer shown even before the new
    // one has come.
    expect(shown).toThrow(expect.objectContaining({ status: 404 }));

    change('items:1', { _attachments: { 'a.jpg': picture } }, { sync: true });
    // While the till's own picture waits, neither a newer mark nor a removal touches it.
    expect([pull('three'), pull(null)]).toEqual([[], []]);
    // True although these bytes are not taken: the picture shown is still the till's own.
    expect(db.keepFile('items:1', 'a.jpg', 'image/jpeg', Buffer.from('three'))).toBe(true);
    expect(shown()).toBe('picture');
    // Both have to be through, the file and the entry that fileDone puts into the outbox. Only
    // then does the cloud's null remove the picture.
    db.fileDone(db.nextFile(0)!.place);
    emptyOutbox();
    expect(pull(null)).toEqual([]);
    expect(shown).toThrow(expect.objectContaining({ status: 404 }));
  });

  it('that were removed don’t come back while the cloud has yet to hear of it', () => {
    db.writePulled('items', [{ key: '1', data: { _files: { 'a,jpg': 'one' } } }]);
    db.removeCloudFile('items:1', 'a.jpg');
    // The cloud still names the file because the removal hasn't reached it, so the same mark must
    // not lead to a new download.
    expect(db.writePulled('items', [{ key: '1', data: { _files: { 'a,jpg': 'one' } } }]).files).toEqual([]);
    // A download that was already under way when the file was removed is turned away, and the
    // caller learns it by the false.
    expect(db.keepFile('items:1', 'a.jpg', 'image/jpeg', Buffer.from('one'))).toBe(false);
    // An answer, so that nobody asks the cloud.
    expect(db.getAttachment('items:1', 'a.jpg')).toMatchObject({ length: 0 });
    db.close();
    // The removal has to be on disk, or after a restart the next pull would bring the file back.
    db = new AccountDatabase(folder, true);
    const removal = db.nextFile(0)!;
    // An entry without content is a removal. When it is done there is no file to announce, only
    // the null mark for the outbox.
    expect(removal.content).toBeUndefined();
    expect(db.fileDone(removal.place)).toBeUndefined();
    expect(sent()).toMatchObject([{ fields: { '_files.a,jpg': null } }]);
  });
});

describe('views', () => {
  const item = (key: string, fields: object) => ({ _id: `items:${key}`, type: 'item', status: 'public', ...fields });

  it('lists products by name, category and barcode, and counts them', () => {
    const category = { _id: 'categories:x', name: 'X' };
    // Covers the odd cases: spaces around a name, a barcode given twice, one that is a number
    // within a unit, a product without name or category, and two equal names of which one is
    // private.
    db.write([
      item('1', { name: ' Zinc ', category, barcodes: ['111', '111'], units: [{ barcode: 222 }] }),
      item('2', { name: 'aspirin', category, commonName: 'Acetylsalicylic' }),
      item('3', { category: null }),
      item('4', { name: 'aspirin', category, status: 'private' }),
    ]);
    const keys = (view: string, options = {}) => rows(db.query(view, options)).map(({ key, id }) => [key, id]);
    // Names are trimmed and put in small letters, and a missing one gives the bare prefix. Equal
    // keys are ordered by id, which is what makes paging with skip dependable.
    expect(keys('item_name_index2')).toEqual([
      ['item:', 'items:3'],
      ['item:aspirin', 'items:2'],
      ['item:aspirin', 'items:4'],
      ['item:zinc', 'items:1'],
    ]);
    expect(keys('item_name_index2', { startkey: 'item:aspirin', skip: 1, limit: 1 })).toEqual([
      ['item:aspirin', 'items:4'],
    ]);
    // The barcode of the unit was stored as a number and is found as text.
    expect(keys('item_barcodes', { keys: ['item:222'] })).toEqual([['item:222', 'items:1']]);
    // The name follows the category in this key, so zinc lies after the start and aspirin before
    // it.
    expect(keys('products_by_category', { startkey: 'item:categories:x:z' })).toHaveLength(1);
    expect(rows(db.query('item_common_name_index', {}))[0]).toMatchObject({ value: { _id: 'items:2' } });
    const count = { startkey: 'item:public:categories:', endkey: 'item:public:categories:\uffff', reduce: true };
    // Counts items 1 and 2. Item 4 is private and item 3 has no category.
    expect(rows(db.query('num_products_category', { ...count, group: true, group_level: 1 }))).toEqual([
      { key: 'item:public:categories:x', value: 2 },
    ]);
    // The start lies beyond the only category, and an empty range gives no row at all, not a row
    // with 0.
    expect(rows(db.query('num_products_category', { ...count, startkey: 'item:public:y' }))).toEqual([]);
    change('items:1', { name: 'Aaa', category: null });
    // The old key has to go when the new one comes; it is second because the nameless product
    // sorts first.
    expect(keys('item_name_index2')[1]).toEqual(['item:aaa', 'items:1']);
    change('items:1', { _deleted: true });
    expect(keys('item_name_index2')).toHaveLength(3);
    expect(() => db.query('no_such_view', {})).toThrow(expect.objectContaining({ status: 404 }));
  });

  it('are made anew when their version changes, and go when the program no longer has them', () => {
    put({ _id: 'items:1', name: 'A' });
    // Views are compared with what is stored when the database opens, so a changed set needs a new
    // instance on the same folder.
    const reopen = (views: Record<string, View>) => {
      db.close();
      db = new AccountDatabase(folder, true, views);
    };
    const by = (version: number, prefix: string): View => ({ version, keys: doc => [`${prefix}${doc['name']}`] });
    const keys = () => rows(db.query('names', {})).map(({ key }) => key);
    reopen({ names: by(1, '') });
    expect(keys()).toEqual(['A']);
    reopen({ names: by(2, 'new ') });
    expect(keys()).toEqual(['new A']);
    reopen({});
    // The same version as before but another prefix. Had the rows outlived the opening without
    // views, they would count as up to date and give "new A".
    reopen({ names: by(2, '') });
    expect(keys()).toEqual(['A']);
  });
});

// Each row holds the fields, the text and the keys expected. In "885 para" one word is in the
// barcode and the other in the name. % and _ are wildcards in SQL patterns, so they have to be
// taken literally.
it.each([
  ['part of a Thai name', ['name'], 'เซตา', ['1']],
  ['one letter, whatever its size', ['name'], 'Z', ['2']],
  ['words in any order and field', ['name', 'barcodes'], '885 para', ['1']],
  ['the two ways to type one vowel', ['name'], 'น\u0e4d\u0e32', ['3']],
  ['a field that has no search line', ['manufacturer'], 'siam', ['2']],
  ['nothing in another field', ['barcodes'], 'zinc', []],
  ['signs that mean something elsewhere', ['name'], '100%_"', ['2']],
])('finds %s', (_, fields, text, expected) => {
  // Item 3 has the vowel as the single sign U+0E33, while the search types it as U+0E4D and
  // U+0E32. The customer matches both para and zinc, and would show up if a search left its
  // collection.
  db.write([
    { _id: 'items:1', name: 'Paracetamol พาราเซตามอล', barcodes: ['8850001'] },
    { _id: 'items:2', name: 'Zinc 100%_"', manufacturer: 'Siam' },
    { _id: 'items:3', name: 'นำ้' },
    { _id: 'customers:1', name: 'Para Zinc' },
  ]);
  expect(found(fields, text)).toEqual(expected.map(key => `items:${key}`));
});

it('finds between two ids, and page by page', () => {
  // The total is a number and is found by its text.
  db.write([1, 2, 3, 4].map(day => ({ _id: `receipts:b:2026-01-0${day}`, documentNo: 'R1', grandTotal: 50 })));
  const within = { startkey: 'receipts:b:2026-01-02', endkey: 'receipts:b:2026-01-04\uffff' };
  // The range holds days 2, 3 and 4, so skipping one leaves day 3 first. A field named twice must
  // not make a receipt count twice, or the skip would end elsewhere.
  for (const fields of [['documentNo', 'refNo', 'documentNo', 'grandTotal', 'keywords'], ['grandTotal']])
    expect(found(fields, '50', { ...within, skip: 1, limit: 1 })).toEqual(['receipts:b:2026-01-03']);
});

describe('the outbox', () => {
  const sync = { sync: true };

  it('gets the changed fields of what leaves the computer, in order', () => {
    // _key and $syncedAt are not sent, as the exact comparison below shows.
    put({ _id: 'items:1', name: 'a', units: { box: { price: 1, min: 2 } }, _key: 'row', $syncedAt: null }, sync);
    change('items:1', { units: { box: { price: 3 } }, name: undefined }, sync);
    // An id that begins with local: stays on this computer in spite of sync, and the next write
    // has no sync. Five writes therefore make three entries.
    put({ _id: 'local:currentUser', name: 'me' }, sync);
    put({ _id: 'items:2', name: 'not yet' });
    change('items:1', { _deleted: true }, sync);
    const $updatedAt = expect.any(String);
    // A merge leaves alone what it doesn't name, so a field that is gone has to be sent as a
    // removal, at each depth: min inside the box as well as name.
    expect(sent()).toEqual([
      {
        collection: 'items',
        key: '1',
        kind: 'set',
        fields: { _id: 'items:1', name: 'a', units: { box: { price: 1, min: 2 } }, $createdAt: $updatedAt, $updatedAt },
      },
      {
        collection: 'items',
        key: '1',
        kind: 'merge',
        fields: expect.objectContaining({
          name: { $remove: true },
          units: { box: { price: 3, min: { $remove: true } } },
        }),
      },
      { collection: 'items', key: '1', kind: 'merge', fields: { _deleted: true, $updatedAt } },
    ]);
  });

  it('gets the whole record when the cloud may lack parts of it', () => {
    put({ _id: 'contacts:profile', type: 'contact', name: 'a' });
    change('contacts:profile', { name: 'b' }, sync);
    // The first write never went out, so a merge of the name alone would leave the cloud with a
    // record that has no type.
    expect(sent()).toMatchObject([{ kind: 'merge', fields: { type: 'contact', name: 'b' } }]);
    emptyOutbox();

    put({ _id: 'items:1', type: 'item', name: 'a' });
    // This write tells the cloud of the record by name. Once it has been sent, a later change is
    // again sent with its changed fields alone.
    db.appendWrites([{ collection: 'items', key: '1', kind: 'merge', fields: { type: 'item', name: 'a' } }]);
    emptyOutbox();
    change('items:1', { name: 'b' }, sync);
    expect(sent()[0]!.fields).toEqual({ name: 'b', $updatedAt: expect.any(String) });
  });

  it('gets stock as its difference, also of a lot that the cloud may lack', () => {
    put({ _id: 'inventory_stocks:1', quantity: 5 }, sync);
    change('inventory_stocks:1', { quantity: 3.3 }, sync);
    put({ _id: 'inventory_stocks:2', quantity: 5 });
    change('inventory_stocks:2', { quantity: 4 }, sync);
    // 3.3 - 5 gives -1.7000000000000002 in floating point, so the difference has to be rounded.
    // The second lot was never sent: its former 5 goes ahead as a create, and the -1 then brings
    // it to 4.
    expect(sent().map(({ key, kind, fields }) => [key, kind, fields['quantity']])).toEqual([
      ['1', 'set', 5],
      ['1', 'merge', { $increment: -1.7 }],
      ['2', 'create', 5],
      ['2', 'merge', { $increment: -1 }],
    ]);
  });

  it('stays empty for the demo account but for what is written to the cloud by name', () => {
    // With syncs off, a document written with sync leaves no entry, while appendWrites still does.
    db.syncs = false;
    put({ _id: 'items:1' }, sync);
    expect(db.outboxSize()).toBe(0);
    db.appendWrites([{ collection: 'item_histories', key: '1', kind: 'set', fields: {} }]);
    expect(db.outboxSize()).toBe(1);
  });

  it('survives a restart, sets refused entries aside and stamps what arrived without a new revision', () => {
    put({ _id: 'receipts:1' }, sync);
    put({ _id: 'receipts:2' }, sync);
    db.close();
    db = new AccountDatabase(folder, true);
    const [first, second] = db.next(10);
    const { _rev } = read('receipts:2');
    // Takes the entry out of the queue but keeps its writes and the reason, so the one behind it
    // is next.
    db.setAside(first!.id, 'too large');
    expect(db.refused()).toMatchObject([{ id: first!.id, reason: 'too large', writes: [{ key: '1' }] }]);
    expect(db.next(10)).toMatchObject([{ id: second!.id }]);
    // The stamp goes into the document while _rev stays, so someone who has the receipt open can
    // still save it.
    db.done(second!.id, [{ collection: 'receipts', key: '2', $syncedAt: '2026-01-01T00:00:00.000Z' }]);
    expect(read('receipts:2')).toMatchObject({ _rev, $syncedAt: '2026-01-01T00:00:00.000Z' });
    expect(db.outboxSize()).toBe(0);
    // The next change of a refused record brings along what the cloud was never told.
    change('receipts:1', { total: 1 }, sync);
    expect(sent()).toMatchObject([{ kind: 'merge', fields: { _id: 'receipts:1', total: 1 } }]);
  });
});

describe('a pull', () => {
  const $syncedAt = '2026-01-01T00:00:00.000Z';

  it('keeps local changes that still wait, and makes no outbox entry of its own', () => {
    db.writePulled('items', [{ key: '1', data: { name: 'a', price: 1, $syncedAt } }]);
    expect(read('items:1')).toMatchObject({ name: 'a', price: 1, $syncedAt });
    expect(db.outboxSize()).toBe(0);
    change('items:1', { price: 2 }, { sync: true });
    const counted: CloudWrite = { collection: 'items', key: '1', kind: 'update', fields: { 'a.b': { $increment: 2 } } };
    db.appendWrites([counted]);
    db.writePulled('items', [{ key: '1', data: { name: 'b', price: 1, a: { b: 3 }, $syncedAt } }]);
    // What waits is laid over what was pulled: the name is the server's, the price the till's own
    // 2, and the counter the server's 3 plus the waiting 2.
    expect(read('items:1')).toMatchObject({ name: 'b', price: 2, a: { b: 5 } });

    const { _rev } = read('items:1');
    change('items:1', { _deleted: true }, { sync: true });
    const pulled = db.writePulled('items', [{ key: '1', data: { name: 'c' } }]);
    // The deletion here still waits, so the pulled record neither brings the item back nor reports
    // anything to the caller.
    expect(pulled).toEqual({ written: [], created: [], deleted: [], files: [] });
    expect(_rev).toBeTruthy();
  });

  it('ends what a sale holds back once the server has taken the goods, whatever still waits', () => {
    const sold = { _id: 'inventory_stocks:pending:1', stockType: 'pending', quantity: -2 };
    const lot = { _id: 'inventory_stocks:1', quantity: 5 };
    // Both entries still wait when the pull comes. Elsewhere a waiting change wins over the
    // server, but here the server's deletion has to, or the goods would be held back and taken off
    // as well.
    db.write([lot, sold], { sync: true });
    const settled = { ...sold, status: 'done', _deleted: true, $syncedAt };
    db.writePulled('inventory_stocks', [{ key: 'pending:1', data: settled }]);
    expect(() => read(sold._id)).toThrow(expect.objectContaining({ status: 404 }));
  });

  it('leaves the revision of what is as it was, removes what was deleted and passes over what is older', () => {
    db.writePulled('items', [{ key: '1', data: { name: 'a', _deleted: false } }]);
    const open = read('items:1');
    // Only the stamp is new. That counts as no change, so the revision read above still lets the
    // next write through.
    expect(db.writePulled('items', [{ key: '1', data: { name: 'a', $syncedAt } }]).written).toEqual([]);
    expect(put({ ...open, name: 'b' })).toMatchObject({ ok: true });
    // Older than the stamp that came before, so it is passed over. The write in between was made
    // from a copy without that stamp, which must not make the database forget it.
    db.writePulled('items', [{ key: '1', data: { name: 'old', $syncedAt: '2025' } }]);
    expect(read('items:1')).toMatchObject({ name: 'b' });
    // An equal stamp is not older, so the deletion is taken. The caller gets the last contents
    // with it and can still tell what was removed.
    const { deleted, written } = db.writePulled('items', [{ key: '1', data: { _deleted: true, $syncedAt } }]);
    expect([deleted, written]).toMatchObject([['items:1'], [{ name: 'b', _deleted: true }]]);
    expect(ids(db.allDocs({}))).toEqual([]);
  });

  it('keeps date-times as texts, those of changes that still wait too', () => {
    // The cloud wraps a date-time in an object, while documents hold the bare text. A waiting
    // write has to be unwrapped too when it is laid over the pulled record.
    const date = { $date: '2026-01-01T00:00:00.000Z' };
    db.appendWrites([{ collection: 'items', key: '1', kind: 'merge', fields: { paidAt: date } }]);
    db.writePulled('items', [{ key: '1', data: { madeAt: date } }]);
    expect(read('items:1')).toMatchObject({ madeAt: date.$date, paidAt: date.$date });
  });
});

it('is not fresh while a sale lies in its outbox alone', () => {
  // Settings don't count as data, whether they wait in the outbox or, as in the next test, lie in
  // the database.
  db.appendWrites([{ collection: 'app_config', key: '1', kind: 'merge', fields: { seen: true } }]);
  expect(db.isFresh()).toBe(true);
  // No document is written here, so the entry is the only trace of the sale, and isFresh has to
  // look into the outbox to see it.
  const sale = db.appendWrites([{ collection: 'receipts', key: '1', kind: 'set', fields: { total: 20 } }]);
  expect(db.isFresh()).toBe(false);
  db.done(sale);
  expect(db.isFresh()).toBe(true);
});

it('counts as fresh until data has come or been begun', () => {
  put({ _id: 'app_config:1' });
  expect(db.isFresh()).toBe(true);
  // A stamp alone ends the freshness, even with no record of the collection here. A collection
  // never pulled has null for its stamp.
  db.setCollectionStamp('items', '2026');
  expect([db.isFresh(), db.collectionStamp('items'), db.collectionStamp('receipts')]).toEqual([false, '2026', null]);
});
