/*
 * Runs sales, goods receipts and cancellations through a started server and checks what becomes of
 * lots, receipts, registers and stock cards. The helpers build matching records: lot makes stock,
 * and sale makes a receipt together with the pending lots that point back to it. Tests then store
 * these with put, settle them through pay or settle, and read the records again. Many of them
 * change the order of the steps or repeat one, because the result must be the same whether the
 * receipt or its settlement arrives first.
 */
import { describe, expect, it, vi } from 'vitest';
import type { FieldMap } from '../../contracts/cloud';
import type { ItemRecord, StockLot, StoredReceipt, StoredReceiptLine } from '../../contracts/rules';
import type { SettledLot } from '../stock/lots';
import { AccountFile } from '../store/account-file';
import { Till, startServer } from '../testing/till';

const branchId = 'contacts:profile';
const branch = { branchId, _id: branchId };
const box = { _id: 'u10', name: 'Box', contains: 10, costPerUnit: 80 };
const tablet = { _id: 'u1', name: 'Tablet', contains: 1, costPerUnit: 8 };
const medicine = 'items:2026-01-01T00:00:00.000Z';

type Stored = { _id: string };

function lot(name: string, quantity: number, fields: StockLot = {}): StockLot & Stored {
  // The name serves as the date too, so it decides the age of a lot as well as its id. Later
  // fields override the defaults, which is how a test makes a lot cancelled, foreign or ordered.
  const _id = `inventory_stocks:${medicine}:${branchId}:u10:${name}:0`;
  return {
    _id,
    itemId: medicine,
    unitId: 'u10',
    unitName: 'Box',
    branch,
    quantity,
    date: name,
    costPerUnit: 70,
    ...fields,
  };
}

interface Sold {
  receipt: StoredReceipt & Stored;
  pending: (StockLot & Stored)[];
}

/** One receipt with a line for each quantity of boxes, and the pending lots that hold them back. */
function sale(time: string, quantities: number[], reports: string[] = []): Sold {
  // The time is the last part of the receipt's id, and the register tests read it back from there.
  // Two sales in one test therefore need different times.
  const _id = `receipts:${branchId}:${time}`;
  const documentNo = `260305-${time.slice(-9, -1)}`;
  const pending = quantities.map((quantity, index) => {
    // The first line adds nothing to the key and the second adds 1, so that two lines of the same
    // goods get two pending lots instead of sharing one.
    const key = `pending:${medicine}:${branchId}:u10:${time}${index || ''}`;
    const fields = { key, stockType: 'pending', branchId, quantity: -quantity, pricePerUnit: 100, unit: box };
    const receipt = { _id, documentNo, paidAt: time };
    return {
      ...lot('', 0),
      ...fields,
      _id: `inventory_stocks:${key}`,
      receipt,
      lotNo: 'seen',
      $createdAt: time,
      _rev: '1-a',
    };
  });
  // Signs differ on purpose: for a quantity of 3 the pending lot and its copy under stocks hold
  // -3, while the receipt line itself says 3.
  const items = pending.map(
    ({ quantity, ...stock }) =>
      ({
        ...{ _id: medicine, name: 'Amoxicillin', displayName: 'Amoxicillin', unit: box, quantity: -quantity, reports },
        ...{ stocks: [{ ...stock, quantity }], stockStatus: 'pending' },
      }) as Partial<StoredReceiptLine>,
  );
  // The settlement time starts out empty, and so does the register time if the lines name reports.
  // Tests can thus tell from a filled value that the server has done the work.
  const receipt = {
    ...{ _id, documentNo, type: 'receipt', itemType: 'item', status: 'paid', items, paidAt: time, date: time },
    ...{
      branch: { _id: branchId, name: 'Main' },
      from: { _id: branchId, name: 'Main' },
      to: { _id: 'customers:1', name: 'Somchai' },
    },
    ...{ inventoryUpdatedAt: '', reportUpdatedAt: reports.length ? '' : time },
  } as unknown as Sold['receipt'];
  return { receipt, pending };
}

const pay = (till: Till, { pending, receipt }: Sold) =>
  till.call('pos/pay', { branchId, pendingStocks: pending, ids: [receipt._id], items: [], actions: 'out_of_stocks' });
