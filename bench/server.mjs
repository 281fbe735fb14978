// A shop's receipts of a year on the server, searched as the receipts list does it.
import { load, ms, temporaryFolder, usual } from './lib/tools.mjs';

const RECEIPTS = 100_000;
const PORTION = 5_000;

export default async function measure(row) {
  const { createCloudServer } = await load('cloud/server.ts');
  const server = await createCloudServer({ dataFolder: temporaryFolder() });
  // A refused request throws with the route and the server's words, so that a quick refusal can't
  // pass for a quick answer. Only the sign-up goes without a token, as it is what brings one.
  const post = async (route, body, token = '') => {
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` };
    const answer = await fetch(server.address + route, { method: 'POST', headers, body: JSON.stringify(body) });
    if (!answer.ok) throw new Error(`${route}: ${await answer.text()}`);
    return answer.json();
  };
  const { idToken } = await post('/accounts/sign-up', { email: 'owner@shop.example', password: 'secret-1' });
  // Fills the server with 20 commits of 5,000 receipts, one after the other, each under an id made
  // from its first number.
  for (let first = 0; first < RECEIPTS; first += PORTION) {
    const receipts = Array.from({ length: PORTION }, (_, n) => receipt(first + n));
    const writes = receipts.map(fields => ({ collection: 'receipts', key: fields.paidAt, kind: 'set', fields }));
    await post('/documents/commit', { id: `from ${first}`, writes }, idToken);
  }

  // The newest ones, which the search comes to last.
  const time = await usual(20, async run => {
    // Each run looks for another receipt, from number 99,999 down to 99,980, so that no search
    // repeats the one before.
    const { documentNo } = receipt(RECEIPTS - 1 - run);
    const where = [
      ['_deleted', '==', false],
      ['documentNo', 'contains', documentNo],
    ];
    const query = { collection: 'receipts', where, orderBy: [['paidAt', 'asc']], limit: 12 };
    const { documents } = await post('/documents/query', query, idToken);
    // The search only counts if it finds the right receipt; an empty or wrong answer ends the
    // bench instead of giving a good time.
    if (documents[0]?.data.documentNo !== documentNo) throw new Error(`The receipt ${documentNo} was not found.`);
  });
  // With 20 runs the time is the 19th when sorted, so a single slow run doesn't decide the row.
  row(`a receipt by its number among ${RECEIPTS.toLocaleString('en')}`, '500 ms', ms(time), time <= 500);
  await server.close();
}

/**
 * Depends on nothing but the number. The search can therefore work out the document number of a
 * stored receipt again, without keeping 100,000 of them.
 */
function receipt(number) {
  // One receipt every five minutes, 288 a day, so that 100,000 fill about 347 days of 2025. The
  // times rise with the number and don't repeat, which lets them serve as keys.
  const paidAt = new Date(Date.UTC(2025, 0, 1) + number * 300_000).toISOString();
  // The UTC day without its century; receipt 99,999 falls on 251214 and gets the number
  // 251214-XXXX255R, its index in base 36 filled up with X.
  const day = paidAt.slice(2, 10).replaceAll('-', '');
  // Three neighbouring products for a receipt, in quantities of 1, 2 and 3; receipt 1 has items 7,
  // 8 and 9. The remainder brings the products round again after 10,000.
  const line = place => ({
    _id: `items:${(number * 7 + place) % 10_000}`,
    displayName: 'พาราเซตามอล Paracetamol 500 mg',
    unit: { _id: 'item_units:strip', name: 'แผง', contains: 10 },
    quantity: 1 + place,
    pricePerUnit: 25,
    useStocks: [{ lotNo: 'L2501', quantity: 1 + place, costPerUnit: 18, expiredDate: '2027-01-01T00:00:00.000Z' }],
  });
  return {
    _id: `receipts:${paidAt}`,
    documentNo: `${day}-${number.toString(36).toUpperCase().padStart(8, 'X')}`,
    status: 'paid',
    paidAt,
    branch: { _id: 'contacts:profile', name: 'ร้านยา' },
    items: [0, 1, 2].map(line),
  };
}
