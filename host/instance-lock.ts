import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';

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
    mkdirSync(userData, { recursive: true });
    const database = new Database(path.join(userData, 'instance.lock'), { timeout: 0 });
    try {
      database.pragma('journal_mode = MEMORY');
      database.exec('BEGIN EXCLUSIVE');
      return new InstanceLock(userData, database);
    } catch {
      database.close();
      return undefined;
    }
  }

  /** Tells later starts where this one listens. */
  announce(instance: RunningInstance): void {
    writeFileSync(this.noteFile, JSON.stringify(instance), { mode: 0o600 });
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