/**
 * Sends no receipt ids, unlike pay. Register lines can then come about only through the receipt
 * that each pending lot names.
 */
const settle = (till: Till, pendingStocks: FieldMap[]) => till.call('inventory/pending', { branchId, pendingStocks });
/** What the pages count as the stock: all lots that are not deleted, pending ones included. */
const stockOf = async (till: Till) =>
  (await till.find<StockLot>('inventory_stocks', ['_deleted', '==', false])).reduce(
    (sum, { quantity = 0 }) => sum + quantity,
    0,
  );
const lineOf = async (till: Till, { receipt }: Sold) =>
  ((await till.get<StoredReceipt>(receipt._id)).items as StoredReceiptLine[])[0]!;

describe('settling a sale', () => {
  it('takes the stock once, however often and in whatever order the messages arrive', async () => {
    const till = await Till.open(await startServer(), 10);
    // The first line takes 3 of the 4 in the older lot. The second takes the 1 left there and 1 of
    // the 9, which leaves 0 and 8.
    await till.put(lot('2026-01-02', 4), lot('2026-01-03', 9));
    const sold = sale('2026-03-05T03:00:00.000Z', [3, 2]);

    const first = await pay(till, sold);
    // Lots are read back after both lines are settled, so the older one shows 0 and not the 1 it
    // held in between. It is listed once, where the first line touched it.
    expect(first.inventoryPending.data).toMatchObject([
      { _id: sold.pending[0]!._id, status: 'done', _deleted: true, quantity: -3, stockType: 'pending', unitId: 'u10' },
      { date: '2026-01-02', quantity: 0, unitId: 'u10' },
      { _id: sold.pending[1]!._id, status: 'done' },
      { date: '2026-01-03', quantity: 8 },
    ]);
    // The till's own copies follow behind, a removal among them; then the stock is asked for once more.
    await till.put(...sold.pending, sold.receipt);
    // A commit takes the key without its collection, and the 17 characters cut off are
    // "inventory_stocks:".
    await till.commit({
      collection: 'inventory_stocks',
      key: sold.pending[0]!._id.slice(17),
      kind: 'delete',
      fields: {},
    });
    // Another till sends the same lots, and must get the stored outcome back instead of a second
    // withdrawal.
    const again = await settle(till.another(), sold.pending);
    expect(again.data).toEqual(first.inventoryPending.data);
    expect(await stockOf(till)).toBe(8);
  });

  it('reads and writes the day’s register once for all sales of a request', async () => {
    const till = await Till.open(await startServer());
    // The seconds run from 10 to 39, so each of the 30 sales has its own receipt id while all fall
    // on the same day.
    const sales = Array.from({ length: 30 }, (_, n) => sale(`2026-03-05T03:00:${10 + n}.000Z`, [1], ['report11']));
    await till.put(lot('2026-01-02', 50, { lotNo: 'A' }), ...sales.map(({ receipt }) => receipt));
    // Spying on the prototype counts the calls of whichever account file the server opens. The
    // counts are taken and the spies removed before the register is read for the last check, as
    // that read would otherwise run through them too.
    const spies = [vi.spyOn(AccountFile.prototype, 'get'), vi.spyOn(AccountFile.prototype, 'put')];
    await settle(
      till,
      sales.flatMap(({ pending }) => pending),
    );
    const day = `report11:${branchId}:2026-03-05`;
    const uses = spies.map(({ mock }) => mock.calls.filter(([, key]) => key === day).length);
    vi.restoreAllMocks();
    expect(uses).toEqual([1, 1]);
    expect((await till.get(`reports:${day}`))['items']).toMatchObject(
      sales.map(({ receipt }) => ({ lotNo: 'A', receipt: { _id: receipt._id } })),
    );
  });

  it('goes by the order of the shop, then by age, and leaves lots that are not for sale alone', async () => {
    const till = await Till.open(await startServer());
    // Lots 1 to 5 are each barred by one thing: cancelled, deleted, another unit, another branch,
    // another item. Lot 8 has an outdated unit name but the right unit id, and still counts.
    await till.put(
      lot('1', 9, { canceledAt: '2026-01-01' }),
      lot('2', 9, { _deleted: true }),
      lot('3', 9, { unitId: 'u1', unitName: 'Tablet' }),
      lot('4', 9, { branch: { _id: 'contacts:2' } }),
      lot('5', 9, { itemId: 'items:2' }),
      lot('6', 1, { orderIndex: 1 }),
      lot('7', 1, { orderIndex: 0 }),
      lot('8', 1, { unitName: 'Name of former days' }),
      lot('9', 1),
    );
    // Three boxes are needed and lots 6 to 9 hold one each. Order index 0 goes first, then 1, then
    // the oldest lot without an index, so 7, 6 and 8 are used and 9 stays whole.
    const { data } = await settle(till, sale('2026-03-05T03:00:00.000Z', [3]).pending);
    const [settled, ...changed] = data as [SettledLot, ...StockLot[]];
    expect(changed.map(({ date }) => date)).toEqual(['7', '6', '8']);
    expect(settled.useStocks).toMatchObject([
      { date: '7', quantity: 1 },
      { date: '6' },
      { date: '8', unitName: 'Box' },
    ]);
    // The pending lot was sent with a _rev, which must not come back in the answer.
    expect(settled).not.toHaveProperty('_rev');
  });

  it('puts what is sold beyond the stock into one negative lot', async () => {
    const till = await Till.open(await startServer());
    await till.put(lot('2026-01-02', 1));
    // Four boxes are sold and one is there, so 3 are missing, whichever of the requests is served
    // first.
    const sales = [
      sale('2026-03-05T03:00:00.000Z', [1]),
      sale('2026-03-05T03:00:00.001Z', [1]),
      sale('2026-03-05T04:00:00.000Z', [2]),
    ];
    await Promise.all(sales.map(sold => pay(till.another(), sold)));

    // An empty rest proves that the sales running side by side shared one shortage and did not
    // open one each.
    const [shortage, ...others] = await till.find<StockLot>('inventory_stocks', ['negative', '==', true]);
    expect(others).toEqual([]);
    // The cost of 80 is that of the unit in the sale, since no lot with its own 70 stands behind
    // these boxes.
    expect(shortage).toMatchObject({
      quantity: -3,
      itemId: medicine,
      unitId: 'u10',
      unitName: 'Box',
      branch,
      costPerUnit: 80,
    });
    expect(shortage?._id).toMatch(/^inventory_stocks:items:2026-01-01T00:00:00.000Z:contacts:profile:u10:20.*Z:0$/);
    // Several sales add to the same shortage, so it cannot name one receipt as its own.
    expect(shortage).not.toHaveProperty('receipt');
  });

  it('outruns the clock of a till, so that the settled version of a lot is the later one there', async () => {
    const till = await Till.open(await startServer());
    // The stored lot is dated far ahead of the server's clock. Stamping the change with the
    // server's time would make it look older, so the new stamp is the stored one plus a
    // millisecond.
    await till.put(lot('2026-01-02', 5, { $updatedAt: '2099-01-01T00:00:00.000Z' }));
    const { data } = await settle(till, sale('2026-03-05T03:00:00.000Z', [1]).pending);
    expect(data[1]).toMatchObject({ quantity: 4, $updatedAt: '2099-01-01T00:00:00.001Z' });
  });
});

