/*
 * Tests `unzip` on real archives, built in memory and in some cases altered afterwards. Each test
 * has a temporary folder of its own, where `unpack` writes the archive as `in.zip` and unpacks it
 * into `out` beside it, under tight limits. Sound archives are judged by the files they leave,
 * unsound ones by their error and by what remains in the folder.
 */
import { existsSync, lstatSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { ZipFile } from 'yazl';
import { UnsoundArchive, unzip } from './unzip';

let home: string;
beforeEach(() => void (home = mkdtempSync(path.join(tmpdir(), 'savanto-unzip-'))));
afterEach(() => rmSync(home, { recursive: true }));

function zipOf(files: Record<string, string>, options: { compress?: boolean; mode?: number } = {}): Promise<Buffer> {
  const zip = new ZipFile();
  for (const [name, text] of Object.entries(files)) zip.addBuffer(Buffer.from(text), name, options);
  zip.end();
  return buffer(zip.outputStream);
}

/** What no honest writer would put into an archive. */
const edited = async (zip: Promise<Buffer>, from: string, to: string) =>
  Buffer.from((await zip).toString('latin1').replaceAll(from, to), 'latin1');

async function unpack(zip: Promise<Buffer>): Promise<void> {
  writeFileSync(path.join(home, 'in.zip'), await zip);
  // Small enough for the cases below to exceed: four empty files break `maxFiles`, and two of 600
  // bytes make 1200.
  const limits = { maxBytes: 1000, maxFiles: 3, accepts: (name: string) => name !== 'stranger' };
  await unzip(path.join(home, 'in.zip'), path.join(home, 'out'), limits);
}

it('unpacks files in their folders, and a link as a plain file', async () => {
  // The mode marks both entries as symbolic links. `unzip` doesn't look at it, so `link` becomes a
  // file that holds the text `/etc`.
  await unpack(zipOf({ 'a/b/c': 'hello', link: '/etc' }, { mode: 0o120777 }));
  expect(readFileSync(path.join(home, 'out/a/b/c'), 'utf8')).toBe('hello');
  expect(lstatSync(path.join(home, 'out/link')).isFile()).toBe(true);
});

// Each replacement is as long as what it replaces, so the offsets in the archive stay right.
// 0x7777 bytes are announced as 77 77 00 00, lowest byte first; the edit announces 16, which
// passes the limit on the total and fails only while reading.
it.each([
  ['climbs out of its folder', () => edited(zipOf({ a: '1', 'xx/evil': '2' }), 'xx/', '../')],
  ['climbs out as Windows would', () => edited(zipOf({ 'xx/evil': '2' }), 'xx/', '..\\')],
  ['names the root', () => edited(zipOf({ 'xtmp/evil': '2' }), 'xtmp', '/tmp')],
  ['holds a name twice', () => edited(zipOf({ first: '1', other: '2' }), 'other', 'first')],
  ['holds a name that no file can have', () => zipOf({ ['x'.repeat(300)]: '1' })],
  ['holds a stranger', () => zipOf({ stranger: '1' })],
  ['holds too many files', () => zipOf({ a: '', b: '', c: '', d: '' })],
  ['unpacks to too much', () => zipOf({ a: 'x'.repeat(600), b: 'x'.repeat(600) })],
  ['lies about its size', () => edited(zipOf({ a: 'x'.repeat(0x7777) }), '\x77\x77\0\0', '\x10\0\0\0')],
  ['has a changed letter', () => edited(zipOf({ a: 'hello' }, { compress: false }), 'hello', 'hallo')],
  ['is cut off', async () => (await zipOf({ a: 'hello' })).subarray(0, 60)],
])('leaves nothing of an archive that %s', async (_, make) => {
  await expect(unpack(make())).rejects.toThrow(UnsoundArchive);
  // Shows that `out` is gone and that nothing has landed beside it.
  expect(readdirSync(home)).toEqual(['in.zip']);
});

// The failed opening carries a `syscall` and a code that isn't a bad name, so the error comes
// through unwrapped.
it('tells a fault of this computer from one of the archive', async () => {
  const missing = unzip(path.join(home, 'none.zip'), path.join(home, 'out'), { maxBytes: 1, maxFiles: 1 });
  await expect(missing).rejects.toMatchObject({ code: 'ENOENT' });
  expect(existsSync(path.join(home, 'out'))).toBe(false);
});
