/*
 * Checks, in a fresh temporary folder for each test, how the log and the settings file behave at
 * their edges: a log at its size limit and a settings file that can't be parsed.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { AppLogger } from './app-logger';
import { AppStore } from './app-store';

let folder: string;
beforeEach(() => (folder = mkdtempSync(path.join(tmpdir(), 'savanto-host-'))));
afterEach(() => rmSync(folder, { recursive: true }));

// The limit is 2 MiB, 2 × 1,048,576 bytes: a log of exactly that size is continued, one byte more
// and it is replaced.
it.each([
  ['goes on', 2_097_152, true],
  ['starts anew', 2_097_153, false],
])('the log %s at %i bytes', (_, size, keeps) => {
  const file = path.join(folder, 'logs/shutdown.log');
  mkdirSync(path.dirname(file));
  writeFileSync(file, 'x'.repeat(size));
  new AppLogger(folder).log('closed', { reason: 'asked' }, undefined);
  const log = readFileSync(file, 'utf8');
  expect(log.startsWith('x')).toBe(keeps);
  // Without the old filling, exactly one line may remain. The blank before its end is there
  // because the last argument is undefined.
  expect(log.replace(/^x*/, '')).toMatch(/^\[\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z\] closed {"reason":"asked"} \n$/);
});

it('the settings are members of one file, and start anew when it is broken', () => {
  const store = new AppStore('', 'main', folder);
  const file = path.join(folder, 'config.json');
  store.set('app_language', 'en-US');
  store.set('customer_display_on_startup', true);
  store.delete('customer_display_on_startup');
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ _main_app_language: 'en-US' });
  // Cut off in the middle of a key, as after an interrupted write. The same store must notice, so
  // it can't answer from values kept in memory.
  writeFileSync(file, '{"_main_app');
  expect(store.get('app_language')).toBeUndefined();
  store.set('app_language', 'th-TH');
  expect(store.get('app_language')).toBe('th-TH');
});
