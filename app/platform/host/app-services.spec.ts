/*
 * Runs AppServices on a test database and a played host channel, so settings pass through
 * documents while the test supplies the host's answers by hand. The device id is global and is
 * read anew for each document id, which lets a test act as a second till by assigning it. Host
 * questions are checked from both ends: what was asked is recorded in order, and replies are
 * handed to whoever listens at that moment.
 */
import '../../testing/page-storage';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DeviceInfo } from '../../core/attachments';
import { LocalDatabase } from '../../core/database';
import { ErrorReporter } from '../../core/logger';
import { openTestDatabase, type TestDatabase } from '../../testing/test-database';
import { AppServices, SETTINGS_DATABASE } from './app-services';
import { DesktopBridge } from './desktop-bridge';

type Listener = (event: { channel: string }, payload: unknown) => void;

/** The host's end of the channels, played by the test. */
class PlayedHost {
  /**
   * Grows by one for each message sent, so its length tells whether a queued question has gone out
   * yet.
   */
  readonly asked: [channel: string, payload: unknown][] = [];
  readonly hostChannel = {
    send: (channel: string, payload?: unknown) => void this.asked.push([channel, payload]),
    on: (channel: string, listener: Listener) => void this.listeners.add([channel, listener]),
    off: (_: string, listener: Listener) => {
      for (const entry of this.listeners) if (entry[1] === listener) this.listeners.delete(entry);
    },
  };
  /**
   * Entries are new pairs that a Set cannot find by value, so `off` walks them and compares the
   * listener itself.
   */
  private readonly listeners = new Set<[channel: string, listener: Listener]>();

  async replies(channel: string, payload: unknown): Promise<void> {
    // A question registers its listener only when its turn comes, some promise steps after the
    // call. A reply given earlier would reach nobody and the question would run into its time
    // limit.
    await vi.waitFor(() => expect([...this.listeners].some(([name]) => name === channel)).toBe(true));
    // The copy fixes who hears this reply, as listeners remove themselves during the loop.
    for (const [name, listener] of [...this.listeners]) if (name === channel) listener({ channel }, payload);
  }
}

let test: TestDatabase;
let host: PlayedHost;
let services: AppServices;

beforeEach(async () => {
  DeviceInfo.uuid = 'till-1';
  host = new PlayedHost();
  test = await openTestDatabase({
    providers: [
      { provide: SETTINGS_DATABASE, useExisting: LocalDatabase },
      { provide: DesktopBridge, useValue: host },
    ],
  });
  services = test.get(AppServices);
});
afterEach(() => test.close());

it('starts a device from the settings of the shop, and then keeps its own', async () => {
  // The shop's document has no device in its id; the device's copy at
  // `app_config:till-1::language` is made by the first `getConfig`.
  await test.db.add('app_config', { _id: 'app_config::language', app: 'en-US', label: 'th-TH' });
  expect(await services.getConfig('language', '')).toMatchObject({ app: 'en-US', label: 'th-TH' });
  expect(await test.db.one('app_config:till-1::language')).toMatchObject({ app: 'en-US', uuid: 'till-1' });

  DeviceInfo.uuid = 'till-2';
  // The result is the merged shop document: the stored en-US gives way to th-TH, and the label
  // stays because the update does not name it.
  expect(await services.updateConfig('language', '', { app: 'th-TH' })).toMatchObject({ app: 'th-TH', label: 'th-TH' });
  expect(localStorage.getItem('app_config_language')).toBe('th-TH');
  expect(await services.getConfig('language', '')).toMatchObject({ app: 'th-TH', uuid: 'till-2' });
  DeviceInfo.uuid = 'till-1';
  // The first till made its own copy before the change, so the shop's new language does not reach
  // it.
  expect(await services.getConfig('language', '')).toMatchObject({ app: 'en-US' });

  expect(await services.getConfig('unknown')).toEqual({});
  // Without an owner the settings belong to `contacts:profile`, which then appears in the id.
  await services.updateConfig('paper', undefined, { width: 80 });
  expect(await test.db.one('app_config:contacts:profile:paper')).toMatchObject({ width: 80 });
});

it.each(['app_config::language', 'app_config:till-1::language'])('keeps the language when %s fails', async failing => {
  await services.updateConfig('language', '', { app: 'th-TH' });
  // Bound before the spy replaces the method, so that writes to other ids still reach the
  // database.
  const add = test.db.add.bind(test.db);
  vi.spyOn(test.db, 'add').mockImplementation((collection, doc) =>
    doc._id === failing ? Promise.reject(new Error('disk full')) : add(collection, doc),
  );
  // When the shop's write fails, nothing after it runs. When the device's write fails, the shop
  // already holds en-US, but the device still reads its own th-TH, and localStorage is set only
  // after both.
  await expect(services.updateConfig('language', '', { app: 'en-US' })).rejects.toThrow();
  expect(localStorage.getItem('app_config_language')).toBe('th-TH');
  expect(await services.getConfig('language', '')).toMatchObject({ app: 'th-TH' });
});

describe('questions to the host', () => {
  const print = (name: string) =>
    services.print(name, 'receipts', 'html', name, 'landscape', { width: 80, height: -1 });

  it('wait for their turn, and take no answer that belongs to another', async () => {
    const [first, second] = [print('first'), print('second')];
    await vi.waitFor(() => expect(host.asked).toHaveLength(1));
    const printers = services.getPrinters();
    // This action is not one the first print waits for, so the print must pass over it and stay
    // unanswered until `printed` comes.
    await host.replies('app-printer', { action: 'got-printers', message: [] });
    await host.replies('app-printer', { action: 'printed' });
    expect(await first).toEqual({});
    await vi.waitFor(() => expect(host.asked).toHaveLength(2));
    await host.replies('app-printer', { action: 'print-error', message: { message: 'No paper' } });
    await expect(second).rejects.toEqual({ message: 'No paper' });
    await vi.waitFor(() => expect(host.asked).toHaveLength(3));
    await host.replies('app-printer', { action: 'got-printers', message: [{ name: 'receipts' }] });
    expect(await printers).toEqual([{ name: 'receipts' }]);
    expect(host.asked[0]).toEqual(['app-print', expect.objectContaining({ data: 'first', width: 80, height: -1 })]);
  });

  it('report a drawer that does not open, and never wait for ever', async () => {
    const reports: unknown[] = [];
    ErrorReporter.use(report => reports.push(report));
    const drawer = services.openCashDrawer('/dev/ttyUSB0', true, '');
    // The expectation is attached before the reply, so the rejection has a handler when it
    // arrives.
    const refused = expect(drawer).rejects.toEqual({});
    await host.replies('app-cash-drawer', { action: 'error' });
    await refused;
    ErrorReporter.use(undefined);
    expect(reports).toEqual([expect.objectContaining({ code: '[120.001]', portName: '/dev/ttyUSB0' })]);

    // The clock is faked before the question, so its timer is a fake one; 20 seconds then pass the
    // limit of 15, and the list comes back empty.
    vi.useFakeTimers();
    const ports = services.getPortList();
    await vi.advanceTimersByTimeAsync(20_000);
    vi.useRealTimers();
    expect(await ports).toEqual([]);
  });
});

it('holds the window offline until the page loads anew', () => {
  services.appStage.changeStage('online');
  // The force is kept apart from the stage, so the next `changeStage` is stored but does not show.
  services.appStage.offlineMode();
  services.appStage.changeStage('online');
  expect(services.appStage.stage).toBe('offline');
});
