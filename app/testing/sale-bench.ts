import '@angular/compiler';
import './page-storage';
import { spawn } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';
import type { NewDocument } from '../../contracts/database';
import type { StockLot, StoredReceipt } from '../../contracts/rules';
import { ReceiptServices, Settlement } from '../services/sale';
import { branch, paid, stocked, stockInCloud, type Product, type Till } from './counter';
import { SuddenTill, type ShopAddress } from './sudden-till';
import { openTestShop } from './test-shop';

const FIRST = 1_000_000;

// What `npm run bench` runs of the sale, built into a file of its own. Lost networks are part of it, and logged.
console.warn = console.error = () => undefined;

/** How long each sale takes until it is confirmed, on a till that holds a whole shop. */
export async function measureSales(docs: NewDocument[], items: Product[], sales: number) {
  const shop = await openTestShop();
  await shop.db.bulkDocs('items', docs);
  const receipts = shop.get(ReceiptServices);
  const measure = async () => {
    const times: number[] = [];
    for (let sale = 0; sale < sales; sale++) {
      const lines = Array.from({ length: 1 + (sale % 4) }, (_, line): [Product, number] => [
        items[(sale * 7919 + line * 104_729) % items.length]!,
        1 + (line % 3),
      ]);
      const receipt = paid(lines);
      const began = performance.now();
      const { isStored } = await receipts.sync(receipt, 'online');
      times.push(performance.now() - began);
      if (!isStored) throw new Error('A sale was not stored.');
    }
    return times.sort((a, b) => a - b)[Math.ceil(sales * 0.95) - 1]!;
  };
  const online = await measure();
  // Cut in the middle of the day: nobody at the till knows yet.
  shop.network.cut();
  const cut = await measure();
  await shop.close();
  return { online, cut };
}

/** Sells until this process is killed, and says each sale once it is confirmed. */
export async function sellUntilKilled(shop: ShopAddress, folder: string, item: Product): Promise<void> {
  const till = await SuddenTill.open(shop, folder);
  till.get(Settlement).follow();
  process.stdout.write('open\n');
  for (;;) {
    const sale = await till.get(ReceiptServices).sync(paid([[item, 1]]), 'online');
    process.stdout.write(`${sale.newId ?? 'refused'}\n`);
  }
}

/** Many sales on a till that is killed again and again; answers what is wrong afterwards. */
export async function sellThroughKills(sales: number, program: string, folder: string) {
  const shop = await openTestShop();
  const item = await stocked(shop, [FIRST]);
  const confirmed: string[] = [];
  let kills = 0;
  for (; confirmed.length < sales; kills++) {
    const address: ShopAddress = { server: { address: shop.server.address }, credentials: shop.credentials };
    const till = spawn(process.execPath, [program, ...[address, folder, item].map(value => JSON.stringify(value))], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    let said = '';
    till.stdout.on('data', (text: Buffer) => {
      if (!said) setTimeout(() => till.kill('SIGKILL'), Math.random() * 300);
      said += String(text);
    });
    await new Promise(done => till.on('close', done));
    if (!said) throw new Error('A till did not start.');
    // What was said in part was not said.
    confirmed.push(...said.split('\n').slice(1, -1));
  }

  const till = await SuddenTill.open(shop, folder);
  // At the most the sale of the very moment is there without having been confirmed.
  const books = await compare(till, item, confirmed, kills);
  await till.close();
  await shop.close();
  return { kills, ...books };
}

/** The same while the server, a process of its own, is killed again and again. */
export async function sellThroughServerKills(
  sales: number,
  shop: ShopAddress & { server: { stop(): Promise<void>; start(): Promise<void> } },
) {
  const till = await SuddenTill.open(shop);
  till.get(Settlement).follow();
  const item = await stocked(till, [FIRST]);
  const confirmed: string[] = [];
  let kills = 0;
  for (; confirmed.length < sales; kills++) {
    await hasSentAll(till);
    const killed = pause(Math.random() * 300).then(() => shop.server.stop());
    await Promise.all([killed, sellSome(till, item, 25).then(ids => confirmed.push(...ids))]);
    await shop.server.start();
  }
  const books = await compare(till, item, confirmed);
  await till.close();
  return { kills, ...books };
}

/** The same while every message reaches the server ten times, and the first answer to each is lost. */
export async function sellWithRepeats(sales: number) {
  const shop = await openTestShop();
  shop.get(Settlement).follow();
  const item = await stocked(shop, [FIRST]);
  Object.assign(shop.network, { deliveries: 10, losesAnswers: true });
  const confirmed = await sellSome(shop, item, sales);
  while ((await shop.store.outbox.size()) > 0) await pause(100);
  Object.assign(shop.network, { deliveries: 1, losesAnswers: false });
  const books = await compare(shop, item, confirmed);
  await shop.close();
  return books;
}

async function sellSome(till: Till, item: Product, sales: number): Promise<string[]> {
  const confirmed: string[] = [];
  while (confirmed.length < sales) {
    const sale = await till.get(ReceiptServices).sync(paid([[item, 1]]), 'online');
    if (!sale.isStored) throw new Error('A sale was not stored.');
    confirmed.push(sale.newId);
  }
  return confirmed;
}

/** A question to the cloud goes out behind everything that waits. */
async function hasSentAll(till: Till): Promise<void> {
  while (
    !(await till.dbCloud.getDatabaseSyncStatus().then(
      () => true,
      () => false,
    ))
  )
    await pause(100);
}

/** What the cloud has, held against the sales of one box at 100 baht that were confirmed. */
async function compare(till: Till, item: Product, confirmed: readonly string[], unconfirmed = 0) {
  await hasSentAll(till);
  await till.get(Settlement).settle();
  const { data } = await till.dbCloud.getDataListOnCloud<StoredReceipt>('receipts', []);
  const stored = new Set(data.map(({ _id }) => _id));
  const { data: lots } = await till.dbCloud.getDataListOnCloud<StockLot>('inventory_stocks', [
    ['stockType', '==', 'pending'],
    ['_deleted', '==', false],
  ]);
  const { data: movements } = await till.dbCloud.getDataListOnCloud('inventory_movements', []);
  const [counter] = (await till.dbCloud.getDataListOnCloud<{ size: number }>('watch_list', [])).data;
  const faults = {
    lost: confirmed.filter(id => !stored.has(id)).length,
    doubled: data.length - new Set(data.map(({ documentNo }) => documentNo)).size,
    unheard: Math.max(0, data.length - confirmed.length - unconfirmed),
    total: 100 * data.length - data.reduce((sum, { grandTotal }) => sum + Number(grandTotal), 0),
    unsettled: lots.length,
    stock: FIRST - data.length - (await stockInCloud(till, item)),
    movements: data.length - movements.length,
    counted: data.length - (counter?.size ?? 0),
    branch: data.filter(receipt => receipt.branch._id !== branch._id).length,
  };
  return { sold: data.length, faults };
}
