import { randomBytes } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Readable } from 'node:stream';

/** The server's own collection in which an account's records name its files. */
export const FILE_RECORDS = '$files';

/** Contents too large for a record. They are known by names made here, never by what a client calls them. */
export class FileStore {
  constructor(private readonly folder: string) {}

  async save(account: string, content: Readable): Promise<{ name: string; size: number }> {
    const folder = path.join(this.folder, account);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const name = randomBytes(16).toString('hex');
    const file = createWriteStream(path.join(folder, name), { flush: true });
    try {
      await pipeline(content, file);
    } catch (error) {
      await this.remove(account, name);
      throw error;
    }
    return { name, size: file.bytesWritten };
  }

  read(account: string, name: string): Readable {
    return createReadStream(path.join(this.folder, account, name));
  }

  async remove(account: string, name: string): Promise<void> {
    await rm(path.join(this.folder, account, name), { force: true });
  }
}
