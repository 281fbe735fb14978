import type { CloudWrite, FieldMap } from '../../contracts/cloud';
import type { Deed, HeldRecord } from '../../contracts/history';
import { MAIN_BRANCH, keyOf, takeFrom, toNumber } from '../../contracts/rules';
import { OWN, type Changes } from '../documents/changes';
import { COMMITS, DECIDED, checked, type Applied, type WriteRule } from '../documents/documents';
import { RECEIPTS, type ReceiptKeeper } from '../receipts/receipt-keeper';
import { requestRegisters } from '../receipts/registers';
import { LOTS, branchOf, isPending, isSettled, lotsOf, ofUnit, type Lot, type SettledLot } from '../stock/lots';
import { isOvertaken, recordOf, stampOn, upToDate, withStep, type RecordStory, type StoryStep } from './record-story';

const STORIES = `${OWN}stories`;
/** Records that a deed had made which came too late to be done again. */
const VOIDED = `${OWN}voided`;
/** Amounts that are written as differences: the lots' by the tills' databases, the counters' by their pages. */
const COUNTED: Record<string, string> = { [LOTS]: 'quantity', watch_list: 'size' };
/** Counted anew when they are missing. One that came back would take the movements that come after it for late ones. */
const OPENING_BALANCES = 'inventory_balance_snapshots';

type Place = Pick<CloudWrite, 'collection' | 'key'>;

/** Does once more what the server had done and has lost, from what the tills have kept of it. */
export class Redoing {
  constructor(
    private readonly rules: ReadonlyMap<string, WriteRule>,
    private readonly receipts: ReceiptKeeper,
  ) {}

  /** False when it is too late for it. */
  async take(changes: Changes, entry: Deed | HeldRecord): Promise<boolean> {
    if (entry.kind === 'held') await this.hold(changes, entry);
    else if (entry.settled) await this.settle(changes, entry, entry.settled as unknown as SettledLot);
    else return this.commit(changes, entry);
    return true;
  }

  private async commit(changes: Changes, deed: Deed): Promise<boolean> {
    if (await changes.get(COMMITS, deed.id)) return true;
    const isLate = await isDecidedAnew(changes, deed);
    await (isLate ? this.void(changes, deed) : this.write(changes, deed));
    const applied: Applied = {
      stamp: changes.stamp,
      made: deed.made,
      ...(isLate && { idle: [...deed.writes.keys()] }),
    };
    await changes.put(COMMITS, deed.id, applied);
    return !isLate;
  }

  /** Tills still hold the lots and the receipt that such a deed had made: they must hear that those are gone. */
  private async void(changes: Changes, { at, writes, made }: Deed): Promise<void> {
    for (const write of made.flatMap(place => writes[place] ?? [])) {
      const { collection, key, fields } = write;
      // The deed that took its place has made one under the same id.
      if ((await storyOf(changes, write)).base) continue;
      const _id = `${collection}:${key}`;
      await changes.put(VOIDED, _id, {});
      await changes.put(DECIDED, _id, { stamp: changes.stamp });
      const end = (at: string, rest: FieldMap) =>
        this.add(changes, write, { at, role: 'making', kind: 'set', fields: { ...rest, _deleted: true } });
      // Behind every copy of it, and with nothing that a list or a register could find it by.
      if (collection === RECEIPTS) await end(changes.stamp, { _id });
      if (collection !== LOTS) continue;
      await end(at, { ...fields, quantity: 0 });
      // As settled without goods: no till can have it settled once more.
      const lot = await changes.get<Lot>(LOTS, key);
      if (lot && isPending(lot) && !isSettled(lot))
        await changes.put(LOTS, key, { ...lot, quantity: 0, status: 'done', useStocks: [], _deleted: true });
    }
  }

  /** The goods come from the lots that they came from: receipts and registers have named those. */
  private async settle(changes: Changes, deed: Deed, settled: SettledLot): Promise<void> {
    const stored = await changes.get<Lot>(LOTS, keyOf(settled._id));
    if (stored && isSettled(stored)) return;
    await this.write(changes, deed);
    await changes.put(LOTS, keyOf(settled._id), settled);
    for (const { _id, negative } of settled.useStocks) if (!negative) await spill(changes, keyOf(_id) ?? '', deed.at);
    const key = keyOf(settled.receipt?._id);
    if (key) {
      await requestRegisters(changes, key);
      // Its rule does the rest. As a step of its story, or it would pass for a later change of its lines.
      await this.add(
        changes,
        { collection: RECEIPTS, key },
        { at: deed.at, role: 'change', kind: 'merge', fields: {} },
      );
    }
    const _id = settled.deliveryNote?._id;
    if (_id) await this.receipts.followDelivery(changes, { _id });
  }

