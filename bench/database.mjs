// The local database with a full shop, alone and against a ready-made document database on the same records.
import PouchDB from 'pouchdb';
import path from 'node:path';
import { makeShop, numbers, receipt } from './lib/shop.mjs';
import { load, ms, temporaryFolder, time, usual } from './lib/tools.mjs';

const SEARCHES = ['p', 'พ', 'am', 'วิ', 'para', 'พาราเซ', 'cet 50', 'siam', 'สยาม', 'ทะลาย', '8850000012', 'xyz'];
const FIELDS = ['name', 'commonName', 'shortName', 'displayName', 'barcodes', 'keywords'];

export default async function measure(row) {
  const { AccountDatabase } = await load('host/database/account-database.ts');
  const shop = makeShop();
  const within = (what, limit, took) => row(what, `95 % within ${limit} ms`, ms(took), took <= limit);

  const folder = temporaryFolder();
  const db = new AccountDatabase(folder, true);
  const wrote = await time(() => {
    for (const docs of Object.values(shop)) db.write(docs);
  });
  const count = Object.values(shop).reduce((sum, docs) => sum + docs.length, 0);
  row(`write the whole shop, ${count.toLocaleString('en')} records`, '–', ms(wrote));

  // The database answers in JSON text, so the parsing that a caller needs is part of the time
  // here.
  const search = text => JSON.parse(db.find({ fields: FIELDS, text, collection: 'items', limit: 32 }));
  within(
    'search 10,000 products, Thai and English',
    50,
    await usual(600, run => search(SEARCHES[run % SEARCHES.length])),
  );
  // Steps through the products by a prime, so that neighbouring runs ask for distant records: 0,
  // 7919, 5838 and so on. No product comes twice within 10,000 runs.
  const barcode = run => `item:${shop.items[(run * 7919) % shop.items.length].barcodes[0]}`;
  const scan = run => {
    const [{ doc }] = JSON.parse(db.query('item_barcodes', { keys: [barcode(run)], include_docs: true })).rows;
    // The ids of prices and lots begin with the product's own id, so two prefixes fetch them all
    // in one call.
    const prefixes = [`item_prices:${doc._id}:`, `inventory_stocks:${doc._id}:`];
    return JSON.parse(db.allDocs({ prefixes, include_docs: true }));
  };
  within('a scanned product with its prices and lots', 50, await usual(2000, scan));
  // Each page starts at the last key of the one before, and `skip: 1` passes over the row already
  // seen. When no row comes back, the next page begins at `item:` again.
  let startkey = 'item:';
  const page = () => {
    const { rows } = JSON.parse(db.query('item_name_index2', { startkey, skip: 1, limit: 32 }));
    startkey = rows.at(-1)?.key ?? 'item:';
  };
  within('next 32 products by name', 50, await usual(1000, page));

  const next = numbers(2);
  const pick = list => list[Math.floor(next() * list.length)];
  // Numbered from 50,000, beyond the shop's 20,000 receipts: the id comes from the index, so none
  // of these overwrites an existing receipt.
  const sales = Array.from({ length: 1000 }, (_, index) => receipt(50_000 + index, shop.items, pick, next));
  // A sale goes down in one write with a pending stock record and an outbox entry for each line:
  // two pieces sold give a pending quantity of -2. The line's place is in both keys, so a product
  // that stands twice in a receipt keeps two records.
  const sell = run => {
    const { _id, items } = sales[run];
    const pending = items.map((line, place) => ({
      _id: `inventory_stocks:pending:${_id}:${place}`,
      quantity: -line.quantity,
    }));
    const cloud = items.map(({ quantity }, place) => ({
      collection: 'item_histories',
      key: `${_id}:${place}`,
      kind: 'set',
      fields: { quantity },
    }));
    db.write([sales[run], ...pending], { sync: true, atomic: true, cloud });
  };
  within('a paid sale on disk, with its lots and outbox', 50, await usual(sales.length, sell));
  db.close();

  const { rowsOf } = await load('contracts/database.ts');
  await compare(row, AccountDatabase, rowsOf, shop.prices);
}

async function compare(row, AccountDatabase, rowsOf, records) {
  // PouchDB gets this function as text and supplies `emit` itself, so it can't use any variable
  // from around it. It must give the same key as `keys` below, or the two views differ.
  const map = doc => {
    if (doc.type === 'item_price') emit(doc.itemId + ':' + doc.customerType);
  };
  const ids = Array.from({ length: 500 }, (_, index) => records[(index * 7919) % records.length]._id);
  const fresh = ids.map((_, index) => ({ _id: `extra:${index}`, type: 'extra' }));

  const folder = temporaryFolder();
  const keys = doc => (doc.type === 'item_price' ? [`${doc.itemId}:${doc.customerType}`] : []);
  let db = new AccountDatabase(folder, true, { prices: { version: 1, keys } });
  // The steps run in the order of the properties: `read` and `one` need the records that `write`
  // has stored.
  const ours = {
    write: await time(() => db.write(records)),
    read: await time(() => rowsOf(JSON.parse(db.allDocs({ include_docs: true })))),
    one: await time(() => ids.forEach(id => JSON.parse(db.get(id)))),
    save: await time(() => fresh.forEach(doc => db.write([doc]))),
  };
  db.close();
  // The same folder with a new version of the view: opening and first query are timed together, so
  // the build counts whichever of them does it.
  ours.view = await time(() => {
    db = new AccountDatabase(folder, true, { prices: { version: 2, keys } });
    db.query('prices', { limit: 1 });
  });
  db.close();

  const pouch = new PouchDB(path.join(temporaryFolder(), 'pouch'), { revs_limit: 1, auto_compaction: true });
  const theirs = {
    // All at once would take it thirty times as long.
    write: await time(async () => {
      for (let start = 0; start < records.length; start += 1000)
        await pouch.bulkDocs(records.slice(start, start + 1000));
    }),
    read: await time(() => pouch.allDocs({ include_docs: true })),
    one: await time(async () => {
      for (const id of ids) await pouch.get(id);
    }),
    save: await time(async () => {
      for (const doc of fresh) await pouch.put(doc);
    }),
    view: await time(async () => {
      // Storing the design document builds nothing yet; the first query does, and waits for it.
      await pouch.put({ _id: '_design/prices', views: { prices: { map: map.toString() } } });
      await pouch.query('prices', { limit: 1 });
    }),
  };
  await pouch.close();

  const total = records.length.toLocaleString('en');
  // The ratio is their time over ours: 1,500 ms against 100 ms gives 15.0 × and passes a demand of
  // 10.
  const against = (what, work, times) => {
    const ratio = theirs[work] / ours[work];
    row(
      what,
      `${times} × faster than PouchDB`,
      `${ms(ours[work])} : ${ms(theirs[work])} = ${ratio.toFixed(1)} ×`,
      ratio >= times,
    );
  };
  row(`write ${total} prices`, '–', `${ms(ours.write)}; PouchDB, its view still to be built: ${ms(theirs.write)}`);
  // A view is kept with every write here, and built at the first question there.
  ours.listed = ours.write;
  theirs.listed = theirs.write + theirs.view;
  against('the same until they can be listed by a view', 'listed', 10);
  against('build that view anew', 'view', 10);
  against(`read ${total} prices`, 'read', 5);
  against('read 500 records one by one', 'one', 5);
  row(
    'write 500 records one by one',
    'each on disk when confirmed',
    `${ms(ours.save)}; PouchDB, not waiting for the disk: ${ms(theirs.save)}`,
  );
}
