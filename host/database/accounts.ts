import { rmSync } from 'node:fs';
import { AccountDatabase } from './account-database';
import { DatabaseError } from './database-error';
import { damagedFolder, isDamage, putAside } from './rescue';

/** What may be asked of an open account's database, by name. */
const METHODS = [
  'isFresh',
  'get',
  'allDocs',
  'pick',
  'query',
  'find',
  'write',
  'getAttachment',
  'putAttachment',
  'removeAttachment',
  'keepFile',
  'markNoFile',
  'collectionStamp',
  'setCollectionStamp',
  'writePulled',
  'appendWrites',
  'next',
  'done',
  'removeEntry',
  'setAside',
  'removeCloudFile',
  'nextFile',
  'fileDone',
  'refused',
  'waiting',
  'outboxSize',
  'historyState',
  'changeHistory',
  'keepConfirmed',
  'confirmedMarks',
  'confirmedEntries',
  'confirmAgain',
  'held',
  'caughtUp',
] as const satisfies (keyof AccountDatabase)[];

export type AccountMethod = (typeof METHODS)[number];
type Calls = Pick<AccountDatabase, AccountMethod>;
export type Arguments<Method extends AccountMethod> = Parameters<Calls[Method]>;
export type Answer<Method extends AccountMethod> = ReturnType<Calls[Method]>;

/** What the databases report by themselves. */
export interface EngineEvents {
  /** Something was put into the account's outbox. */
  appended(folder: string): void;
  /** The account's file was damaged and has been put aside; the account goes on with what could be read of it. */
  damaged(folder: string, reason: string): void;
}

/** The open databases, in the thread that does the work. */
export class Accounts {
  private readonly open = new Map<string, AccountDatabase>();

  constructor(private readonly events: EngineEvents) {}

  openFolder(folder: string, syncs: boolean): void {
    const known = this.open.get(folder);
    if (known) known.syncs = syncs;
    else this.add(folder, syncs);
  }

  closeFolder(folder: string): void {
    this.open.get(folder)?.close();
    this.open.delete(folder);
  }

  destroyFolder(folder: string): void {
    this.closeFolder(folder);
    for (const place of [folder, damagedFolder(folder)]) rmSync(place, { recursive: true, force: true });
  }

  closeAll(): void {
    for (const folder of [...this.open.keys()]) this.closeFolder(folder);
  }

  call(folder: string, method: AccountMethod, args: unknown[]): unknown {
    const database = this.open.get(folder);
    if (!database) throw new DatabaseError(410, 'The account’s database is closed.');
    if (!METHODS.includes(method)) throw new DatabaseError(400, `The database has no call "${method}".`);
    const ask = () => (this.open.get(folder)![method] as (...args: unknown[]) => unknown)(...args);
    try {
      return ask();
    } catch (error) {
      this.putAside(folder, error);
      this.add(folder, database.syncs);
      return ask();
    }
  }

  private add(folder: string, syncs: boolean): void {
    let database: AccountDatabase;
    try {
      database = new AccountDatabase(folder, syncs);
    } catch (error) {
      this.putAside(folder, error);
      database = new AccountDatabase(folder, syncs);
    }
    database.appended = () => this.events.appended(folder);
    this.open.set(folder, database);
  }

  /** A shop whose file is damaged must be able to sell. Any other failure is the caller's. */
  private putAside(folder: string, error: unknown): void {
    if (!isDamage(error)) throw error;
    this.closeFolder(folder);
    putAside(folder);
    this.events.damaged(folder, (error as Error).message);
  }
}
