import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { BUILT_FOLDERS, LOCK_FILE, packageOf } from '../../host/update/program';
import { makeKeyPair, publish } from '../../host/update/publish';
import { writeProgram } from '../../host/update/testing/programs';
import { opened } from '../support/opened';
import type { Till } from '../support/till';

const CHECKOUT = path.resolve(import.meta.dirname, '../..');

export const OWN_VERSION = packageOf(CHECKOUT).version;

/** Makes releases of the built program under other versions. */
export class Publisher {
  private readonly folder = mkdtempSync(path.join(tmpdir(), 'savanto-publisher-'));
  private readonly keyFile = path.join(this.folder, 'key.pem');
  /** What a till needs to trust them. */
  readonly env = { SAVANTO_UPDATE_KEY: makeKeyPair(this.keyFile) };

  constructor(private readonly feed: string) {
    opened.push(this);
  }

  /** With `host` the release is nothing but that code. */
  async release(version: string, host?: string): Promise<void> {
    const program = writeProgram(path.join(this.folder, version), { version, host });
    for (const part of host ? [LOCK_FILE] : [LOCK_FILE, ...BUILT_FOLDERS])
      cpSync(path.join(CHECKOUT, part), path.join(program, part), { recursive: true });
    await publish(program, this.feed, this.keyFile);
  }

  /** Turns one bit of a release's archive; a second time it is whole again. */
  tamper(version: string): void {
    const file = path.join(this.feed, `savanto-${version}.zip`);
    const archive = readFileSync(file);
    archive[1000] ^= 1;
    writeFileSync(file, archive);
  }

  async close(): Promise<void> {
    rmSync(this.folder, { recursive: true, force: true });
  }
}

export const versionOf = (till: Till) => till.page.$eval('sv-sidebar .version', version => version.textContent);

/** Waits for the offer and presses "Update now". Gives its words. */
export async function acceptUpdate(till: Till): Promise<string> {
  const offer = await till.page.waitForSelector('ion-toast:not(.overlay-hidden)');
  const words = await offer!.evaluate(toast => toast.shadowRoot?.textContent ?? '');
  await till.page.locator('ion-toast >>> button::-p-text(อัพเดททันที)').click();
  return words;
}
