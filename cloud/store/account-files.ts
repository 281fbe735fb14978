/*
 * Keeps one open `AccountFile` per account and opens it at the first request. The order of the map
 * tells which was used least recently, and closing, removal and eviction all go through that map.
 */
import { rmSync } from 'node:fs';
import path from 'node:path';
import { AccountFile } from './account-file';

/** Files kept open at the same time; the one unused longest is closed first. */
const MOST_OPEN = 100;

/** One SQLite file for each account. */
export class AccountFiles {
  private readonly open = new Map<string, AccountFile>();

  constructor(private readonly folder: string) {}

  of(account: string): AccountFile {
    const file = this.open.get(account) ?? new AccountFile(this.nameOf(account));
    // A `Map` keeps the order of insertion, so taking the entry out and setting it again moves it
    // to the end, behind those unused for longer.
    this.open.delete(account);
    this.open.set(account, file);
    if (this.open.size > MOST_OPEN)
      for (const [name, other] of this.open)
        if (other !== file && other.idle) {
          void other.close();
          this.open.delete(name);
          break;
        }
    return file;
  }

  async remove(account: string): Promise<void> {
    const file = this.open.get(account);
    this.open.delete(account);
    await file?.close();
    for (const ending of ['', '-wal', '-shm']) rmSync(this.nameOf(account) + ending, { force: true });
  }

  async close(): Promise<void> {
    await Promise.all([...this.open.values()].map(file => file.close()));
    this.open.clear();
  }

  private nameOf(account: string): string {
    // An id such as `../x` throws here, before it becomes part of a path.
    if (!/^[a-z0-9]+$/.test(account)) throw new Error('An account id holds a-z and 0-9 only.');
    return path.join(this.folder, `${account}.sqlite`);
  }
}
