/*
 * Takes sold goods from the stock, covers shortages by opening other units, refreshes stock alerts
 * and confirms item histories. Both selling routes run takeStock inside one change of the
 * account's documents and refresh the alerts in a second change afterwards. A failure there is
 * only logged, so a finished sale is still answered. Pending lots may arrive repeatedly, and the
 * answer is therefore built from the stored lots.
 */
import type { FastifyInstance } from 'fastify';
import type { FieldMap } from '../../contracts/cloud';
import type { Deed } from '../../contracts/history';
import { keyOf, type StockLot } from '../../contracts/rules';
import type { Changes } from '../documents/changes';
import type { Documents } from '../documents/documents';
import type { ReceiptKeeper } from '../receipts/receipt-keeper';
import { refreshAlerts, unitOfLot, type ChangedUnit } from '../stock/alerts';
import { settlementDeed } from '../stock/deeds';
import { LOTS } from '../stock/lots';
import { canBeSettled, settle } from '../stock/settlement';
import { unpack } from '../stock/unpack';
import { endpoint, orNull, receiptIds, records, text, texts } from './endpoint';

export function stockEndpoints(
  app: FastifyInstance,
  documents: Documents,
  receipts: ReceiptKeeper,
  utcOffsetMinutes?: number,
): void {
  const alert = (account: string, units: ChangedUnit[]) =>
    documents.change(account, changes => refreshAlerts(changes, account, units, utcOffsetMinutes));

  /**
   * The goods are taken, whatever becomes of the alerts. Their units go by the server's sum: the till's is as old as
   * the line in the cart, and goods may have come in since.
   */
  const alertTaken = (account: string, lots: StockLot[], named: ChangedUnit[] = []) =>
    alert(account, [...lots.map(unitOfLot), ...named]).catch((error: unknown) =>
      console.error('The stock alerts could not be refreshed.', error),
    );

  endpoint(
    app,
    'inventory/pending',
    { branchId: text, pendingStocks: records },
    async ({ pendingStocks }, { account }) => {
      const { data, deeds } = await documents.change(account, changes => takeStock(changes, pendingStocks, receipts));
      await alertTaken(account, data);
      return { ok: true, data, deeds };
    },
  );

  endpoint(
    app,
    'pos/pay',
    { branchId: text, pendingStocks: records, ids: orNull(receiptIds) },
    async ({ branchId, pendingStocks, ids, items }, { account }) => {
      // Settlement and register requests share one change, so they belong to the same step of the
      // account. The alerts wait until it is done, because they count what is left.
      const answer = await documents.change(account, async changes => {
        const { data, deeds } = await takeStock(changes, pendingStocks, receipts);
        const ok = await receipts.requestRegisters(changes, ids ?? []);
        return { generateFromReceipt: { ok }, inventoryPending: { ok: true, data }, deeds };
      });
      // The schema of this route does not check items, so anything but an array is treated as no
      // items.
      await alertTaken(account, answer.inventoryPending.data, inBranch(branchId, Array.isArray(items) ? items : []));
      return answer;
    },
  );

  endpoint(app, 'inventory/stocks', { branchId: text, items: records }, async ({ branchId, items }, { account }) => {
    // Refreshing is the whole task here, so unlike after a sale a failure reaches the caller.
    await alert(account, inBranch(branchId, items));
    return { ok: true };
  });

  endpoint(app, 'inventory/history', { branchId: text, itemHistoryIds: texts }, ({ itemHistoryIds }, { account }) =>
    documents.change(account, async changes => {
      for (const id of itemHistoryIds) {
        const key = keyOf(id) ?? '';
        const history = await changes.get(HISTORIES, key);
        // An unknown history is passed over, and one already confirmed keeps its first time, so a
        // repeated call changes nothing.
        if (history && !history['verifiedAt'])
          await changes.put(HISTORIES, key, { ...history, verifiedAt: changes.stamp, $updatedAt: changes.stamp });
      }
      return { ok: true };
    }),
  );
}

const HISTORIES = 'item_histories';

/**
 * The branch of the request comes last and overrides any branchId that an item carries.
 */
const inBranch = (branchId: string, items: FieldMap[]): ChangedUnit[] => items.map(item => ({ ...item, branchId }));

/** Settles or unpacks what was sent, and answers every lot concerned as it stands now, on a repeat too. */
async function takeStock(
  changes: Changes,
  sent: StockLot[],
  receipts: ReceiptKeeper,
): Promise<{ data: FieldMap[]; deeds: Deed[] }> {
  const deeds: Deed[] = [];
  // Sets keep the order of first entry and drop repeats. A lot that two lines draw from is
  // answered once, and a receipt with many lines is requested once.
  const answered = new Set<string>();
  const sold = new Set<string>();
  const delivered = new Set<string>();
  for (const lot of sent) {
    // A lot that can be settled is sold from stock, and a negative lot with an id is covered from
    // other units. Any other lot is skipped without an error and does not appear in the answer.
    if (canBeSettled(lot)) {
      const settled = await settle(changes, lot);
      deeds.push(await settlementDeed(changes, settled));
      for (const { _id = '' } of [settled, ...settled.useStocks]) answered.add(_id);
      if (settled.receipt?._id) sold.add(settled.receipt._id);
      if (settled.deliveryNote?._id) delivered.add(settled.deliveryNote._id);
    } else if (lot.negative && lot._id) {
      const { changed, deed } = await unpack(changes, { ...lot, _id: lot._id });
      for (const id of changed) answered.add(id);
      if (deed) deeds.push(deed);
    }
  }
  // Whoever settles a sale: the till that made it may have had no network to ask for its register lines.
  await receipts.requestRegisters(changes, [...sold]);
  for (const _id of delivered) await receipts.followDelivery(changes, { _id });
  const lots: (FieldMap | undefined)[] = [];
  // Reading waits until the loop is through. If one line leaves 1 in a lot and the next takes it,
  // the answer says 0.
  for (const id of answered) lots.push(await changes.get(LOTS, keyOf(id) ?? ''));
  return { data: lots.filter(lot => lot !== undefined), deeds };
}
