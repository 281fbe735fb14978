import { randomUUID } from 'node:crypto';
import type { CloudWrite } from '../../contracts/cloud';
import { ROUTES, type CommitAnswer } from '../../contracts/cloud-api';
import type { AccountStore, DatabaseService, OutboxEntry } from '../database';
import type { Access } from './access';
import { storeFile } from './files';
import { OutboxSender, type Delivery } from './outbox-sender';
import { CloudError } from './server-client';
import type { Session } from './session';

/** The outboxes of the accounts whose databases are open; each is sent only while its own account is signed in. */
export class Outboxes {
  private readonly senders = new Map<string, OutboxSender>();
  private readonly unlisten: () => void;

  constructor(
    database: DatabaseService,
    private readonly session: Session,
    private readonly line: Omit<Delivery, 'send'>,
  ) {
    this.unlisten = database.onOpened(store => this.add(store));
  }

  of(account: string): OutboxSender {
    const sender = this.senders.get(account);
    if (!sender?.store.isOpen) throw new CloudError(410, 'database/closed', 'The account’s database is closed.');
    return sender;
  }

  /** Waits, so long at most, until what was written before is on the server or can't be sent now. */
  async flush(account: string, patience: number): Promise<void> {
    await this.senders.get(account)?.flush(patience);
  }

  async flushAll(): Promise<void> {
    await Promise.all([...this.senders.values()].map(sender => sender.flush()));
  }

  /** True when the server has the writes, false when they wait. */
  async write(access: Access, writes: CloudWrite[], isOnline: boolean): Promise<boolean> {
    const sender = this.senders.get(access.account.uid);
    if (sender?.store.isOpen) return sender.write(writes, isOnline);
    // Before the account's database is open there is nowhere to wait.
    await commit(access, randomUUID(), writes);
    return true;
  }

  close(): void {
    this.unlisten();
    for (const sender of this.senders.values()) sender.close();
  }

  private add(store: AccountStore): void {
    this.senders.get(store.account)?.close();
    const sender = new OutboxSender(store, {
      ...this.line,
      isReached: () => this.line.isReached() && this.session.account?.uid === store.account,
      send: entry => this.deliver(store.account, entry),
    });
    this.senders.set(store.account, sender);
  }

  private async deliver(account: string, entry: OutboxEntry): Promise<CommitAnswer | undefined> {
    const access = this.session.accessOf(account);
    if (entry.kind === 'commit') return commit(access, entry.id, entry.writes);
    await storeFile(access, entry, entry.contentType, entry.data);
    return undefined;
  }
}

const commit = (access: Access, id: string, writes: CloudWrite[]) =>
  access.json<CommitAnswer>(ROUTES.commit, { body: { id, writes } });
