import { randomBytes } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, open, readdir, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Generation } from '../backups/generations';

const NAME = /^(\d+)-([a-z0-9]+)-([a-z0-9]+)-(\d+)-([a-f0-9]+)\.zip$/;
const ARRIVING = '.part';
/** An archive that has not grown for so long was left by a server that died. */
const ABANDONED_AFTER = 24 * 60 * 60_000;

/** A folder of archives for each account. Their names say all that is known of them, and they never change. */
export class BackupStore {
  constructor(
    private readonly folder: string,
    private readonly now: () => Date,
  ) {}

  /** An archive counts only once it is on the disk as a whole. */
  async save(account: string, label: Omit<Generation, 'time'>, content: AsyncIterable<Buffer>): Promise<Generation> {
    const folder = path.join(this.folder, account);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await sweep(folder);
    const arriving = path.join(folder, randomBytes(16).toString('hex') + ARRIVING);
    // Opened ahead: a content that fails at once must find the file there to be removed.
    await (await open(arriving, 'wx')).close();
    try {
      await pipeline(content, createWriteStream(arriving, { flags: 'r+', flush: true }));
      const time = Math.max(this.now().getTime(), ...(await this.list(account)).map(before => before.time + 1));
      await rename(arriving, this.fileOf(account, { ...label, time }));
      return { ...label, time };
    } finally {
      await rm(arriving, { force: true });
    }
  }

  /** A folder that can't be read is a failure: only one that is missing holds nothing. */
  async list(account: string): Promise<Generation[]> {
    const names = await readdir(path.join(this.folder, account)).catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return [];
      throw error;
    });
    return names.flatMap(name => {
      const [, time, till = '', computer = '', receipts, digest = ''] = NAME.exec(name) ?? [];
      return time ? { time: Number(time), till, computer, receipts: Number(receipts), digest } : [];
    });
  }

  async read(account: string, generation: Generation): Promise<{ size: number; content: Readable }> {
    const file = await open(this.fileOf(account, generation));
    return { size: (await file.stat()).size, content: file.createReadStream() };
  }

  /** One that has been removed meanwhile takes no room. */
  async size(account: string, generation: Generation): Promise<number> {
    return (await stat(this.fileOf(account, generation)).catch(() => undefined))?.size ?? 0;
  }

  async remove(account: string, generation: Generation): Promise<void> {
    await rm(this.fileOf(account, generation), { force: true });
  }

  private fileOf(account: string, { time, till, computer, receipts, digest }: Generation): string {
    return path.join(this.folder, account, `${time}-${till}-${computer}-${receipts}-${digest}.zip`);
  }
}

async function sweep(folder: string): Promise<void> {
  for (const name of (await readdir(folder)).filter(name => name.endsWith(ARRIVING))) {
    // Another till's may have come to its end meanwhile.
    const found = await stat(path.join(folder, name)).catch(() => undefined);
    if (found && Date.now() - found.mtimeMs > ABANDONED_AFTER) await rm(path.join(folder, name), { force: true });
  }
}
