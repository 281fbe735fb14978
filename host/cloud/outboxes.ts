import { randomUUID } from 'node:crypto';
import type { CloudCommit, CloudWrite } from '../../contracts/cloud';
import { ROUTES, type CommitAnswer } from '../../contracts/cloud-api';
import type { FileName } from '../../contracts/gateway';
import type { AccountStore, DatabaseService } from '../database';
import type { Access } from './access';
import { FileSender } from './file-sender';
import { removeFile, storeFile } from './files';
import { OutboxSender } from './outbox-sender';
import { CloudError } from './server-client';
import { ServerHistory } from './server-history';
import type { Session } from './session';

/** How long a page waits for the storage to follow. */
const FILE_PATIENCE = 2_500;

export interface Line {
  isReached(): boolean;
  /** The server was found to be behind what it had confirmed, or has caught up. */
  historyChanged(): void;
  /** An answer takes long: is the server still there? */
  doubt(): void;
  /** A waiting write was refused for good; these are the collections that it was for. */
  refused(collections: string[], error: CloudError): void;
  log(message: string, error?: unknown): void;
}

interface Senders {
  commits: OutboxSender;
  files: FileSender;
  /** None for a demo account. */
  history?: ServerHistory;
}

/** The outboxes of the accounts whose databases are open; each is sent only while its own account is signed in. */
export class Outboxes {
  private readonly senders = new Map<string, Senders>();
  private readonly unlisten: () => void;

  constructor(
    database: DatabaseService,
    private readonly session: Session,
    private readonly line: Line,
  ) {
    this.unlisten = database.onOpened(store => this.add(store));
  }

  of(account: string): OutboxSender {
    return this.open(account).commits;
  }

  historyOf(account: string | undefined): ServerHistory | undefined {
    const history = this.senders.get(account ?? '')?.history;
    return history?.store.isOpen ? history : undefined;
  }

  /** Waits, so long at most, until what was written before is on the server or can't be sent now. */
  async flush(account: string, patience: number): Promise<void> {
    await this.senders.get(account)?.commits.flush(patience);
  }

  /** The server answers again: everything is sent. Resolves without the files, which may take long. */
  async sendAll(): Promise<void> {
    const send = async ({ history, files, commits }: Senders) => {
      await history?.check();
      files.wake();
      await commits.flush();
    };
    await Promise.all([...this.senders.values()].map(send));
  }

  /** True when the server has the writes, false when they wait. */
  async write(access: Access, writes: CloudWrite[], isOnline: boolean, insists = false): Promise<boolean> {
    const commits = this.senders.get(access.account.uid)?.commits;
    if (commits?.store.isOpen) return commits.write(writes, isOnline, insists);
    // Before the account's database is open there is nowhere to wait.
    await commit(access, { id: randomUUID(), writes });
    return true;
  }

  async removeFile(account: string, { collection, key, name }: FileName): Promise<void> {
    const { commits, files } = this.open(account);
    await commits.store.outbox.removeCloudFile(`${collection}:${key}`, name);
    await files.flush(FILE_PATIENCE);
  }

  close(): void {
    this.unlisten();
    for (const senders of this.senders.values()) end(senders);
  }

  private open(account: string): Senders {
    const senders = this.senders.get(account);
    if (!senders?.commits.store.isOpen)
      throw new CloudError(410, 'database/closed', 'The account’s database is closed.');
    return senders;
  }

  private add(store: AccountStore): void {
    const { account } = store;
    const { line, session } = this;
    const before = this.senders.get(account);
    if (before) end(before);
    const isAnswered = () => line.isReached() && session.account?.uid === account;
    const history = store.syncs
      ? new ServerHistory(store, {
          ...line,
          isReached: isAnswered,
          access: () => session.accessOf(account),
          changed: line.historyChanged,
        })
      : undefined;
    const isReached = () => isAnswered() && !history?.isBehind;
    this.senders.set(account, {
      history,
      commits: new OutboxSender(store, {
        ...line,
        isReached,
        send: waiting => commit(session.accessOf(account), waiting),
        refused: (writes, error) =>
          line.refused(
            writes.map(({ collection }) => collection),
            error,
          ),
      }),
      files: new FileSender(store, {
        ...line,
        isReached,
        send: async ({ content, ...file }) => {
          const access = session.accessOf(account);
          await (content ? storeFile(access, file, content) : removeFile(access, file));
        },
        refused: ({ collection }, error) => line.refused([collection], error),
      }),
    });
  }
}

function end({ commits, files, history }: Senders): void {
  history?.close();
  commits.close();
  files.close();
}

/** It is kept before it leaves the outbox: at no moment has the server alone got it. */
async function commit(access: Access, waiting: CloudCommit): Promise<CommitAnswer> {
  const answered = await access.send(ROUTES.commit, { body: waiting });
  const answer = await answered.json<CommitAnswer>();
  await access.keep(answered, [{ kind: 'deed', ...waiting, at: answer.at, made: answer.made }]);
  return answer;
}
