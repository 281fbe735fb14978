import { createHash } from 'node:crypto';
import { hostname } from 'node:os';
import path from 'node:path';
import { BACKUP_FAILED, BACKUP_PATIENCE, type HostToPage } from '../../contracts/channels';
import type { BackupAnswer } from '../../contracts/cloud-api';
import type { CloudHost } from '../cloud';
import { CloudError } from '../cloud/server-client';
import type { DatabaseService } from '../database';
import type { Shell } from '../shell';
import { eachPercent } from '../streams';
import { UnsoundArchive } from '../unzip';
import { BackupDb } from './backup-db';

type ReplyChannel = 'main-uploaded-backup' | 'main-downloading-backup' | 'main-downloaded-backup';
type Outcome = HostToPage['main-downloaded-backup'];

export interface BackupParts {
  /** The application data folder. */
  appPath: string;
  database: DatabaseService;
  cloud: Pick<CloudHost, 'account' | 'request'>;
  /** To the main page. */
  reply<Channel extends ReplyChannel>(channel: Channel, reply: HostToPage[Channel]): void;
  /** Shows a message box that nobody waits for. */
  warn(box: Parameters<Shell['messageBox']>[0]): void;
  log(message: string, error?: unknown): void;
}

/** The pages' requests for a backup and for a restore. Each is answered once, unless its account has signed out. */
export class Backups {
  private last: Promise<void> = Promise.resolve();
  private readonly underWay = new Map<string, Promise<void>>();
  /** The account whose backup lies unpacked and checked, until its page has closed the fresh database. */
  private waiting: string | undefined;

  constructor(private readonly parts: BackupParts) {}

  /** One step at a time, as they share their files. A page that was loaded anew joins the step that it asks for again. */
  serve(step: 'backUp' | 'download' | 'restore', { userUID, deviceId }: Record<string, unknown>): Promise<void> {
    const key = `${step} ${String(userUID)}`;
    const work = () => this[step](this.jobOf(userUID, deviceId)).finally(() => this.underWay.delete(key));
    if (!this.underWay.has(key)) this.underWay.set(key, (this.last = this.last.then(work, work)));
    return this.underWay.get(key)!;
  }

  private async backUp(job: Job | undefined): Promise<void> {
    const { cloud, reply, warn, log } = this.parts;
    if (!job)
      return reply('main-uploaded-backup', { action: 'backup-failed', message: 'userUID or apiToken are unknown' });
    const began = performance.now();
    const result = await job.files
      .start()
      .then(contents => job.files.uploadBackupFile(contents))
      .catch((error: unknown): BackupAnswer => ({ message: reason(error) }));
    // Signed out meanwhile: the answer would be taken for the next account's.
    if (cloud.account !== job.account) return;
    const { backupStatus, message = null } = result;
    if (backupStatus !== true) {
      const detail = `(${message ?? JSON.stringify(result)})`;
      log(`The backup has failed ${detail}.`);
      // Later a box would take the keyboard, and with it a scan, from the sale: the page tells of it then.
      if (performance.now() - began < BACKUP_PATIENCE)
        warn({ type: 'warning', title: 'แจ้งเตือน', message: BACKUP_FAILED, detail, buttons: ['ปิด'] });
    }
    reply('main-uploaded-backup', { action: backupStatus === true ? 'backup-completed' : 'backup-failed', message });
  }

  private async download(job: Job | undefined): Promise<void> {
    const outcome: Outcome = job
      ? await this.fetchSound(job.files).catch((error: unknown) => this.failure(error))
      : { action: 'unknown-user-uid-or-token' };
    this.waiting = outcome.action === 'backup-file-downloaded' ? job?.account : undefined;
    this.parts.reply('main-downloaded-backup', outcome);
  }

  /** A damaged backup gives way to the next one. */
  private async fetchSound(files: BackupDb): Promise<Outcome> {
    let outcome: Outcome = { action: 'backup-file-not-exists' };
    for (let skip = 0; await files.downloadBackupFile(skip, this.progress()); skip++) {
      this.parts.reply('main-downloading-backup', { action: 'download-progress', message: {} });
      try {
        await files.extract();
        return { action: 'backup-file-downloaded' };
      } catch (error) {
        if (!(error instanceof UnsoundArchive)) throw error;
        this.parts.log('A backup is damaged and is passed over.', error);
        outcome = { action: 'backup-file-extract-error', message: error.message };
      }
    }
    return outcome;
  }

  private async restore(job: Job | undefined): Promise<void> {
    const { database, reply } = this.parts;
    try {
      if (!job || job.account !== this.waiting) throw new Error('No backup has been downloaded.');
      if (database.store(job.account)) throw new Error('The database is still open.');
      this.waiting = undefined;
      await job.files.putInPlace();
      reply('main-downloaded-backup', { action: 'backup-file-extracted' });
    } catch (error) {
      reply('main-downloaded-backup', this.failure(error));
    }
  }

  private progress(): (currentBytes: number, totalBytes: number) => void {
    return eachPercent((currentBytes, totalBytes) => {
      const message = { currentBytes, totalBytes };
      this.parts.reply('main-downloading-backup', { action: 'download-progress', message });
    });
  }

  private failure(error: unknown): Outcome {
    this.parts.log('The backup could not be restored.', error);
    return error instanceof CloudError && error.status === 403
      ? { action: 'unknown-user-uid-or-token' }
      : { action: 'backup-file-download-error', message: reason(error) };
  }

  /** The tokens are the host's own: it acts for the account that is signed in, and for no other. */
  private jobOf(userUID: unknown, deviceId: unknown): Job | undefined {
    const { appPath, cloud, database } = this.parts;
    const { account } = cloud;
    if (!account || account !== userUID) return undefined;
    const owner = { till: mark(String(deviceId)), computer: mark(hostname()) };
    const send: ConstructorParameters<typeof BackupDb>[0] = (...request) => cloud.request(account, ...request);
    return { account, files: new BackupDb(send, owner, path.join(appPath, 'tmp'), database.folder(account)) };
  }
}

interface Job {
  account: string;
  files: BackupDb;
}

/** The server need only know a name again. */
const mark = (name: string) => createHash('sha256').update(name).digest('hex').slice(0, 16);

function reason(error: unknown): string {
  if (error instanceof CloudError && error.status) return `${error.status}: ${error.message}`;
  return error instanceof Error ? error.message : String(error);
}
