import { rmSync } from 'node:fs';
import { AccountDatabase } from './account-database';
import { DatabaseError } from './database-error';

/** What may be asked of an open account's database, by name. */
const METHODS = [
  'isFresh',
  'get',
  'allDocs',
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
  'refused',
  'waiting',
  'outboxSize',
] as const satisfies (keyof AccountDatabase)[];

export type AccountMethod = (typeof METHODS)[number];
type Calls = Pick<AccountDatabase, AccountMethod>;
export type Arguments<Method extends AccountMethod> = Parameters<Calls[Method]>;
export type Answer<Method extends AccountMethod> = ReturnType<Calls[Method]>;

/** The open databases, in the thread that does the work. */
export class Accounts {
  private readonly open = new Map<string, AccountDatabase>();

  constructor(private readonly appended: (folder: string) => void) {}

  openFolder(folder: string, syncs: boolean): void {
    const known = this.open.get(folder);
    if (known) {
      known.syncs = syncs;
      return;
    }
    const database = new AccountDatabase(folder, syncs);
    database.appended = () => this.appended(folder);
    this.open.set(folder, database);
  }

  closeFolder(folder: string): void {
    this.open.get(folder)?.close();
    this.open.delete(folder);
  }

  destroyFolder(folder: string): void {
    this.closeFolder(folder);
    rmSync(folder, { recursive: true, force: true });
  }

  closeAll(): void {
    for (const folder of [...this.open.keys()]) this.closeFolder(folder);
  }

  call(folder: string, method: AccountMethod, args: unknown[]): unknown {
    const database = this.open.get(folder);
    if (!database) throw new DatabaseError(410, 'The account’s database is closed.');
    if (!METHODS.includes(method)) throw new DatabaseError(400, `The database has no call "${method}".`);
    return (database[method] as (...args: unknown[]) => unknown)(...args);
  }
}