  /** Stands for the writes of tills that have not come yet, or never will. */
  private async hold(changes: Changes, held: HeldRecord): Promise<void> {
    const { collection, key, at, data } = held;
    const { base, steps, last } = await storyOf(changes, held);
    if (stampOn(base) >= at || (await changes.get(VOIDED, `${collection}:${key}`))) return;
    // A till's own write is stamped without what others wrote before it. And goods that a lot's copy has given away
    // may be settled again by a till that doesn't know it: a quantity is only right as the sum of its changes.
    const isTrue = held.isAllThereIs || (collection !== LOTS && !steps.some(step => step.at === at));
    if (!isTrue && (base || steps.some(({ role }) => role === 'making'))) {
      // The till reads ours only when it bears a later stamp than its own.
      if (stampOn(last) < at) await this.add(changes, held, { at, role: 'change', kind: 'merge', fields: {} });
      return;
    }
    if (collection === RECEIPTS && data['reportUpdatedAt']) await requestRegisters(changes, key);
    await this.add(changes, held, { at, role: isTrue ? 'copy' : 'stand-in', kind: 'set', fields: data });
  }

  private async write(changes: Changes, { at, writes, made }: Deed): Promise<void> {
    const makings = new Set(made);
    for (const [place, { kind, fields, ...target }] of writes.entries()) {
      if (kind === 'expect' || target.collection === OPENING_BALANCES) continue;
      const role = kind === 'set' || makings.has(place) ? 'making' : 'change';
      await this.add(changes, target, { at, role, kind, fields });
    }
  }

  private async add(changes: Changes, place: Place, step: StoryStep): Promise<void> {
    const { collection, key } = place;
    const story = withStep(await storyOf(changes, place), step);
    const before = story.last;
    const rule = this.rules.get(collection);
    const told = recordOf(story);
    const after = rule ? await rule(changes, key, before, told) : told;
    // Pages keep the later version of a lot.
    const stamps = collection === LOTS && { $updatedAt: changes.updatedAt(before) };
    let last = before;
    if (after !== before) {
      if (!after) await changes.remove(collection, key);
      last = after && (await changes.put<FieldMap>(collection, key, { ...after, ...stamps }));
    }
    await changes.put<RecordStory>(STORIES, `${collection}:${key}`, { ...story, last });
  }
}

async function storyOf(changes: Changes, { collection, key }: Place): Promise<RecordStory> {
  const record = await changes.get(checked(collection), key);
  const story = await changes.get<RecordStory>(STORIES, `${collection}:${key}`);
  return upToDate(story, record, changes.stamp, COUNTED[collection]);
}

/**
 * A receipt that was cancelled, or a note that was billed, once more while the first time was missing; and whatever
 * has relied on that first time.
 */
async function isDecidedAnew(changes: Changes, { at, writes }: Deed): Promise<boolean> {
  for (const { kind, collection, key } of writes) {
    const decided = kind === 'expect' && (await changes.get<{ stamp: string }>(DECIDED, `${collection}:${key}`));
    if (decided && decided.stamp > at) return true;
  }
  return false;
}

/** Later sales have taken from a lot that only seemed full: what it lacks now comes out of the next ones. */
async function spill(changes: Changes, key: string, at: string): Promise<void> {
  const lot = await changes.get<Lot>(LOTS, key);
  const lack = 0 - toNumber(lot?.quantity);
  if (!lot || lack <= 0 || !isOvertaken(await storyOf(changes, { collection: LOTS, key }), at)) return;
  const others = ofUnit(await lotsOf(changes, lot.itemId ?? '', branchOf(lot) ?? MAIN_BRANCH), lot);
  const { changed, missing } = takeFrom(others, lack);
  for (const one of [...changed, { ...lot, quantity: 0 - missing, negative: missing > 0 }])
    await changes.put(LOTS, keyOf(one._id), { ...one, $updatedAt: changes.updatedAt(one) });
}