describe('the receipt of a settled sale', () => {
  it.each(['before', 'after'])('names the lots it drew from when it arrives %s the settlement', async order => {
    const till = await Till.open(await startServer());
    await till.put(lot('2026-01-02', 2, { lotNo: 'A1', pricePerUnit: 95, expiredDate: '2027-01-31' }));
    // Three are sold from a lot of 2. The receipt must therefore name two sources: 2 at the lot's
    // own cost and price, and 1 from a negative lot at the unit's cost of 80.
    const sold = sale('2026-03-05T03:00:00.000Z', [3]);
    if (order === 'before') await till.put(sold.receipt);
    await pay(till, sold);
    // Here the settlement found no receipt to write to, so the lots have to be filled in when the
    // receipt is stored.
    if (order === 'after') await till.put(sold.receipt);

    expect((await till.get<StoredReceipt>(sold.receipt._id)).inventoryUpdatedAt).toBeTruthy();
    const unit = { unitName: 'Box', fromUnitName: 'Box' };
    expect(await lineOf(till, sold)).toMatchObject({
      stockStatus: 'done',
      useStocks: [
        {
          ...unit,
          quantity: 2,
          costPerUnit: 70,
          pricePerUnit: 95,
          lotNo: 'A1',
          expiredDate: '2027-01-31',
          negative: false,
        },
        { ...unit, quantity: 1, costPerUnit: 80, negative: true },
      ],
    });
  });

  // The cases are a line that is null, stocks that are text, reports that are an object and a
  // status that is a number.
  it.each([{ items: [null] }, { items: [{ stocks: '' }] }, { items: [{ reports: {} }] }, { status: 1 }])(
    'is stored as it came when it is none that the server can read: %j',
    async odd => {
      const till = await Till.open(await startServer());
      const sold = sale('2026-03-05T03:00:00.000Z', [1], ['report10']);
      // Settling first means that there are lots to enter on the receipt when it arrives, so the
      // odd fields do meet the code that would read them.
      await pay(till, sold);
      expect((await till.put({ ...sold.receipt, ...odd })).status).toBe(200);
      expect(await till.get(sold.receipt._id)).toMatchObject({ documentNo: sold.receipt.documentNo, ...odd });
    },
  );

  it('keeps them, and costs corrected by hand, when a page writes its own copy', async () => {
    const till = await Till.open(await startServer());
    await till.put(lot('2026-01-02', 5));
    const sold = sale('2026-03-05T03:00:00.000Z', [3]);
    await till.put(sold.receipt);
    await pay(till, sold);

    const stored = await till.get<StoredReceipt & Stored>(sold.receipt._id);
    const line = await lineOf(till, sold);
    // This copy knows its lots and changes a cost from 70 to 65, which counts as a correction. The
    // next one is the till's first copy, with pending lines and no lots, and must wipe out neither
    // the lots nor the 65.
    await till.put({ ...stored, items: [{ ...line, useStocks: [{ ...line.useStocks![0]!, costPerUnit: 65 }] }] });
    await till.put({ ...sold.receipt, remark: 'page copy' });
    const inventoryUpdatedAt = stored.inventoryUpdatedAt;
    expect(await till.get(sold.receipt._id)).toMatchObject({ remark: 'page copy', inventoryUpdatedAt });
    expect(await lineOf(till, sold)).toMatchObject({
      stockStatus: 'done',
      useStocks: [{ quantity: 3, costPerUnit: 65 }],
    });
  });
});

