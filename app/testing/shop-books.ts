/*
 * Checks a busy shop's books by working out from its sales and opening stock what should be there,
 * and reading what the cloud and the tills really hold. The cloud is read once, contested sales
 * then take over the outcome found there, and after that sales, till copies and stock are
 * compared. Each check yields an expected and a found value, and only the pairs that differ are
 * returned, so an empty list means the books agree.
 */
import { isDeepStrictEqual } from 'node:util';
import {
  isOfBranch,
  withoutNoise,
  type StockLot,
  type StoredReceipt,
  type StoredReceiptLine,
} from '../../contracts/rules';
import { InventoryMovementService, type StoredMovement } from '../services/movements';
import { StockInventoryServices } from '../services/stock';
import { InventoryBalanceSnapshotService, InventoryStatementService } from '../services/stock-card';
import { BRANCHES, goodsOf, PRODUCTS, UNITS, type BusyShop, type Sale } from './busy-shop';

export interface Difference {
  what: string;
  expected: unknown;
  found: unknown;
}

interface Cloud {
  lots: StockLot[];
  movements: StoredMovement[];
  receipts: (StoredReceipt & { _id: string })[];
  counters: { size: number }[];
  histories: { receipt: { _id: string }; customerId: string; receiptCanceledAt?: string | null }[];
  /**
   * A line whose status is falsy counts as belonging to a paid sale.
   */
  registers: { items: { quantity: number; status: string; receipt: { _id: string } }[] }[];
}

/** What people counted or threw away. How much that was depends on who came first, so the books are believed. */
const BY_HAND = ['adjustment_in', 'adjustment_out', 'direct_stock_out', 'remove_negative_stock'];

/** Compares what the cloud and every till have with what people did. To be called when everybody knows everything. */
export async function compareBooks(busy: BusyShop): Promise<Difference[]> {
  const read = async <Doc>(collection: string) =>
    (await busy.shop.dbCloud.getDataListOnCloud<Doc & { _id: string }>(collection, [])).data;
  // Lots marked as deleted are dropped here, so none of the later sums or searches over lots sees
  // them.
  const cloud: Cloud = {
    lots: (await read<StockLot>('inventory_stocks')).filter(lot => !lot._deleted),
    movements: await read('inventory_movements'),
    receipts: await read('receipts'),
    counters: await read('watch_list'),
    histories: await read('customer_histories'),
    registers: await read('reports'),
  };
  // Which outcome a contested sale gets can't be known beforehand, so the cloud's status is
  // adopted if it is a possible one. Otherwise the sale keeps its status and shows up as a
  // difference. This changes `busy.sales` itself and must come before the comparisons, which all
  // read the status.
  for (const sale of busy.sales) {
    const status = cloud.receipts.find(({ _id }) => _id === sale.id)?.status;
    if (sale.isContested && sale.possible.has(status!)) sale.status = status!;
  }
  const compared = [
    ...compareSales(busy.sales, cloud),
    ...(await compareCopies(busy)),
    ...(await compareStock(busy, cloud)),
  ];
  return compared.filter(({ expected, found }) => !isDeepStrictEqual(expected, found));
}

/** A sale stands in a register with a line for each of its lots. */
function registered(lines: (readonly [sale: string, isPaid: boolean, quantity: number])[]): Record<string, number> {
  const sums: Record<string, number> = {};
  // Lines of 2 and 3 for a paid sale r1 add up to `{ 'r1 true': 5 }`, so it doesn't matter how the
  // quantity was split over lots.
  for (const [sale, isPaid, quantity] of lines) sums[`${sale} ${isPaid}`] = (sums[`${sale} ${isPaid}`] ?? 0) + quantity;
  return sums;
}

function compareSales(sales: Sale[], { lots, receipts, counters, histories, registers }: Cloud): Difference[] {
  const withBuyer = sales.filter(({ buyer }) => buyer);
  const isPaid = ({ status }: Sale) => status === 'paid';
  // Canceled sales are expected to remain in the histories and registers, marked as not paid.
  // Checks that expect an empty list put the offending documents themselves into `found`.
  return [
    {
      what: 'receipts',
      expected: sorted(sales, ({ id, status, total }) => [id, status, total.toFixed(2)]),
      found: sorted(receipts, ({ _id, status, grandTotal }) => [_id, status, grandTotal!.toFixed(2)]),
    },
    { what: "today's count", expected: sales.length, found: sum(counters, ({ size }) => size) },
    {
      what: 'histories of the buyers',
      expected: sorted(withBuyer, sale => [sale.buyer, sale.id, isPaid(sale)]),
      found: sorted(histories, ({ customerId, receipt, receiptCanceledAt }) => [
        customerId,
        receipt._id,
        !receiptCanceledAt,
      ]),
    },
    {
      what: 'lines of the drug registers',
      expected: registered(
        sales.flatMap(sale =>
          sale.lines.flatMap(({ isRegistered, quantity }) =>
            isRegistered ? [[sale.id, isPaid(sale), quantity] as const] : [],
          ),
        ),
      ),
      found: registered(
        registers
          .flatMap(({ items }) => items)
          .map(({ receipt, status, quantity }) => [receipt._id, !status, quantity]),
      ),
    },
    {
      what: 'goods on receipts that came from no lot',
      expected: [],
      found: receipts.filter(({ items }) =>
        (items as StoredReceiptLine[]).some(
          ({ quantity, useStocks }) => quantity !== sum(useStocks ?? [], lot => lot.quantity!),
        ),
      ),
    },
    { what: 'goods still held back', expected: [], found: lots.filter(({ stockType }) => stockType === 'pending') },
    {
      what: 'shortages that are not marked',
      expected: [],
      found: lots.filter(({ quantity, negative }) => quantity! < 0 && !negative),
    },
  ];
}

