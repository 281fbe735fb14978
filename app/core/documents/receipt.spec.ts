/*
 * Exercises a receipt from payment to storage: change and dates, the stored record, pending lots,
 * prices by customer type, sums over documents, the cached list of open receipts, and reading both
 * copies. receiptOf builds a sale of two boxes per item, on which many tests pay, archive or
 * generate lots. The clock stands still at NOW, so times and the ids made from them can be
 * compared exactly. The cache tests run on an in-memory IndexedDB, opened under a new name for
 * each test.
 */
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { StoredReceipt, StoredReceiptLine } from '../../../contracts/rules';
import { CacheStore } from '../database/cache-store';
import { fillModel } from '../records';
import type { OpenReceiptList } from './open-receipts';
import { PosItem } from './pos-item';
import { Receipt } from './receipt';

const NOW = '2026-05-03T03:04:05.678Z';
const BRANCH = { _id: 'contacts:profile', name: 'ร้านค้า' };
const box = { _id: 'item_units:box', name: 'BX', contains: 10, barcodes: ['123', '456'] };

// Only Date is faked. The timers stay real because fake-indexeddb needs them to finish its
// requests.
beforeEach(() => void vi.useFakeTimers({ now: new Date(NOW), toFake: ['Date'] }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * The given fields come last, so they replace the defaults; a test can even blank the _id.
 */
const paracetamol = (fields: object = {}) =>
  fillModel(new PosItem(), { _id: 'items:1', displayName: 'Paracetamol 500', pricePerUnit: 107, ...fields });

/**
 * Branch, sender and user are set because the stored record, the lots and the cache key are
 * checked against them. With the default price a single item comes to 2 × 107 = 214.
 */
function receiptOf(...items: PosItem[]): Receipt {
  const receipt = new Receipt();
  receipt.setBranch(BRANCH);
  receipt.setFrom(BRANCH);
  receipt.setUser({ _id: 'contacts:owner', name: 'เจ้าของร้าน' });
  for (const item of items) receipt.addItem(item, 2, { unit: box }, true);
  receipt.calculate();
  return receipt;
}

describe('paying', () => {
  it('splits the payment over the channels and gives change', () => {
    // Two at 240.125 make 480.25, so the change has to keep its satang.
    const receipt = receiptOf(paracetamol({ pricePerUnit: 240.125 }));
    // The cash arrives as a string from the input field, and the receipt must hold it as the
    // number 500.
    receipt.pay('500' as unknown as number, { cash: 450, qrcode: 50 }, true); // as typed
    // NOW is 10:04 on 3 May in Thailand, seven hours ahead of UTC, so the day began at 17:00 UTC
    // on 2 May.
    expect(receipt).toMatchObject({
      cash: 500,
      paymentChannel: { cash: 450, credit: 0, qrcode: 50, halfHalf: 0 },
      change: 19.75, // 500 − 480.25
      isPromptpayQRWithGrandTotal: true,
      status: 'paid',
      paidAt: NOW,
      date: '2026-05-02T17:00:00.000Z', // midnight in Thailand
    });
  });

  it('dates a late receipt back', () => {
    const receipt = receiptOf(paracetamol());
    // 18:00 UTC on 30 April is already 01:00 on 1 May in Thailand. The date is therefore the start
    // of 1 May, which is 17:00 UTC on 30 April.
    receipt.pay(300, { cash: 300 }, false, { paidAt: new Date('2026-04-30T18:00:00.000Z') });
    expect(receipt).toMatchObject({ paidAt: '2026-04-30T18:00:00.000Z', date: '2026-04-30T17:00:00.000Z' });
  });

  it('keeps what was given for a sale of 0 baht', () => {
    const nothing = { cash: 0, credit: 0, qrcode: 0, halfHalf: 0 };
    const receipt = new Receipt();
    // Amounts of 0 that were given must stay an object; only a call without the argument leaves
    // ''.
    receipt.pay(0, nothing);
    expect(receipt.paymentChannel).toEqual(nothing);
    receipt.pay(0);
    expect(receipt.paymentChannel).toBe('');
  });
});

describe('the stored receipt', () => {
  const stored = (receipt: Receipt) => receipt.archive('receipts:contacts:profile:time');

  it('holds a walk-in sale', async () => {
    // beforeBed is not among the keys that storedContent writes, so it must vanish, while the dose
    // '1' must stay as typed.
    const receipt = receiptOf(paracetamol({ content: { beforeBed: true, numLunch: '1' } }));
    receipt.documentNo = '260503-ABCDEFGH';
    receipt.pay(214, { cash: 214 });
    const record = await stored(receipt);
    // The spreads only group the expected fields. reportUpdatedAt equals archivedAt because no
    // line belongs to a sale register.
    expect(record).toMatchObject({
      ...{ _id: 'receipts:contacts:profile:time', type: 'receipt', itemType: 'item', status: 'paid' },
      ...{ archivedAt: NOW, reportUpdatedAt: NOW, inventoryUpdatedAt: '', grandTotal: 214 },
      ...{ from: BRANCH, branch: BRANCH, user: { _id: 'contacts:owner', name: 'เจ้าของร้าน' } },
      keywords: '260503-abcdefgh:paracetamol 500:123:456',
    });
    // toMatchObject ignores extra keys, so the absence of empty fields needs its own check.
    for (const field of ['to', 'shipTo', 'refNo', 'billingNote', '_grandTotal'])
      expect(record).not.toHaveProperty(field);
    const [line] = record.items as StoredReceiptLine[];
    expect(line).toMatchObject({ name: 'Paracetamol 500', quantity: 2, pricePerUnit: 107, discountPrice: null });
    expect(line.content).toMatchObject({ numLunch: '1', numDinner: '', beforeMeals: false });
    expect(line.content).not.toHaveProperty('beforeBed');
  });

  it('names the buyer, and waits for the drug register', async () => {
    // The report puts the line into a sale register, which leaves reportUpdatedAt empty; the price
    // of 0 must be stored as null.
    const receipt = receiptOf(paracetamol({ reports: ['report11'], pricePerUnit: 0 }));
    receipt.setTo({ _id: 'customers:1', name: 'Somchai' });
    const record = await stored(receipt);
    expect(record.to).toEqual({ _id: 'customers:1', name: 'Somchai' });
    // Somchai has no phone, email or tax id, and these gaps must not leave extra colons between
    // his name and the product.
    expect(record.keywords).toContain('somchai:paracetamol 500');
    expect(record.reportUpdatedAt).toBe('');
    expect((record.items as StoredReceiptLine[])[0].pricePerUnit).toBeNull();
  });

  it('is refused without lines, and when the database refuses it', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    await expect(stored(receiptOf())).rejects.toMatchObject({ type: 'item_not_found', data: { type: 'receipt' } });
    const conflict = Object.assign(new Error('conflict'), { status: 409 });
    const database = { add: () => Promise.reject(conflict) };
    // The very error of the database must come through, not a copy or a wrapper, so that its
    // status can still be read.
    await expect(receiptOf(paracetamol()).archive(null, database)).rejects.toBe(conflict);
  });
});

describe('the stock that a sale takes', () => {
  it('gives each line a lot of its own, even two lines of one product and unit', async () => {
    // Three prices compete here: 107 on the line, 120 on the lot and 900 for a carton. The sale is
    // in boxes, so 900 must not show up.
    const lotted = paracetamol({
      stock: undefined,
      stocks: [{ _id: 'lot', quantity: 9, lotNo: 'L1', pricePerUnit: 120 }],
      prices: [{ unitName: 'CARTON', isDefault: true, pricePerUnit: 900 }], // of another unit
    });
    // The third item has no _id, so it gets no lot, and its stored line has an empty stocks list.
    const receipt = receiptOf(lotted, lotted, paracetamol({ _id: '' }));
    // The stock sum is a string here and must come out as the number 5. The first line's unit has
    // no sum, which gives null.
    receipt.items[1].unit = { ...box, sumQuantity: '5' as never };
    const lots = receipt.generatePendingStocks('receipts:1');
    // Product, branch, unit and time make up the id. Both lines agree in all of these, so the
    // second moves on by a millisecond, from 678 to 679; otherwise the two lots would share one
    // id.
    const id = 'inventory_stocks:pending:items:1:contacts:profile:item_units:box:2026-05-03T03:04:05.';
    expect(lots.map(({ _id }) => _id)).toEqual([`${id}678Z`, `${id}679Z`]);
    // The quantity is negative because the lot takes goods out. The price sold at and the lot's
    // own price are kept side by side.
    expect(lots[0]).toMatchObject({
      ...{ stockType: 'pending', quantity: -2, lotNo: 'L1', pricePerUnit: 107, defaultPricePerUnit: 120 },
      ...{ receipt: { _id: 'receipts:1' }, sumInStock: null, $syncedAt: NOW, _deleted: false },
      user: { _id: 'contacts:owner', name: 'เจ้าของร้าน' },
    });
    expect(lots[1].sumInStock).toBe(5);

    // A second run must replace the lots of the first: each line with a product still has one, not
    // two.
    receipt.generatePendingStocks('receipts:1');
    const { items } = await receipt.archive('receipts:1');
    expect((items as StoredReceiptLine[]).map(({ stocks }) => stocks.length)).toEqual([1, 1, 0]);
    expect((items as StoredReceiptLine[])[0].stocks[0]).not.toHaveProperty('$syncedAt');
  });
});

describe('prices of customer types', () => {
  const prices = [
    { unitName: 'BX', customerType: 'irregular_customer', pricePerUnit: 100, isDefault: true },
    { unitName: 'BX', customerType: 'wholesale_customer', customerTypeText: 'ขายส่ง', pricePerUnit: 80 },
  ];

  it('follow the buyer, and go back to the price on the lot', () => {
    const stockPrice = { name: 'L1', customerType: 'stock_price', pricePerUnit: 110 };
    const receipt = new Receipt();
    // The line starts at the price printed on the lot, which differs from both prices in the list
    // and must not count as a mismatch.
    receipt.addItem(paracetamol({ prices }), 1, { unit: box, price: stockPrice, pos: stockPrice });
    expect(receipt.isNotMatchItemPricesAndCustomerType()).toBe(false);

    // Naming a new buyer only reports the mismatch; the line's price changes with the call after
    // it.
    receipt.setTo({ customerType: 'wholesale_customer' });
    expect(receipt.isNotMatchItemPricesAndCustomerType()).toBe(true);
    receipt.updateSelectedItemPricesByCustomerType('wholesale_customer', true, 0);
    expect(receipt.items[0]).toMatchObject({ pricePerUnit: 80, pos: { name: 'ขายส่ง', isNotDefault: true } });
    expect(receipt.isNotMatchItemPricesAndCustomerType()).toBe(false);

    // An empty type brings back the lot's 110, not the 100 of the list's default entry.
    receipt.updateSelectedItemPricesByCustomerType('');
    expect(receipt.items[0]).toMatchObject({ pricePerUnit: 110, pos: stockPrice });
  });

  it('leave a discount its percentage, so that it is never more than the price', () => {
    const receipt = new Receipt();
    // At 90 percent the discount on the new price of 80 is 72, which leaves 8. The old amount of
    // 90 would exceed the price.
    const line = paracetamol({ prices, pricePerUnit: 100, discountPercent: 90, discountPrice: 90 });
    receipt.addItem(line, 1, { unit: box });
    receipt.updateSelectedItemPricesByCustomerType('wholesale_customer');
    receipt.calculate();
    expect(receipt.items[0]).toMatchObject({ discountPercent: 90, discountPrice: 72, total: 8 });
  });

  it('are those of the line’s own unit', () => {
    const wholesale = { customerType: 'wholesale_customer' };
    // The tablet price comes first on purpose: a search by customer type alone would pick 9
    // instead of 80.
    const ofUnits = [
      { ...wholesale, unitId: 'item_units:tablet', unitName: 'TAB', pricePerUnit: 9 },
      { ...wholesale, unitId: box._id, unitName: box.name, pricePerUnit: 80 },
    ];
    const receipt = new Receipt();
    receipt.addItem(paracetamol({ prices: ofUnits }), 1, { unit: box });
    receipt.updateSelectedItemPricesByCustomerType('wholesale_customer');
    expect(receipt.items[0].pricePerUnit).toBe(80);
  });

  it('stay as they are when there is none for the type', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const receipt = new Receipt();
    receipt.addItem(paracetamol({ prices }), 1, { unit: box });
    // With no price for this type the line keeps its 107 and doesn't fall back to the default
    // entry of 100.
    receipt.updateSelectedItemPricesByCustomerType('grab');
    expect(receipt.items[0].pricePerUnit).toBe(107);
  });
});