it('covers a negative lot from other units, once for each request, and enters it on the stock card', async () => {
  const till = await Till.open(await startServer(), 3);
  const item: ItemRecord & Stored = { _id: medicine, units: [tablet, box] };
  // Three tablets are missing and only boxes of ten are in stock. One box is opened: 3 tablets
  // bring the shortage to 0 and 7 form a new lot, with the lot number and date of the box and a
  // cost of 70 / 10 = 7 each.
  const negative = lot('2026-03-01', -3, {
    unitId: 'u1',
    unitName: 'Tablet',
    negative: true,
    $updatedAt: '2026-03-01',
  });
  await till.put(item, negative, lot('2026-01-02', 2, { lotNo: 'A1' }));

  const first = await settle(till, [negative]);
  expect(first.data).toMatchObject([
    { unitName: 'Box', quantity: 1 },
    { _id: negative._id, quantity: 0 },
    { unitName: 'Tablet', unitId: 'u1', quantity: 7, lotNo: 'A1', costPerUnit: 7, date: '2026-01-02' },
  ]);
  // Opening a box changes the form of the goods and not their amount, so the two base quantities,
  // 10 and -10, cancel out.
  const movements = await till.find('inventory_movements');
  expect(
    movements
      .map(({ movementType, direction, unitName, quantity, baseQuantity }) => [
        movementType,
        direction,
        unitName,
        quantity,
        baseQuantity,
      ])
      .sort(),
  ).toEqual([
    ['adjustment_in', 'in', 'Tablet', 10, 10],
    ['adjustment_out', 'out', 'Box', -1, -10],
  ]);

  // The same request, held up on its way, finds goods missing anew: they are none of its business.
  await till.put({ ...negative, quantity: -9, $updatedAt: '2026-03-02' });
  // The answer still lists the three lots, but no further box is opened: that would add to the two
  // movements.
  expect((await settle(till, [negative])).data).toHaveLength(3);
  expect(await till.find('inventory_movements')).toHaveLength(2);
});

