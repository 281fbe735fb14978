// A database of a gigabyte goes to the server and comes back, and neither side holds it in memory.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { statSync } from 'node:fs';
import path from 'node:path';
import { makeShop } from './lib/shop.mjs';
import { load, root, temporaryFolder, time } from './lib/tools.mjs';

const MB = 1024 * 1024;
const SIZE = 1024 * MB;
const MOST_MEMORY = 200 * MB;
const page = { window: 'main_app', emit() {} };

export default async function measure(row) {
  // Host and server in one process of their own, which has done nothing else.
  const folder = temporaryFolder();
  const till = fork(import.meta.filename, [folder], { cwd: root });
  // The two take turns by messages: the child sends the folder of its account, waits while it is
  // filled here, and answers `filled` with its measurements.
  const [place] = await once(till, 'message');
  // Filled in the parent, so that the memory for making a gigabyte of records isn't in the child's
  // peak.
  const size = await fill(place);
  till.send('filled');
  const [steps] = await once(till, 'message');
  for (const [what, { seconds, memory }] of Object.entries(steps)) {
    const measured = `${Math.round(memory / MB)} MB more, ${Math.round(seconds)} s`;
    row(`${what} of a database of ${Math.round(size / MB)} MB`, 'not held in memory', measured, memory < MOST_MEMORY);
  }
  await once(till, 'exit');
}

async function fill(folder) {
  const { AccountDatabase } = await load('host/database/account-database.ts');
  const db = new AccountDatabase(folder, true);
  const shop = makeShop();
  const size = () => statSync(path.join(folder, 'records.db')).size;
  for (const docs of Object.values(shop)) db.write(docs);
  // Each round writes the same receipts again under new ids, ending in `:0`, `:1` and so on, until
  // the file on disk has reached `SIZE`. It may end up larger, so the true size is returned.
  for (let year = 0; size() < SIZE; year++) db.write(shop.receipts.map(doc => ({ ...doc, _id: `${doc._id}:${year}` })));
  db.setCollectionStamp('first_pull', new Date().toISOString());
  db.close();
  return size();
}

async function backUpAndRestore(appPath) {
  const { createCloudServer } = await load('cloud/server.ts');
  const { createDatabaseService } = await load('host/database/index.ts');
  const { createCloudService } = await load('host/cloud/index.ts');
  const { Backups } = await load('host/backup/index.ts');
  const server = await createCloudServer({ dataFolder: path.join(appPath, 'cloud') });
  const database = createDatabaseService({ appPath, dbName: 'savanto' });
  const cloud = createCloudService({ appPath, database, server: server.address, keyFolder: path.join(appPath, 'key') });
  const { uid } = await cloud.handle('signUp', [{ email: 'owner@shop.example', password: 'secret-1' }], page);
  process.send(database.folder(uid));
  await once(process, 'message');

  let last;
  // Keeps the latest answer alone: a step of several calls is judged by its last one.
  const reply = (_, answer) => (last = answer);
  const backups = new Backups({ appPath, database, cloud, reply, warn() {}, log: console.warn });
  const before = process.memoryUsage.rss();
  const step = async (expected, ...steps) => {
    const took = await time(async () => {
      for (const name of steps) await backups.serve(name, { userUID: uid, deviceId: 'bench' });
    });
    if (last.action !== expected) throw new Error(JSON.stringify(last));
    // `maxRSS` is in kilobytes and is the peak of the whole process so far, so the figure for
    // `restore` is never below that for `backup`.
    return { seconds: took / 1000, memory: process.resourceUsage().maxRSS * 1024 - before };
  };
  const backup = await step('backup-completed', 'backUp');
  const restore = await step('backup-file-extracted', 'download', 'restore');
  // Exits from the callback, once the message has been handed over; an exit right behind `send`
  // could lose it.
  process.send({ backup, restore }, () => process.exit(0));
}

// True in the forked child, where this file is the script and the folder its argument. A runner
// that imports the file just gets `measure`.
if (process.argv[1] === import.meta.filename) await backUpAndRestore(process.argv[2]);
