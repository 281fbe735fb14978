/*
 * Drives OutboxSender with a real test database and a made-up server whose mood is a flag in each
 * test. Commits are written while the server fails, then the flag is turned and the same commits
 * must leave the outbox or be set aside. The three tests differ in the failure: status 500, which
 * can be a commit's own fault, a 503 that says the server is unwell, and status 0, where the
 * answer is lost.
 */
import { expect, it } from 'vitest';
import { openTestDatabase } from '../../app/testing';
import type { CloudCommit } from '../../contracts/cloud';
import { SERVER_UNWELL } from '../../contracts/cloud-api';
import { OutboxSender } from './outbox-sender';
import { CloudError } from './server-client';

const keyOf = ({ writes }: Pick<CloudCommit, 'writes'>) => writes[0]!.key;

it('waits with the rest while the server is ill, and sets aside what only it can’t digest', async () => {
  const { store, ...test } = await openTestDatabase();
  const sent: string[] = [];
  const refused: string[] = [];
  let isIll = true;
  const sender = new OutboxSender(store, {
    send: async entry => {
      if (isIll || keyOf(entry) === 'bad') throw new CloudError(500, 'server/failed', 'The server failed.');
      sent.push(keyOf(entry));
      return { stamps: [] };
    },
    isReached: () => true,
    doubt: () => undefined,
    refused: writes => refused.push(keyOf({ writes })),
    log: () => undefined,
  });
  // The caller asks to wait, but gets false once the sender gives up for now: the write is stored
  // and not yet sent.
  for (const key of ['1', 'bad', '2'])
    expect(await sender.write([{ collection: 'items', key, kind: 'set', fields: {} }], true)).toBe(false);
  for (let attempt = 0; attempt < 5; attempt++) await sender.flush();
  // Repeated failures make a commit a suspect, but it is refused only when a later one gets
  // through. Here none does, so all three stay.
  expect([await store.outbox.size(), refused]).toEqual([3, []]);

  isIll = false;
  // '1' goes out and 'bad' keeps failing; the success of '2' in the same portion then proves the
  // server well, and 'bad' is set aside.
  for (let attempt = 0; attempt < 5; attempt++) await sender.flush();
  expect([await store.outbox.size(), sent, refused]).toEqual([0, ['1', '2'], ['bad']]);
  expect(await store.outbox.refused()).toHaveLength(1);
  sender.close();
  await test.close();
});

it('waits out a nearly full disk, which takes small commits but not the sale', async () => {
  const { store, ...test } = await openTestDatabase();
  const sent: string[] = [];
  let isFull = true;
  const sender = new OutboxSender(store, {
    send: async entry => {
      // Not a 500, so the sender stops at the sale without counting a failure or trying 'small',
      // which would overtake it.
      if (isFull && keyOf(entry) === 'sale') throw new CloudError(503, SERVER_UNWELL, 'Not just now.');
      sent.push(keyOf(entry));
      return { stamps: [] };
    },
    isReached: () => true,
    doubt: () => undefined,
    refused: () => undefined,
    log: () => undefined,
  });
  for (const key of ['sale', 'small'])
    await sender.write([{ collection: 'items', key, kind: 'set', fields: {} }], true);
  for (let attempt = 0; attempt < 5; attempt++) await sender.flush();
  // Pulls go on meanwhile: the server has said that it has nothing of the sale.
  expect(await sender.still(() => store.outbox.waiting('items'))).toHaveLength(2);

  isFull = false;
  await sender.flush();
  // The order of writing is kept, and nothing was set aside meanwhile.
  expect([sent, await store.outbox.refused()]).toEqual([['sale', 'small'], []]);
  sender.close();
  await test.close();
});

it('asks once more before waiting changes are laid over records that may hold them already', async () => {
  const { store, ...test } = await openTestDatabase();
  let isHeard = false;
  const sender = new OutboxSender(store, {
    send: async () => {
      if (!isHeard) throw new CloudError(0, 'unavailable', 'The answer was lost.');
      return { stamps: [] };
    },
    isReached: () => true,
    doubt: () => undefined,
    refused: () => undefined,
    log: () => undefined,
  });
  // An increment must not count twice: if the server went from 10 to 9 already, laying it over the
  // pulled 9 would show 8.
  const fields = { quantity: { $increment: -1 } };
  expect(await sender.write([{ collection: 'inventory_stocks', key: '1', kind: 'merge', fields }], true)).toBe(false);
  const waiting = () => sender.still(() => store.outbox.waiting('inventory_stocks'));
  // The commit is sent once more first; as that stays unanswered too, the outbox isn't even read.
  await expect(waiting()).rejects.toMatchObject({ status: 0 });
  isHeard = true;
  // This time the repeat is answered, so the commit has left the outbox before it is read.
  expect(await waiting()).toEqual([]);
  sender.close();
  await test.close();
});
