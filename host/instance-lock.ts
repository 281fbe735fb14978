import { mkdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { replaceFile } from './replace-file';

/** How a second start reaches the running program. */
export interface RunningInstance {
  port: number;
  key: string;
}

/**
 * One program for each data folder. The lock is an open transaction on a small database: the system frees it
 * however the process ends, which a lock file can't promise.
 */
export class InstanceLock {
  private readonly noteFile: string;

  private constructor(
    userData: string,
    private readonly database: Database.Database,
  ) {
    this.noteFile = noteOf(userData);
  }

  static request(userData: string): InstanceLock | undefined {
    // Receipts, patients and the browser's storage are no business of the computer's other users.
    mkdirSync(userData, { recursive: true, mode: 0o700 });
    const database = new Database(path.join(userData, 'instance.lock'), { timeout: 0 });
    try {
      database.pragma('journal_mode = MEMORY');
      database.exec('BEGIN EXCLUSIVE');
      return new InstanceLock(userData, database);
    } catch (error) {
      database.close();
      if ((error as { code?: string }).code === 'SQLITE_BUSY') return undefined;
      throw error;
    }
  }

  /** Tells later starts where this one listens. */
  announce(instance: RunningInstance): void {
    try {
      replaceFile(this.noteFile, JSON.stringify(instance));
    } catch (error) {
      console.warn('A second start will not find this one', error);
    }
  }

  release(): void {
    this.database.close();
  }
}

/** What the running program, or the last one, has announced. */
export function announcedInstance(userData: string): RunningInstance | undefined {
  try {
    const { port, key } = JSON.parse(readFileSync(noteOf(userData), 'utf8')) as Partial<RunningInstance>;
    return typeof port === 'number' && typeof key === 'string' ? { port, key } : undefined;
  } catch {
    return undefined;
  }
}

const noteOf = (userData: string) => path.join(userData, 'instance.json');
