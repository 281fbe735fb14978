import '@angular/compiler';
import './page-storage';
import { spawn } from 'node:child_process';
import type { NewDocument } from '../../contracts/database';
import type { StockLot, StoredReceipt } from '../../contracts/rules';
import { ReceiptServices, Settlement } from '../services/sale';
import { branch, paid, stocked, stockInCloud, type Product } from './counter';
import { SuddenTill, type ShopAddress } from './sudden-till';
import { openTestShop } from './test-shop';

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
  const FIRST = 1_000_000;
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
    // At the most the sale of the very moment is there without having been confirmed.
    unheard: Math.max(0, data.length - confirmed.length - kills),
    unsettled: lots.length,
    stock: FIRST - data.length - (await stockInCloud(shop, item)),
    movements: data.length - movements.length,
    counted: data.length - (counter?.size ?? 0),
    branch: data.filter(receipt => receipt.branch._id !== branch._id).length,
  };
  await till.close();
  await shop.close();
  return { kills, sold: data.length, faults };
}
