import { sameValue } from '../../contracts/record-changes';
import { collectionOf, keyOf, registerEntries, type DocumentLink, type StoredReceipt } from '../../contracts/rules';
import type { Changes } from '../documents/changes';
import type { WriteRule } from '../documents/documents';
import { LOTS, isSettled, type Lot, type SettledLot } from '../stock/lots';
import { deliveredLotIds, withDeliveredLots, withUsedLots } from './receipt-lots';
import { enterRegisters, requestRegisters } from './registers';

export const RECEIPTS = 'receipts';

type ChainLinks = Partial<Record<'billingNote' | 'mergedInto' | 'receipt', DocumentLink | null>>;

/**
 * The server's part of a stored receipt: the lots its goods came from, and its lines in the drug registers. Receipt,
 * settlement and register request arrive in any order, so each of them brings the receipt up to date.
 */
export class ReceiptKeeper {
  constructor(private readonly utcOffsetMinutes?: number) {}

  /** Whenever a page writes a receipt. */
  readonly rule: WriteRule = async (changes, key, before, after) => {
    const known = before as StoredReceipt | undefined;
    if (after) return this.complete(changes, key, after as StoredReceipt, known);
    if (known) await this.complete(changes, key, { ...known, _deleted: true }, known);
    return after;
  };

  /** Answers whether all of them are receipts: known ones, or such as may still come. */
  async requestRegisters(changes: Changes, ids: readonly string[]): Promise<boolean> {
    const keys = ids.filter(id => collectionOf(id) === RECEIPTS && keyOf(id)).map(id => keyOf(id) ?? '');
    for (const key of keys) {
      await requestRegisters(changes, key);
      await this.refresh(changes, key);
    }
    return keys.length === ids.length;
  }

  /** A delivery may be settled only after it was paid for. */
  async followDelivery(changes: Changes, deliveryNote: DocumentLink): Promise<void> {
    const read = async (link?: DocumentLink | null) =>
      link?._id && keyOf(link._id) ? changes.get<ChainLinks>(collectionOf(link._id), keyOf(link._id)) : undefined;
    const billed = await read((await read(deliveryNote))?.billingNote);
    const receipt = ((await read(billed?.mergedInto)) ?? billed)?.receipt;
    if (receipt?._id) await this.requestRegisters(changes, [receipt._id]);
  }

  /** The receipt may be yet to come; then the rule does it. */
  private async refresh(changes: Changes, key: string): Promise<void> {
    const receipt = await changes.get<StoredReceipt>(RECEIPTS, key);
    if (!receipt) return;
    const completed = await this.complete(changes, key, receipt, receipt);
    if (!sameValue(receipt, completed))
      await changes.put(RECEIPTS, key, { ...completed, $updatedAt: changes.updatedAt(receipt) });
  }

  private async complete(changes: Changes, key: string, after: StoredReceipt, before?: StoredReceipt) {
    const _id = `${RECEIPTS}:${key}`;
    const settled = await changes.find<SettledLot>({
      collection: LOTS,
      where: [
        ['receipt._id', '==', _id],
        ['status', '==', 'done'],
      ],
    });
    const lots = settled.map(({ data }) => data);
    for (const id of deliveredLotIds(after)) {
      const lot = keyOf(id) ? await changes.get<Lot>(LOTS, keyOf(id)) : undefined;
      if (lot && isSettled(lot)) lots.push(lot);
    }
    const receipt = withDeliveredLots(withUsedLots(after, before, lots, changes.stamp), lots, changes.stamp);
    // A stored sale is in its registers, whether or not its till gets to ask for that.
    if (receipt.billingNote?._id || registerEntries(receipt).length) await requestRegisters(changes, key);
    const entered = await enterRegisters(changes, key, { ...receipt, _id }, this.utcOffsetMinutes);
    const reportUpdatedAt = receipt.reportUpdatedAt || before?.reportUpdatedAt || (entered ? changes.stamp : '');
    return reportUpdatedAt === (receipt.reportUpdatedAt ?? '') ? receipt : { ...receipt, reportUpdatedAt };
  }
}
