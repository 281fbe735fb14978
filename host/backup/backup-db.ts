import { createHash, randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream, existsSync } from 'node:fs';
import { mkdir, rename, rm, stat, statfs, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import {
  ROUTES,
  type BackupAnswer,
  type BackupLabel,
  type BackupOwner,
  type BackupWish,
} from '../../contracts/cloud-api';
import { CloudError, type ServerAnswer, type ServerRequest } from '../cloud/server-client';
import { FILE_NAME } from '../database/rescue';
import { tap } from '../streams';
import { UnsoundArchive, unzip } from '../unzip';
import { runCopyWork } from './copy-work';

const MB = 1024 * 1024;
/** What a backup leaves free on the disk, for the sales that go on beside it. */
const SPARE_ROOM = 256 * MB;
/** A shop's records shrink to a tenth or a thirtieth; an empty database further, but it is small. */
const largestContent = (archiveSize: number) => 64 * MB + 200 * archiveSize;
const MOST_FILES = 100;
/** The server has a large archive on its disk before it answers. */
const UPLOAD_PATIENCE = 2 * 60_000;

type Send = (address: string, request?: ServerRequest) => Promise<ServerAnswer>;
type Contents = Pick<BackupLabel, 'receipts' | 'sha256'>;

/** The files of one account's backup or restore, and their way to and from the server. Every stage streams. */
export class BackupDb {
  private readonly archive: string;
  private readonly downloaded: string;
  private readonly unpacked: string;

  constructor(
    private readonly send: Send,
    private readonly owner: BackupOwner,
    private readonly tmp: string,
    private readonly databaseFolder: string,
  ) {
    this.archive = path.join(tmp, 'backup.zip');
    this.downloaded = path.join(tmp, 'downloaded_backup.zip');
    this.unpacked = path.join(tmp, `restored-${path.basename(databaseFolder)}`);
  }

  /** Writes the archive of a checked copy of the database, and the time at which it was complete. */
  async start(): Promise<Contents> {
    const original = path.join(this.databaseFolder, FILE_NAME);
    const work = path.join(this.tmp, 'copy');
    const copy = path.join(work, FILE_NAME);
    await remove(work);
    await mkdir(work, { recursive: true, mode: 0o700 });
    try {
      const { bavail, bsize } = await statfs(work);
      // The copy, and an archive that is no larger.
      if (bavail * bsize < 2 * (await stat(original)).size + SPARE_ROOM) throw new Error('The disk is too full.');
      const found = await runCopyWork({ original, copy });
      if (found.fault !== undefined) throw new Error(`The database is damaged: ${found.fault}`);
      const sha256 = await zip(copy, this.archive);
      await writeFile(path.join(this.tmp, '.info'), new Date().toISOString());
      return { receipts: found.receipts, sha256 };
    } finally {
      await remove(work);
    }
  }

  async uploadBackupFile(contents: Contents): Promise<BackupAnswer> {
    const { archive } = this;
    const boundary = randomUUID();
    const head = Buffer.from(
      `--${boundary}\r\nContent-Disposition: form-data; name="backup"; filename="backup.zip"\r\n` +
        'Content-Type: application/zip\r\n\r\n',
    );
    const tail = Buffer.from(`\r\n--${boundary}--\r\n`);
    async function* form() {
      yield head;
      yield* createReadStream(archive);
      yield tail;
    }
    const content = {
      type: `multipart/form-data; boundary=${boundary}`,
      length: head.length + (await stat(archive)).size + tail.length,
      data: () => Readable.from(form()),
    };
    return (await this.send(address({ ...this.owner, ...contents }), { content, patience: UPLOAD_PATIENCE })).json();
  }

  /** False only when the server says that it has no such backup. */
  async downloadBackupFile(skip: number, progress: (bytes: number, total: number) => void): Promise<boolean> {
    await mkdir(this.tmp, { recursive: true, mode: 0o700 });
    try {
      const answer = await this.send(address({ ...this.owner, skip }));
      // A guest network answers with a page of its own.
      if (answer.header('content-type') !== 'application/zip') {
        answer.stream.destroy();
        throw new Error('Somebody else has answered in the server’s place.');
      }
      const total = Number(answer.header('content-length')) || 0;
      let bytes = 0;
      const counted = tap(chunk => progress((bytes += chunk.length), total));
      await pipeline(answer.stream, counted, createWriteStream(this.downloaded, { mode: 0o600 }));
      return true;
    } catch (error) {
      if (error instanceof CloudError && error.code === 'backup/none') return false;
      await remove(this.downloaded);
      throw error;
    }
  }

  /** Unpacks the download beside the database and checks it. Rejects with `UnsoundArchive` when it is of no use. */
  async extract(): Promise<void> {
    const maxBytes = largestContent((await stat(this.downloaded)).size);
    await unzip(this.downloaded, this.unpacked, { maxBytes, maxFiles: MOST_FILES });
    try {
      const { fault } = await runCopyWork({ copy: this.unpackedFile() });
      if (fault !== undefined) throw new UnsoundArchive(fault);
    } catch (error) {
      await remove(this.unpacked);
      throw error;
    }
  }

  /** For a database that is closed. A power cut in between leaves none, and the next start restores again. */
  async putInPlace(): Promise<void> {
    const file = this.unpackedFile();
    await remove(this.databaseFolder);
    await mkdir(this.databaseFolder);
    await rename(file, path.join(this.databaseFolder, FILE_NAME));
    await Promise.allSettled([remove(this.unpacked), remove(this.downloaded)]);
  }

  /** An archive made by hand may hold it in a folder. Whatever else is in it is left behind. */
  private unpackedFile(): string {
    const file = ['', 'backup'].map(folder => path.join(this.unpacked, folder, FILE_NAME)).find(existsSync);
    if (!file) throw new UnsoundArchive('The archive holds no database.');
    return file;
  }
}

/** Answers the archive's digest. */
async function zip(file: string, archive: string): Promise<string> {
  const writer = new ZipFile();
  const output = writer.outputStream as Readable;
  const content = createReadStream(file).on('error', error => output.destroy(error));
  writer.on('error', (error: Error) => output.destroy(error));
  writer.addReadStream(content, FILE_NAME, { compressionLevel: 9 });
  writer.end();
  const digest = createHash('sha256');
  try {
    const digested = tap(chunk => digest.update(chunk));
    await pipeline(output, digested, createWriteStream(archive, { mode: 0o600 }));
    return digest.digest('hex');
  } catch (error) {
    content.destroy();
    await remove(archive);
    throw error;
  }
}

const address = (query: BackupLabel | BackupWish) =>
  `${ROUTES.backup}?${new URLSearchParams(Object.entries(query).map(([name, value]): [string, string] => [name, String(value)]))}`;

const remove = (place: string) => rm(place, { recursive: true, force: true });