/** The receipts that were sold on a till say there what they say in the cloud. */
async function compareCopies({ tills, sales }: BusyShop): Promise<Difference[]> {
  return Promise.all(
    tills.map(async (till, place) => {
      const copies = (await till.db.get<StoredReceipt>('receipts')).rows.map(({ doc }) => doc!);
      // Only sales this till holds are expected, so a receipt missing from it is not reported
      // here; one that belongs to no known sale is.
      const ids = new Set(copies.map(({ _id }) => _id));
      return {
        what: `receipts on till ${place}`,
        expected: sorted(
          sales.filter(({ id }) => ids.has(id)),
          ({ id, status }) => [id, status],
        ),
        found: sorted(copies, ({ _id, status }) => [_id, status]),
      };
    }),
  );
}

async function compareStock(busy: BusyShop, { lots, movements }: Cloud): Promise<Difference[]> {
  const { sales, stocked, tills } = busy;
  // Only `canceled_and_return` brings goods back into stock; the lines of a sale with any other
  // status still count as gone.
  const sold = sales.flatMap(({ status, lines }) => (status === 'canceled_and_return' ? [] : lines));
  const differences: Difference[] = [];
  for (const { _id: itemId } of PRODUCTS)
    for (const { _id: unitId, name: unitName } of UNITS)
      for (const { _id: branchId } of BRANCHES) {
        const goods = goodsOf(itemId, unitName, branchId);
        const moved = movements.filter(one => goodsOf(one.itemId, one.unitName, one.branchId) === goods);
        const byHand = moved.filter(({ movementType }) => BY_HAND.includes(movementType!));
        // Movements by hand carry their sign: 50 stocked, -3 by hand and 7 sold leave 40. The sum
        // of all movements must reach the same 40, so the opening stock has to be booked as
        // movements too.
        const expected = withoutNoise(
          stocked.get(goods)! +
            sum(byHand, ({ quantity }) => quantity) -
            sum(
              sold.filter(line => line.goods === goods),
              ({ quantity }) => quantity,
            ),
        );
        // Lots of every stock type are added up, and a negative lot lowers the sum.
        const found: Record<string, number> = {
          cloud: sum(
            lots.filter(lot => isOfBranch(lot, branchId) && goodsOf(lot.itemId, lot.unitName, branchId) === goods),
            ({ quantity }) => quantity!,
          ),
          movements: sum(moved, ({ quantity }) => quantity),
        };
        for (const [place, till] of tills.entries()) {
          const { sumQTYInUnit } = await till
            .get(StockInventoryServices)
            .getSumQuantityInUnit(itemId, branchId, unitId, unitName);
          found[`till ${place}`] = withoutNoise(sumQTYInUnit);
          found[`card on till ${place}`] = await closingBalance(till, { itemId, branchId, unitId, unitName });
        }
        // `expected` is a number and `found` a record, which would never be equal. When every
        // source agrees, the number stands in for the record and the entry is filtered out later;
        // otherwise the whole record shows which source is off.
        const isRight = Object.values(found).every(quantity => quantity === expected);
        differences.push({ what: `stock of ${goods}`, expected, found: isRight ? expected : found });
      }
  return differences;
}

async function closingBalance(
  till: BusyShop['tills'][number],
  card: { itemId: string; branchId: string; unitId?: string; unitName?: string },
): Promise<number> {
  // The snapshot has to come first, because its `asOf` is where the reading of movements begins.
  // The balance of the statement's last line is the answer, so the statement must have at least
  // one line.
  const snapshot = await till.get(InventoryBalanceSnapshotService).getOrCreateOpeningSnapshot(card);
  const { docs } = await till
    .get(InventoryMovementService)
    .getMovementsByDateRange({ ...card, startAfter: snapshot.asOf, endAt: new Date() });
  const movements = docs.map(doc => doc.data()!);
  return till.get(InventoryStatementService).getStatementWithOpeningSnapshot(movements, snapshot, card).at(-1)!.balance;
}

/**
 * Noise is removed once, from the finished total; an empty list gives 0.
 */
const sum = <Entry>(entries: readonly Entry[], quantityOf: (entry: Entry) => number): number =>
  withoutNoise(entries.reduce((total, entry) => total + quantityOf(entry), 0));

/**
 * Turns entries into sorted text, so the order of reading doesn't matter while duplicates still
 * show. Null and undefined both become empty text in a line.
 */
const sorted = <Entry>(entries: readonly Entry[], lineOf: (entry: Entry) => unknown[]): string[] =>
  entries.map(entry => lineOf(entry).join(' ')).sort();