describe('drug registers', () => {
  // Follows each entry of the report list to the registers it names and joins their lines. The
  // time comes from the receipt's id: its last 24 characters are the ISO time, and leaving off the
  // final five gives 2026-03-05T03:00:00.
  const lines = async (till: Till) => {
    const lists = await till.find<{ name: string; reportType: string; timeFormat: string; list: string[] }>(
      'report_list',
    );
    const read = async (id: string) => (await till.get<{ items: FieldMap[] }>(id)).items;
    return Promise.all(
      lists.map(async ({ name, timeFormat, list }) => ({
        name,
        timeFormat,
        items: (await Promise.all(list.map(read))).flat().map(({ receipt, status, quantity, lotNo }) => ({
          ...{ time: (receipt as Stored)._id.slice(-24, -5), status, quantity, lotNo },
        })),
      })),
    );
  };

  it("hold each sale once, on the shop's day, whether the receipt came before or after the request", async () => {
    const till = await Till.open(await startServer(), 3);
    await till.put(lot('2026-01-02', 9, { lotNo: 'A1' }));
    // The line names report9 too, yet the lists below hold report11 alone: a sale makes no entry
    // in report9, which a later test fills from added goods.
    const late = sale('2026-03-05T03:00:00.000Z', [2], ['report9', 'report11']);
    // In the shop, seven hours ahead of UTC, this is already half past midnight on 1 March. The
    // sale thus belongs in the list for March, although its UTC date lies in February.
    const early = sale('2026-02-28T17:30:00.000Z', [1], ['report11']);
    expect((await pay(till, late)).generateFromReceipt).toEqual({ ok: true });
    // The request is accepted although its receipt is not stored yet, and the lines appear once
    // the receipt arrives.
    expect(await lines(till)).toEqual([]);
    await till.put(late.receipt, early.receipt);
    expect(await till.call('reports/generate/receipt', { ids: [early.receipt._id] })).toEqual({ ok: true });
    // An id that belongs to no receipt is answered with false, not with an error.
    expect(await till.call('reports/generate/receipt', { ids: ['items:1'] })).toEqual({ ok: false });

    // The late sale was settled and shows A1, the lot it drew from. The early one never was, so it
    // keeps the number seen at the till.
    const entry = { status: '', lotNo: 'A1' };
    expect(await lines(till)).toEqual([
      {
        name: 'ข.ย.11 มีนาคม 2026',
        timeFormat: '202603',
        items: [
          { ...entry, time: '2026-02-28T17:30:00', quantity: 1, lotNo: 'seen' },
          { ...entry, time: '2026-03-05T03:00:00', quantity: 2 },
        ],
      },
    ]);
    expect((await till.get<StoredReceipt>(late.receipt._id)).reportUpdatedAt).toBeTruthy();
  });

  it('hold a sale as soon as it is stored, and each lot’s share once anybody settles its goods', async () => {
    const till = await Till.open(await startServer());
    await till.put(lot('2026-01-02', 2, { lotNo: 'A' }), lot('2026-01-03', 3, { lotNo: 'B' }));
    const sold = sale('2026-03-05T03:00:00.000Z', [6], ['report10', 'report12']);
    // Writes each line as quantity and lot number, trimmed so that a line without a lot number is
    // the bare quantity.
    const shares = async () =>
      (await lines(till)).map(({ items }) => items.map(({ lotNo, quantity }) => `${quantity} ${lotNo}`.trim()));
    await till.put(sold.receipt);
    expect(await shares()).toEqual([['6 seen'], ['6']]);
    await settle(till, sold.pending);
    // The till's copy, which knows nothing of the lots, comes once more.
    await till.put(sold.receipt);
    // Of the 6 sold, 2 come from A, 3 from B and 1 from no lot, so report10 has three lines. The
    // line in report12 stays whole and names no lot, before and after.
    expect(await shares()).toEqual([['2 A', '3 B', '1'], ['6']]);
  });

  it('hold added goods without being asked, once, under the lot number typed at the adding', async () => {
    const till = await Till.open(await startServer(), 3);
    // The two lot numbers differ so that the test can tell which one is entered. An empty typed
    // number stays empty and does not fall back to the one of the document.
    const line = (quantity: number, lotNo: string) => ({
      _id: medicine,
      quantity,
      lotNo: 'document',
      stock: { lotNo },
      reports: ['report9'],
    });
    // Only the first and third lines can be entered: the second has no quantity, and the last two
    // are not readable as lines.
    const items = [line(5, 'A'), line(0, 'B'), line(2, ''), null, { reports: {} }];
    const received = { _id: 'goods_receipts:1', date: '2026-03-01T03:00:00.000Z', items };
    const entered = async () => (await till.find<{ items: FieldMap[] }>('reports')).flatMap(({ items }) => items);
    await till.put(received);
    expect(await entered()).toEqual([]);
    // Goods are entered once addedAt is set, and under that date, not under the earlier date of
    // the document.
    const added = { ...received, addedAt: '2026-03-05T03:00:00.000Z' };
    const both = [
      { date: added.addedAt, quantity: 5, lotNo: 'A' },
      { quantity: 2, lotNo: '' },
    ];
    await till.put(added);
    expect(await entered()).toMatchObject(both);
    await till.call('reports/generate/goods_receipt', { ids: [added._id] });
    await till.put(added);
    expect(await entered()).toMatchObject(both);
    // Deleting the goods receipt takes its lines out of the register, whereas a cancelled sale
    // keeps its lines with a mark.
    await till.commit({ collection: 'goods_receipts', key: '1', kind: 'delete', fields: {} });
    expect(await entered()).toEqual([]);
  });

  it('mark the lines of a cancelled receipt as deleted, until it is restored', async () => {
    const till = await Till.open(await startServer());
    const sold = sale('2026-03-05T03:00:00.000Z', [2, 1], ['report10']);
    await till.put(sold.receipt);
    await pay(till, sold);
    const states = async () => (await lines(till)).flatMap(({ items }) => items.map(({ status }) => status));
    // Both lines stay in the register and change only their status, which is why restoring the
    // receipt can clear the mark again.
    await till.put({ ...sold.receipt, status: 'canceled_and_return' });
    expect(await states()).toEqual(['deleted', 'deleted']);
    await till.put({ ...sold.receipt, status: 'paid' });
    expect(await states()).toEqual(['', '']);
  });
});

