import { expect, it } from 'vitest';
import { openTestDatabase } from '../../app/testing';
import type { OutboxEntry } from '../database';
import { OutboxSender } from './outbox-sender';
import { CloudError } from './server-client';

const keyOf = (entry: OutboxEntry) => (entry.kind === 'commit' ? entry.writes[0]!.key : entry.key);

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
    refused: entry => refused.push(keyOf(entry)),
    log: () => undefined,
  });
  for (const key of ['1', 'bad', '2'])
    expect(await sender.write([{ collection: 'items', key, kind: 'set', fields: {} }], true)).toBe(false);
  for (let attempt = 0; attempt < 5; attempt++) await sender.flush();
  expect([await store.outbox.size(), refused]).toEqual([3, []]);

  isIll = false;
  for (let attempt = 0; attempt < 5; attempt++) await sender.flush();
  expect([await store.outbox.size(), sent, refused]).toEqual([0, ['1', '2'], ['bad']]);
  expect(await store.outbox.refused()).toHaveLength(1);
  sender.close();
  await test.close();
});
