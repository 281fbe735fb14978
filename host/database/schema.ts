import SQLite, { type Database } from 'better-sqlite3';
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { FILE_NAME, takeOver } from './rescue';

/** Raise it when a table of lists changes: they are made anew from the documents. */
const LISTS_VERSION = 1;

const DATA = `
  CREATE TABLE IF NOT EXISTS documents (
    seq INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    rev TEXT NOT NULL,
    -- 1 when the cloud has every field, or will get it from the outbox
    sent INTEGER NOT NULL,
    body TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS files (
    id TEXT NOT NULL,
    name TEXT NOT NULL,
    -- written: with the document; fetched: a copy of the cloud's file; none: the cloud has no such file
    origin TEXT NOT NULL,
    type TEXT NOT NULL,
    data BLOB NOT NULL,
    PRIMARY KEY (id, name)
  );
  CREATE TABLE IF NOT EXISTS collections (name TEXT PRIMARY KEY, synced_at TEXT NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS outbox (
    seq INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    -- why the server refused it; null while it waits
    refused TEXT
  );
  CREATE TABLE IF NOT EXISTS outbox_writes (
    entry INTEGER NOT NULL,
    position INTEGER NOT NULL,
    collection TEXT NOT NULL,
    key TEXT NOT NULL,
    kind TEXT NOT NULL,
    fields TEXT NOT NULL,
    PRIMARY KEY (entry, position)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS outbox_records ON outbox_writes (collection, key);
  CREATE TABLE IF NOT EXISTS outbox_files (
    place INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL,
    name TEXT NOT NULL,
    -- 1: to be removed in the cloud; 0: to be stored there as it is by then
    removed INTEGER NOT NULL,
    UNIQUE (id, name)
  );
  CREATE TABLE IF NOT EXISTS confirmed (
    seq INTEGER PRIMARY KEY AUTOINCREMENT,
    -- a server that knows this mark has the entry
    mark TEXT NOT NULL,
    -- JSON, deflated
    entry BLOB NOT NULL
  );
  CREATE TABLE IF NOT EXISTS history (one INTEGER PRIMARY KEY, state TEXT NOT NULL);
`;

const LISTS = `
  DROP TABLE IF EXISTS lists;
  DROP TABLE IF EXISTS view_rows;
  DROP TABLE IF EXISTS search_lines;
  CREATE TABLE lists (number INTEGER PRIMARY KEY, name TEXT NOT NULL UNIQUE, version INTEGER NOT NULL);
  CREATE TABLE view_rows (
    view INTEGER NOT NULL,
    key TEXT NOT NULL,
    doc INTEGER NOT NULL,
    PRIMARY KEY (view, key, doc)
  ) WITHOUT ROWID;
  CREATE TABLE search_lines (id TEXT PRIMARY KEY, line TEXT NOT NULL) WITHOUT ROWID;
`;

/** Opens an account's file, made when it is missing. */
export function openFile(folder: string): Database {
  mkdirSync(folder, { recursive: true });
  const file = new SQLite(path.join(folder, FILE_NAME));
  try {
    // Only a new file takes a page size: a record fits into one of these.
    file.pragma('page_size = 8192');
    file.pragma('journal_mode = WAL');
    // What has been confirmed is on disk, even when the power fails the moment after.
    file.pragma('synchronous = FULL');
    file.pragma('cache_size = -65536');
    // What is confirmed lies in the log; it is moved into the file 64 MB at a time, and when the file is closed.
    file.pragma('wal_autocheckpoint = 8192');
    file.pragma('journal_size_limit = 67108864');
    file.transaction(() => {
      const version = file.pragma('user_version', { simple: true });
      file.exec(DATA);
      if (version === LISTS_VERSION) return;
      if (version === 0) takeOver(folder, file);
      file.exec(LISTS);
      file.pragma(`user_version = ${LISTS_VERSION}`);
    })();
    return file;
  } catch (error) {
    file.close();
    throw error;
  }
}
