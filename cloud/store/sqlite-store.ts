import { mkdirSync } from 'node:fs';
import type { CloudQuery } from '../../contracts/cloud';
import { AccountFiles } from './account-files';
import type { DocumentStore, ListAnswer, Records } from './document-store';
import { SearchThreads } from './search-threads';

export class SqliteStore implements DocumentStore {
  private readonly files: AccountFiles;
  private readonly threads: SearchThreads | undefined;

  /** Given the program file, it searches in threads of their own. */
  constructor(folder: string, program?: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    this.files = new AccountFiles(folder);
    this.threads = program ? new SearchThreads(program, folder) : undefined;
  }

  async transaction<Result>(
    account: string,
    work: (records: Records) => Promise<Result>,
    room?: number,
  ): Promise<Result> {
    return this.files.of(account).transaction(work, room);
  }

  remove(account: string): Promise<void> {
    return this.files.remove(account);
  }

  async search(account: string, query: CloudQuery, answer: ListAnswer): Promise<Buffer> {
    // Opened here in any case: two threads must not prepare a new file at the same time.
    const file = this.files.of(account);
    if (this.threads) return this.threads.search({ account, query, answer });
    return file.transaction(async () => Buffer.from(file.list(query, answer).buffer));
  }

  async close(): Promise<void> {
    await this.threads?.close();
    await this.files.close();
  }
}
