import Database from 'better-sqlite3';
import { existsSync, lstatSync, statSync } from 'node:fs';
import { chmod, copyFile, mkdir, open, readdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { FILE_RECORDS } from './file-store';

const ACCOUNTS = 'accounts';
const FILES = 'files';
const DIRECTORY = 'directory.sqlite';
/** What is still being written bears one of these endings. */
const UNFINISHED = /\.(part|new)$/;
/** How often an account is copied anew because a file of it was replaced meanwhile. */
const ATTEMPTS = 5;
/** In one step: a copy in several begins again whenever somebody writes in between. */
const ALL_PAGES = 0x7fffffff;

/**
 * Copies a server's folder, also while the server runs: each account as it was at one moment, with the files that it
 * named then. The copy gets its name only when it is whole. Answers the files that the folder itself lacks.
 */
export async function copyFolder(folder: string, target: string): Promise<string[]> {
  const [from, to] = [path.resolve(folder), path.resolve(target)];
  if (!existsSync(path.join(from, ACCOUNTS, DIRECTORY))) throw new Error(`${from} is no server's folder.`);
  if (existsSync(to)) throw new Error(`${to} exists already.`);
  if (to.startsWith(from + path.sep)) throw new Error('The copy must not lie inside the folder.');
  const draft = `${to}.part`;
  // Fails when it is there: another copy may be under way.
  await mkdir(draft, { mode: 0o700 });
  try {
    await mkdir(path.join(draft, ACCOUNTS));
    // First, so that every account that it names is found afterwards.
    await copyDatabase(from, draft, DIRECTORY);
    const missing: string[] = [];
    for (const name of await readdir(path.join(from, ACCOUNTS)))
      if (name.endsWith('.sqlite') && name !== DIRECTORY) missing.push(...(await copyAccount(from, draft, name)));
    const deadLinks = await copyRest(from, draft, [ACCOUNTS, FILES, 'lost+found']);
    missing.push(...deadLinks.map(link => path.relative(from, link)));
    await rename(draft, to);
    return missing;
  } catch (error) {
    await rm(draft, { recursive: true, force: true });
    throw error;
  }
}

async function copyAccount(from: string, to: string, database: string): Promise<string[]> {
  const files = path.join(FILES, path.basename(database, '.sqlite'));
  const copied = new Set<string>();
  for (let attempt = 1; ; attempt++) {
    try {
      await copyDatabase(from, to, database);
    } catch (error) {
      if (existsSync(path.join(from, ACCOUNTS, database))) throw error;
      // A demo account that was removed meanwhile.
      for (const name of [path.join(ACCOUNTS, database), files])
        await rm(path.join(to, name), { recursive: true, force: true });
      return [];
    }
    const missing: string[] = [];
    for (const name of namedFiles(path.join(to, ACCOUNTS, database)).map(name => path.join(files, name))) {
      // A file never changes under its name.
      if (copied.has(name) || (await copyPlain(from, to, name))) copied.add(name);
      else missing.push(name);
    }
    if (!missing.length || attempt === ATTEMPTS) return missing;
  }
}

async function copyDatabase(from: string, to: string, name: string): Promise<void> {
  const copy = path.join(to, ACCOUNTS, name);
  await rm(copy, { force: true });
  const db = new Database(path.join(from, ACCOUNTS, name), { fileMustExist: true });
  try {
    await db.backup(copy, { progress: () => ALL_PAGES });
  } finally {
    db.close();
  }
  const verdict = reading(copy, copied => copied.pragma('quick_check', { simple: true }));
  if (verdict !== 'ok') throw new Error(`${name} is damaged: ${String(verdict)}`);
}

const namedFiles = (database: string): string[] =>
  reading(database, db =>
    // An account that is being made just now has no table yet.
    db.prepare(`SELECT 1 FROM sqlite_schema WHERE name = 'documents'`).get()
      ? db
          .prepare<[string], string>(`SELECT data ->> 'name' FROM documents WHERE collection = ?`)
          .pluck()
          .all(FILE_RECORDS)
      : [],
  );

function reading<Result>(file: string, read: (db: Database.Database) => Result): Result {
  const db = new Database(file, { fileMustExist: true });
  try {
    return read(db);
  } finally {
    db.close();
  }
}

/** Keys, the tills' backups, releases. Answers the links that lead nowhere. */
async function copyRest(from: string, to: string, except: string[] = []): Promise<string[]> {
  const deadLinks: string[] = [];
  for (const name of await readdir(from)) {
    if (except.includes(name) || UNFINISHED.test(name)) continue;
    // Through a link too: the backups may lie on another disk.
    const source = path.join(from, name);
    const entry = statSync(source, { throwIfNoEntry: false });
    if (entry?.isDirectory()) deadLinks.push(...(await copyRest(source, path.join(to, name))));
    else if (entry) await copyPlain(from, to, name);
    else if (lstatSync(source, { throwIfNoEntry: false })?.isSymbolicLink()) deadLinks.push(source);
  }
  return deadLinks;
}

/** False when the file has gone meanwhile. */
async function copyPlain(from: string, to: string, name: string): Promise<boolean> {
  const copy = path.join(to, name);
  await mkdir(path.dirname(copy), { recursive: true });
  try {
    await copyFile(path.join(from, name), copy);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return false;
    throw error;
  }
  // The original may be read-only, as a key often is.
  await chmod(copy, 0o600);
  const file = await open(copy, 'r+');
  await file.sync().finally(() => file.close());
  return true;
}