it('adds up the documents of a receipt over documents', () => {
  const receipt = new Receipt('document');
  receipt.setBillPrices([{ slug: 'discount' }, { slug: 'vat7' }]);
  // The numbers fit together: the discount of 10.70 holds 7 percent VAT, so it is 10 net, and 100
  // − 10 + 6.30 = 96.30.
  const note = {
    _id: 'delivery_notes:1',
    hasVAT: true,
    includeVAT: true,
    subtotal: 100,
    grandTotal: 96.3,
    to: { name: 'no id' },
  };
  receipt.documents = [
    {
      ...note,
      quantity: 3,
      billPrices: [
        { slug: 'discount', price: -10.7 },
        { slug: 'vat7', price: 6.3 },
      ],
    },
    { quantity: 1, subtotal: 50, grandTotal: 40, billPrices: [{ slug: 'discount', price: -10 }] },
  ];
  receipt.calculate();
  expect(receipt).toMatchObject({ subtotal: 150, materialTotal: 150, vat: 6.3 });
  // The two grand totals add up, 96.3 + 40. Decimal fractions aren't exact in floating point,
  // hence the tolerance.
  expect(receipt.grandTotal).toBeCloseTo(136.3, 8);
  expect(receipt.billPrices[0].price).toBeCloseTo(-10, 8); // −10.70 / 1.07; the second note charges no VAT
  // A document counts as one line whatever its own quantity, here 3, and a buyer without an _id is
  // stored as null.
  expect(receipt.getItemData()[0]).toMatchObject({ quantity: 1, vat: 6.3, discountPrice: -10.7, to: null, items: [] });
});

