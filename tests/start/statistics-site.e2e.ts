/*
 * Starts the till with a folder of its own at the head of PATH, where a stub named xdg-open
 * appends its first argument to a file. What the till hands to the system's opener can thus be
 * read back from that file.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { Till } from '../support';

const folder = mkdtempSync(path.join(tmpdir(), 'savanto-opener-'));
afterAll(() => rmSync(folder, { recursive: true }));

it('says that there is no statistics site until a deployment names one, and then opens that', async () => {
  const opened = path.join(folder, 'opened');
  writeFileSync(opened, '');
  writeFileSync(path.join(folder, 'xdg-open'), `#!/bin/sh\nprintf %s "$1" >> '${opened}'\n`, { mode: 0o755 });
  const env = { PATH: `${folder}:${process.env['PATH']}`, SAVANTO_STATISTICS_SITE: '' };
  const without = await Till.demo({ env });
  await without.click('#stats-button');
  expect(await without.answer('ตกลง')).toContain('ยังไม่พร้อมใช้งาน');

  // The restart takes no settings, so the new one is set in the object that the demo was given.
  env.SAVANTO_STATISTICS_SITE = 'https://shop.example/statistics?a=$&b="1"';
  const till = await without.restart();
  await till.click('#stats-button');
  await till.answer('ดูรายงานสถิติ');
  // Quotes arrive as %22, while $ and & stay as they are. The stub appends without a line break,
  // so a second opening would fail the comparison.
  await expect.poll(() => readFileSync(opened, 'utf8')).toBe('https://shop.example/statistics?a=$&b=%221%22');
});
