/*
 * Checks over HTTP and WebSocket how the server stamps, commits, finds and pushes records. The
 * cases start servers of their own, open a till on them and compare whole answers, so they cover
 * the route, the commit rules and the store together. A record's `_id` joins collection and key
 * with a colon: `items:1` is key `1` in `items`. The live cases share two helpers at the end,
 * which open a socket and hand out its frames one by one.
 */
import { request } from 'node:http';
import { describe, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { cloudDate, increment, type CloudQuery } from '../../contracts/cloud';
import { ROUTES, type LiveAnswer, type QueryAnswer, type StatusAnswer } from '../../contracts/cloud-api';
import { Till, newFolder, startServer } from '../testing/till';

describe('writing records', () => {
  it('stamps them with a clock that never goes back, whatever clients and the computer say', async () => {
    // The server reads this variable through `now`, so changing it moves the computer's clock.
    let time = Date.parse('2026-03-05T10:00:00.000Z');
    const dataFolder = newFolder();
    const options = { dataFolder, now: () => new Date(time) };
    const till = await Till.open(await startServer(options));
    expect((await till.send<StatusAnswer>('GET', ROUTES.status)).body).toEqual({ status: {} });

    // The client's own `$syncedAt` must not survive: the record is expected below with the
    // server's time.
    await till.put({ _id: 'items:1', $syncedAt: '2099-01-01T00:00:00.000Z' });
    // The clock now reads 09:00, an hour before the last stamp given out.
    time -= 3_600_000;
    // Starting again on the same folder shows that the last stamp is read from the store and not
    // merely remembered by the process.
    await till.server.close();
    const later = new Till(await startServer(options), till.session);
    await later.put({ _id: 'items:2' }, { _id: 'categories:1' });

    expect(await later.get('items:1')).toEqual({
      _id: 'items:1',
      _deleted: false,
      $syncedAt: '2026-03-05T10:00:00.000Z',
    });
    // One millisecond after the last stamp, because 09:00 is earlier than that. Both records of
    // the second put carry it, being one step.
    const stamp = '2026-03-05T10:00:00.001Z';
    // This is how a till catches up: it asks for what lies behind the last stamp it has seen, and
    // `items:1` is not sent again.
    expect(await later.find('items', ['$syncedAt', '>', '2026-03-05T10:00:00.000Z'])).toMatchObject([
      { _id: 'items:2', $syncedAt: stamp },
    ]);
    expect((await later.send<StatusAnswer>('GET', ROUTES.status)).body.status).toEqual({
      items: stamp,
      categories: stamp,
    });
  });

  it('applies a commit once and whole, however often it is delivered', async () => {
    const till = await Till.open(await startServer(), 10);
    const counter = { collection: 'watch_list', key: 'branch_20260305_receipt' };
    // There is no record yet, so the merge makes one and the increment counts from nothing to 1.
    await till.commit({ ...counter, kind: 'merge', fields: { size: increment(1) } });
    expect(await till.get('watch_list:branch_20260305_receipt')).toMatchObject({ size: 1 });

    // The first write alone would bring the size to 2. The second has no record to update, which
    // fails the transaction and takes the first back with it.
    const refused = await till.commit(
      { ...counter, kind: 'update', fields: { size: increment(1) } },
      { collection: 'watch_list', key: 'none', kind: 'update', fields: { size: 1 } },
    );
    expect(refused).toMatchObject({ status: 404, body: { message: expect.stringContaining('No document to update') } });
    expect(await till.get('watch_list:branch_20260305_receipt')).toMatchObject({ size: 1 });

    // The second place exists already, so creating it changes nothing and it gets no stamp.
    // `toMatchObject` also compares the length of a list, so exactly one stamp may come back.
    const writes = [{ ...counter, key: 'new' }, counter].map(place => ({
      ...place,
      kind: 'create' as const,
      fields: {},
    }));
    // What was there already is not as this till knows it.
    expect((await till.commit(...writes)).body.stamps).toMatchObject([{ key: 'new' }]);

    // The expectations stand after the merge and see its result: counting from 1, the last one
    // asks for 2. Receipt 1 never exists, so expecting it to be paid fails.
    const countFrom = (size: number) =>
      till.commit(
        { ...counter, kind: 'merge', fields: { size: increment(1) } },
        { collection: 'receipts', key: '1', kind: 'expect', fields: { status: size === 1 ? undefined : 'paid' } },
        { ...counter, kind: 'expect', fields: { size: size + 1 } },
      );
    // The calls run in turn. The first fails on the receipt and leaves the size at 1, the second
    // raises it to 2, and the third would reach 3 where 2 is expected.
    expect([(await countFrom(2)).status, (await countFrom(1)).status, (await countFrom(1)).status]).toEqual([
      409, 200, 409,
    ]);
    expect(await till.get('watch_list:branch_20260305_receipt')).toMatchObject({ size: 2 });
  });
});

describe('finding records', () => {
  // The records mix kinds on purpose: `n` is a number, a switch or missing, and `at` is a text, a
  // date-time or null. `a` and `b` share one `at`, for the cases about equals.
  const records = [
    { _id: 'x:a', n: 1, at: '2026-01-01', branch: { _id: 'contacts:profile' } },
    { _id: 'x:b', n: 2, at: '2026-01-01', branch: { _id: 'contacts:2' } },
    { _id: 'x:c', n: 3, at: cloudDate(new Date('2026-01-02')), branch: { _id: 'contacts:profile' } },
    { _id: 'x:d', n: true, at: cloudDate(new Date('2026-01-03')) },
    { _id: 'x:e', at: null },
  ];
  // The last column holds the keys in the order of the answer. Rising by `at`, null comes first,
  // then texts, then date-times, and equals go by key: e, a, b, c, d. Falling turns all of it
  // round, keys included, so after `b` come `a` and `e`.
  it.each<[string, Omit<CloudQuery, 'collection'>, string]>([
    ['equal, on a dotted field', { where: [['branch._id', '==', 'contacts:profile']] }, 'ac'],
    ['a missing field counts as null', { where: [['n', '==', null]] }, 'e'],
    ['null is different from any value', { where: [['branch._id', '!=', 'contacts:profile']] }, 'bde'],
    ['not null', { where: [['at', '!=', null]] }, 'abcd'],
    ['texts are not mixed with date-times', { where: [['at', '>', '2025']] }, 'ab'],
    ['date-times are not mixed with texts', { where: [['at', '<=', cloudDate(new Date('2026-01-02'))]] }, 'c'],
    ['numbers are not mixed with switches', { where: [['n', '>=', 1]] }, 'abc'],
    ['one of several', { where: [['n', 'in', [1, 3, null]]] }, 'ace'],
    [
      'several conditions',
      {
        where: [
          ['n', '>', 1],
          ['branch._id', 'in', ['contacts:profile']],
        ],
      },
      'c',
    ],
    ['falling, at most three', { orderBy: [['_id', 'desc']], limit: 3 }, 'edc'],
    ['after a value', { orderBy: [['n', 'asc']], startAfter: { value: 1 }, where: [['n', '<', 9]] }, 'bc'],
    ['after a document among equals', { orderBy: [['at', 'asc']], startAfter: { key: 'a' } }, 'bcd'],
    ['falling after a document', { orderBy: [['at', 'desc']], startAfter: { key: 'b' } }, 'ae'],
    ['after a document without an ordering', { startAfter: { key: 'c' } }, 'de'],
  ])('%s', async (_, query, expected) => {
    const till = await Till.open(await startServer());
    await till.put(...records);
    const { body } = await till.send<QueryAnswer>('POST', ROUTES.query, { collection: 'x', ...query });
    // Joining the keys checks their order as well as the selection.
    expect(body.documents.map(({ key }) => key).join('')).toBe(expected);
  });

  it('answers with the chosen fields only, in lists too, and searches by the others', async () => {
    const till = await Till.open(await startServer());
    await till.put({ _id: 'x:a', n: 1, to: null, paid: { cash: 5 }, items: [{ name: 'A', text: 'long' }, 7] });
    // Covers the odd shapes: `to` is null though a part of it is chosen, `from` isn't in the
    // record, `paid` is taken whole, and the list holds a 7 that has no fields. `n` is searched by
    // but not chosen, so it stays out of the answer.
    const only = { to: { name: true }, from: true, paid: true, items: { name: true } };
    const { body } = await till.send<QueryAnswer>('POST', ROUTES.query, {
      collection: 'x',
      where: [['n', '==', 1]],
      only,
    });
    expect(body.documents).toEqual([{ key: 'a', data: { to: null, paid: { cash: 5 }, items: [{ name: 'A' }, 7] } }]);
  });

  // Each is laid over a query of `x`: a quote in a field's name, an unknown operator, eleven
  // values for `in`, and a collection of the server's own.
  it.each([
    { where: [['a" b', '==', 1]] },
    { where: [['a', 'like', 1]] },
    { where: [['a', 'in', [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11]]] },
    { collection: '$account' },
  ])('refuses what is no query: %j', async query => {
    const till = await Till.open(await startServer());
    expect((await till.send('POST', ROUTES.query, { collection: 'x', ...query })).status).toBe(400);
  });
});

describe('live records', () => {
  it('come at once and after each change, until the session ends', async () => {
    const till = await Till.open(await startServer());
    await till.put({ _id: 'notifications:1' });
    const socket = await connect(till);
    const frames = reader(socket);
    socket.send(
      JSON.stringify({ kind: 'watch', id: 1, query: { collection: 'notifications', orderBy: [['_id', 'desc']] } }),
    );
    expect(await frames()).toMatchObject({ id: 1, documents: [{ key: '1' }] });
    // A missing document is answered with null at once. Its key has a colon, a slash and a Thai
    // letter, so only the first colon of an `_id` may part collection and key.
    socket.send(JSON.stringify({ kind: 'watch', id: 2, document: { collection: 'watch_list', key: 'a:b/ค' } }));
    expect(await frames()).toEqual({ kind: 'document', id: 2, document: null });

    // One put touches both watched collections, so each watch gets a frame. Their order isn't
    // fixed, hence the sorting by id.
    await till.another().put({ _id: 'watch_list:a:b/ค' }, { _id: 'notifications:2' });
    const both = [await frames(), await frames()].sort((a, b) => a.id - b.id);
    expect(both).toMatchObject([{ documents: [{ key: '2' }, { key: '1' }] }, { document: { key: 'a:b/ค' } }]);

    socket.send(JSON.stringify({ kind: 'watch', id: 3, query: { collection: 'x', where: [['a', 'like', 1]] } }));
    expect(await frames()).toMatchObject({ kind: 'refused', id: 3 });

    // Listens before signing out, so that the close can't be missed.
    const closed = new Promise(done => socket.once('close', done));
    await till.send('POST', ROUTES.signOut);
    expect(await closed).toBe(4403);
  });

  it('are safe from odd requests: neither the server nor later writes fail', async () => {
    const till = await Till.open(await startServer());
    const upgrade = { connection: 'Upgrade', upgrade: 'websocket' };
    // Settles only on an error of the connection, so the test goes on once this upgrade has
    // failed.
    await new Promise(done => request(till.server.address, { path: '//', headers: upgrade }).on('error', done).end());

    const socket = await connect(till);
    const frames = reader(socket);
    // The place in the list serves as the id. All three go through one socket, so a refusal must
    // leave it open.
    for (const [id, target] of [{ document: {} }, { query: {} }, { query: { collection: 'x', where: 1 } }].entries()) {
      socket.send(JSON.stringify({ kind: 'watch', id, ...target }));
      expect(await frames()).toMatchObject({ kind: 'refused', id });
    }
    const closed = new Promise(done => socket.once('close', done));
    // Unlike the targets above, null ends the socket, with the WebSocket code for a violated
    // policy. The put right after it must still succeed.
    socket.send(JSON.stringify({ kind: 'watch', id: 9, document: null }));
    expect((await till.put({ _id: 'x:1' })).status).toBe(200);
    expect(await closed).toBe(1008);
  });

  async function connect({ server, session }: Till): Promise<WebSocket> {
    // Replacing `http` also turns `https` into `wss`.
    const socket = new WebSocket(`${server.address.replace('http', 'ws')}${ROUTES.live}`, {
      headers: { authorization: `Bearer ${session.idToken}` },
    });
    await new Promise(done => socket.once('open', done));
    return socket;
  }

  // Turns pushed messages into a function that answers the next frame. Call it before the first
  // watch is sent, since messages without a listener are lost.
  function reader(socket: WebSocket): () => Promise<LiveAnswer> {
    const waiting: ((frame: LiveAnswer) => void)[] = [];
    const frames: LiveAnswer[] = [];
    socket.on('message', data => {
      const frame = JSON.parse(String(data)) as LiveAnswer;
      // A frame goes to the longest waiting caller or is kept for a later one, so at most one of
      // the two lists holds anything.
      const next = waiting.shift();
      if (next) next(frame);
      else frames.push(frame);
    });
    return () => new Promise(done => (frames.length ? done(frames.shift()!) : waiting.push(done)));
  }
});
