import { writeSync } from 'node:fs';
import { Worker } from 'node:worker_threads';
import { AccountDatabase } from '../account-database';
import { sale } from './sale';

// Sells without end, and says each number only once the sale is confirmed. A second thread ends the program, as the
// system would, a moment after the given number of sales.
const [folder, from, sales] = [process.argv[2]!, Number(process.argv[3]), Number(process.argv[4])];
const sold = new Int32Array(new SharedArrayBuffer(4));
const killer = `
  const sold = require('node:worker_threads').workerData;
  Atomics.wait(sold, 0, 0);
  Atomics.wait(sold, 0, 1, Math.random() * 5);
  process.kill(process.pid, 'SIGKILL');`;
await new Promise(online => new Worker(killer, { eval: true, workerData: sold }).on('online', online));

const database = new AccountDatabase(folder, true);
for (let number = from; ; number++) {
  const stock = JSON.parse(database.get('inventory_stocks:1'));
  const { docs, cloud } = sale(number, stock);
  database.write(docs, { sync: true, atomic: true, cloud });
  writeSync(1, `${number}\n`);
  if (number - from + 1 !== sales) continue;
  Atomics.store(sold, 0, 1);
  Atomics.notify(sold, 0);
}