describe('open receipts', () => {
  // The key ends with the branch id and the user id that receiptOf sets; a change there must be
  // made here too.
  const key = 'pos:receipts:contacts:profile:contacts:owner';
  const list = async () => (await CacheStore.getCacheData<OpenReceiptList>(key))?.data.list;

  // A random name gives each test an empty cache of its own.
  beforeEach(() => CacheStore.initial(crypto.randomUUID()));
  afterEach(() => CacheStore.removeCacheInstance());

  function openReceipt(index: number): Receipt {
    const receipt = receiptOf(paracetamol());
    receipt.index = index;
    receipt.updateFrontReceiptStoreId();
    return receipt;
  }

  it('are kept by their id and removed by their slot', async () => {
    const [first, second] = [openReceipt(0), openReceipt(3)];
    // The updates overlap, and the first receipt is written twice. Both receipts must survive,
    // with a single entry for the first.
    await Promise.all([first, second, first].map(receipt => receipt.updateFrontReceiptStore()));
    const kept = await list();
    expect(kept?.map(({ _id, index }) => [_id, index])).toEqual([
      [first._id, 0],
      [second._id, 3],
    ]);
    expect(kept?.[0].items).toMatchObject([{ _id: 'items:1', quantity: 2 }]);
    // This is a new receipt in slot 3, not the second one itself, so the slot decides what is
    // removed.
    expect(await openReceipt(3).removeFrontReceiptStore()).toBe(true);
    expect((await list())?.map(({ index }) => index)).toEqual([0]);
  });

  it('are not overwritten when they could not be read', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    await openReceipt(0).updateFrontReceiptStore();
    // Only the next read fails; the list read at the end comes from the real cache again.
    vi.spyOn(CacheStore, 'getCacheData').mockRejectedValueOnce(new Error('disk'));
    expect(await openReceipt(1).updateFrontReceiptStore()).toBe(false);
    expect(await list()).toHaveLength(1);
  });

  it('never reach the next account', async () => {
    // Deliberately not awaited: the update is still under way when the cache is closed and the
    // next account's is opened. It must give up with false and leave the new cache without a list.
    const kept = openReceipt(0).updateFrontReceiptStore();
    CacheStore.removeCacheInstance();
    CacheStore.initial(crypto.randomUUID());
    expect(await kept).toBe(false);
    expect(await list()).toBeUndefined();
  });
});

describe('both copies of a stored receipt', () => {
  const record = { _id: 'receipts:contacts:profile:t', status: 'paid' } as StoredReceipt;
  const receipt = fillModel(new Receipt(), { _id: record._id });
  // A 404 from the local database means that this computer has no copy, which gives local: null
  // and no error.
  const missing = { one: () => Promise.reject(Object.assign(new Error('missing'), { status: 404 })) };

  it('are read by their own keys', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const getDataOnCloud = vi.fn().mockResolvedValue(record);
    expect(await receipt.getReceiptDat(missing, { getDataOnCloud })).toEqual({ cloud: record, local: null });
    // The cloud takes the collection and the key apart, so the key goes without its "receipts:"
    // prefix.
    expect(getDataOnCloud).toHaveBeenCalledWith('receipts', 'contacts:profile:t');
    // Unlike a missing local copy, a cloud that can't be reached rejects the whole read.
    await expect(
      receipt.getReceiptDat(missing, { getDataOnCloud: () => Promise.reject(new Error('off')) }),
    ).rejects.toThrow();
  });
});
