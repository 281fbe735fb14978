import { createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { crc32 } from 'node:zlib';
import { openPromise, type Entry, type ZipFile } from 'yauzl';
import { tap } from './streams';

export interface UnzipOptions {
  /** What all files together may hold, unpacked. */
  maxBytes: number;
  maxFiles: number;
  /** An archive with any other name in it is refused. */
  accepts?(name: string): boolean;
}

/** What the disk says of a name that is there twice, or that no file can have. */
const BAD_NAME = ['EEXIST', 'ENOTDIR', 'ENAMETOOLONG'];

/** The fault lies in the archive, not in this computer: another try with the same one is of no use. */
export class UnsoundArchive extends Error {}

/**
 * Unpacks an archive from outside into `folder`, which is made anew. It holds plain files only, never a link, and they
 * are on the disk when this returns. After a failure the folder is gone.
 */
export async function unzip(archive: string, folder: string, options: UnzipOptions): Promise<void> {
  await rm(folder, { recursive: true, force: true });
  let zip: ZipFile | undefined;
  try {
    // The reader refuses names that are absolute or hold "..", and files that are longer than announced.
    zip = await openPromise(archive, { autoClose: false, strictFileNames: true, validateEntrySizes: true });
    const files = await listFiles(zip, options);
    const total = files.reduce((sum, file) => sum + file.uncompressedSize, 0);
    if (total > options.maxBytes) throw new UnsoundArchive('The archive unpacks to more than it may.');
    await mkdir(folder, { recursive: true });
    for (const file of files) await unpack(zip, file, path.join(folder, file.fileName));
  } catch (error) {
    await rm(folder, { recursive: true, force: true });
    const { syscall, code = '', message } = error as NodeJS.ErrnoException;
    throw syscall && !BAD_NAME.includes(code) ? error : new UnsoundArchive(message, { cause: error });
  } finally {
    zip?.close();
  }
}

async function listFiles(zip: ZipFile, { maxFiles, accepts }: UnzipOptions): Promise<Entry[]> {
  if (zip.entryCount > maxFiles) throw new UnsoundArchive('The archive holds more files than it may.');
  const files: Entry[] = [];
  for await (const entry of zip.eachEntry()) {
    const name = entry.fileName;
    if (name.endsWith('/')) continue;
    // On Windows a colon names a drive, or a hidden stream of another file.
    if (!name || /[:\0]/.test(name) || accepts?.(name) === false)
      throw new UnsoundArchive(`${JSON.stringify(name)} doesn't belong in the archive.`);
    files.push(entry);
  }
  return files;
}

async function unpack(zip: ZipFile, entry: Entry, file: string): Promise<void> {
  await mkdir(path.dirname(file), { recursive: true });
  let checksum = 0;
  await pipeline(
    await zip.openReadStreamPromise(entry),
    tap(chunk => (checksum = crc32(chunk, checksum))),
    createWriteStream(file, { flags: 'wx', flush: true }),
  );
  if (checksum !== entry.crc32) throw new UnsoundArchive(`${JSON.stringify(entry.fileName)} is damaged.`);
}
