/*
 * Checks how print settings are stored for a device and for its branch, against a test database. A
 * write leaves one record for the device and one shared by the branch, and a device without a
 * record starts from the shared one. Most tests play several tills with a single `PrintSettings`
 * by changing the device's id, so the order of the calls matters.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DeviceInfo } from '../../core/attachments';
import { type TestDatabase, openTestDatabase, openTestShop } from '../../testing';
import { PrintSettings } from './print-settings';

let shop: TestDatabase;
let settings: PrintSettings;
/**
 * The id is global and the object returned is the same one, so later calls on `settings` act for
 * the device named last.
 */
const at = (device: string) => {
  DeviceInfo.uuid = device;
  return settings;
};
const printer = { name: 'slips' };

beforeEach(async () => {
  shop = await openTestDatabase();
  settings = shop.get(PrintSettings);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await shop.close();
});

it('stores nothing when nothing has been set', async () => {
  expect(await at('front').getConfig('receipt', '')).toEqual({});
  expect((await shop.db.get('print')).rows).toEqual([]);
});

it('lets a device start from the branch’s settings, and keep its own from then on', async () => {
  await at('front').updateConfig('receipt', '', { printer, numReceipts: 2 });
  expect(await at('back').getConfig('receipt', 'contacts:profile')).toMatchObject({ printer, numReceipts: 2 });
  await at('front').updateConfig('receipt', '', { numReceipts: 3 });

  // This till has only read so far, yet it keeps the 2 copies: its first read gave it a record of
  // its own, listed below, before the front till changed to 3.
  expect(await at('back').getConfig('receipt')).toMatchObject({ printer, numReceipts: 2, uuid: 'back' });
  expect(await at('front').getConfig('receipt')).toMatchObject({ printer, numReceipts: 3 });
  expect(await at('front').getConfig('receipt', 'contacts:second')).toEqual({});
  expect((await shop.db.get('print')).rows.map(({ id }) => id)).toEqual([
    'print:back:contacts:profile:receipt',
    'print:contacts:profile:receipt',
    'print:front:contacts:profile:receipt',
  ]);
});

it('doesn’t hide the branch’s printer behind a device’s first write', async () => {
  await at('front').updateConfig('label', '', { printer });
  // The first write names only the pharmacist. It has to be laid over the branch's record, or the
  // new device record would lack the printer.
  await at('back').updateConfig('label', '', { content_from: 'ภญ. มาลี' });
  expect(await at('back').getConfig('label')).toMatchObject({ printer, content_from: 'ภญ. มาลี' });
});

it('writes in the order of the calls, and takes back a record that it has read', async () => {
  // Neither call waits for the other, so the second must build on the first one's result; working
  // from the same old record, it would lose the printer.
  await Promise.all([
    at('front').updateConfig('label', '', { printer }),
    settings.updateConfig('label', '', { fontSize: 8 }),
  ]);
  await settings.updateConfig('label', '', { ...(await settings.getConfig('label')), isPrintAfterPaid: true });
  const shared = await shop.db.one('print:contacts:profile:label');
  expect(shared).toMatchObject({ printer, fontSize: 8, isPrintAfterPaid: true });
  // The settings written back were read from a device's record and may carry its `uuid`, which
  // must not reach the record all tills share.
  expect(shared).not.toHaveProperty('uuid');
});

it('rejects a write that wasn’t stored, and goes on with the next', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // Just the first commit fails; the next one reaches the database again.
  vi.spyOn(shop.db, 'commit').mockRejectedValueOnce(new Error('disk full'));
  const [lost, next] = [
    at('front').updateConfig('label', '', { printer }),
    settings.updateConfig('label', '', { fontSize: 8 }),
  ];
  await expect(lost).rejects.toThrow('disk full');
  await next;
  expect(await settings.getConfig('label')).toMatchObject({ fontSize: 8 });
  // The lost printer must not turn up with the later write, so a failed change may not linger in
  // memory.
  expect(await settings.getConfig('label')).not.toHaveProperty('printer');
});

it('brings the branch’s settings to its other tills', async () => {
  const front = await openTestShop();
  try {
    await front.get(PrintSettings).updateConfig('receipt', '', { printer });
    // The order counts: the front till has to sync its write before the back till syncs to receive
    // it.
    await front.dbCloud.sync('print', [['_deleted', '==', false]]);
    const back = await front.openTill();
    await back.dbCloud.sync('print', [['_deleted', '==', false]]);
    // No record exists under this id, so the printer can only come from the branch's record.
    DeviceInfo.uuid = 'new';
    expect(await back.get(PrintSettings).getConfig('receipt')).toMatchObject({ printer });
  } finally {
    await front.close();
  }
});