it('counts a receipt into the local day of the shop', async () => {
  const till = await Till.open(await startServer());
  // The times lie a millisecond to either side of the shop's midnight, at 17:00 UTC. Only the
  // middle two fall on 5 March there.
  const times = [
    '2026-03-04T16:59:59.999Z',
    '2026-03-04T17:00:00.000Z',
    '2026-03-05T16:59:59.999Z',
    '2026-03-05T17:00:00.000Z',
  ];
  await till.put(...times.map(time => sale(time, [1]).receipt));
  await till.put({
    ...sale('2026-03-05T01:00:00.000Z', [1]).receipt,
    branch: { _id: 'contacts:2' },
  });
  const ask = async (asked: string | null) =>
    (await till.call('dashboard/receipts', { start: '2026-03-05', end: '2026-03-05', branch: asked })).data;
  expect((await ask(branchId)).map(({ paidAt }) => paidAt)).toEqual(times.slice(1, 3));
  // Without a branch, the receipt of the other branch joins those two.
  expect(await ask(null)).toHaveLength(3);
  expect(
    (await till.send('POST', '/api/dashboard/receipts', { start: 'today', end: 'today', branch: null })).status,
  ).toBe(400);
});

it('confirms the sale histories that it is shown', async () => {
  const till = await Till.open(await startServer());
  await till.put({ _id: 'item_histories:1' }, { _id: 'item_histories:2' });
  // The second id has no record. It must neither fail the call nor bring a new record into being.
  await till.call('inventory/history', { branchId, itemHistoryIds: ['item_histories:1', 'item_histories:gone'] });
  expect(await till.find('item_histories', ['verifiedAt', '!=', null])).toMatchObject([{ _id: 'item_histories:1' }]);
});
