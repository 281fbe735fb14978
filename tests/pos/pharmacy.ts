/*
 * Supplies the stock, the two buyers and the call blockers that the counter tests share.
 * stockPharmacy turns short product descriptions into records, writes them with the caller's
 * extras and reloads the page. refuseCalls and holdCalls replace WebSocket.send inside the page,
 * so they act on its traffic from then on and are gone after a reload.
 */
import type { Till } from '../support/till';
import { shelfProduct } from './shelf';

/**
 * Two units of one product: the box holds ten strips and has its own barcode and price.
 */
export const AMOXICILLIN = { strip: '8850000001014', box: '8850000001021' };
export const PARACETAMOL = '8850000001038';
/** Entered in a drug register. */
export const TRAMADOL = '8850000001045';
/** Free of VAT, with two left. */
export const MILK = '8850000001052';
/** Borne by two products. */
export const TWINS = '8850000001069';

export const ALLERGIC = 'สมพร วงศ์สุวรรณ';
export const WHOLESALER = 'คลินิกหมอวิชัย';

/**
 * Without a wholesale price the key is left out altogether, not set to undefined.
 */
const price = (irregular_customer: number, wholesale_customer?: number) => ({
  irregular_customer,
  ...(wholesale_customer && { wholesale_customer }),
});

function product(name: string, fields: object, ...units: Parameters<typeof shelfProduct>[2]) {
  // The key is the first word in lower case, so "Paracetamol 500 mg" becomes paracetamol. Two
  // products that start with the same word would collide.
  const [item, ...others] = shelfProduct(name.split(' ')[0].toLowerCase(), name, units);
  // The extra fields go on the first record only, which has to be the item itself; the others pass
  // through unchanged.
  return [{ ...item, ...fields }, ...others];
}

/** A few products, which come first among the tiles, and two customers. The main branch takes the settings. */
export async function stockPharmacy(till: Till, settings: object = {}, ...more: { _id: string }[]): Promise<Till> {
  const lots = (quantity: number) => [{ quantity, expiredDate: '2031-03-12T05:00:00.000Z' }];
  const records = [
    ...product(
      'Amoxicillin 500 mg',
      { commonName: 'Amoxicillin', dosageUnitName: 'แคปซูล', content: { dosage: 1, times: 3 } },
      { name: 'แผง', barcode: AMOXICILLIN.strip, sold: price(45, 38.35), lots: lots(86) },
      { name: 'กล่อง', contains: 10, barcode: AMOXICILLIN.box, sold: price(400, 350), lots: lots(5) },
    ),
    ...product(
      'Paracetamol 500 mg',
      { commonName: 'Paracetamol' },
      { name: 'แผง', barcode: PARACETAMOL, sold: price(15, 12), lots: lots(100) },
    ),
    ...product(
      'Tramadol 50 mg',
      { commonName: 'Tramadol', reports: ['report9', 'report11'] },
      { name: 'แผง', barcode: TRAMADOL, sold: price(60), lots: lots(20) },
    ),
    ...product('Milk 200 ml', { vatType: 'vat0' }, { name: 'กล่อง', barcode: MILK, sold: price(13), lots: lots(2) }),
    ...product('Wipes', {}, { name: 'ห่อ', barcode: TWINS, sold: price(20) }),
    ...product('Zinc', {}, { name: 'ขวด', barcode: TWINS, sold: price(90), costPerUnit: 95 }),
    { _id: 'customers:1', type: 'customer', name: ALLERGIC, remark: 'ขอถุงกระดาษ' },
    {
      _id: 'drug_allergies:customers:1:amoxicillin',
      type: 'drug_allergy',
      keyword: 'amoxicillin',
      name: 'Amoxicillin',
    },
    { _id: 'customers:2', type: 'customer', name: WHOLESALER, customerType: 'wholesale_customer' },
    { _id: 'contacts:profile', ...settings },
  ];
  // The extras are written in the same call and before the reload, so print settings or further
  // products are there when the page starts.
  await till.write<{ _id: string }>(...records, ...more);
  await till.reload();
  return till;
}

/** From now on the host refuses the page's calls that hold all these words; with none it answers again. */
export function refuseCalls(till: Till, ...words: string[]): Promise<void> {
  return till.page.evaluate(words => {
    const socket = WebSocket.prototype as WebSocket & { plainSend?: WebSocket['send'] };
    // The untouched send is kept on the prototype the first time. Later calls wrap that one again,
    // so refusals replace each other and don't pile up.
    const send = (socket.plainSend ??= socket.send);
    socket.send = function (data) {
      // With no words the length is 0 and everything passes. With several, a call must hold them
      // all.
      const isRefused = typeof data === 'string' && words.length && words.every(word => data.includes(word));
      // Only the method is swapped, so the host still gets a well-formed call, but one it can't
      // carry out.
      send.call(this, isRefused ? JSON.stringify({ ...JSON.parse(data), method: 'broken' }) : data);
    };
  }, words);
}

/** The page's calls that hold this word wait, until the function that is given back lets them go. */
export async function holdCalls(till: Till, word: string): Promise<() => Promise<void>> {
  const release = await till.page.evaluateHandle(word => {
    const { send } = WebSocket.prototype;
    const held: (() => void)[] = [];
    WebSocket.prototype.send = function (data) {
      // The arrow function keeps the socket and the data, so the call can go out later on the same
      // connection.
      if (typeof data === 'string' && data.includes(word)) held.push(() => send.call(this, data));
      else send.call(this, data);
    };
    // Puts send back first and then lets the held calls go in the order they came. Release before
    // wrapping send again, because this restores the send that was found when the hold began.
    return () => {
      WebSocket.prototype.send = send;
      for (const call of held) call();
    };
  }, word);
  return () => release.evaluate(release => release());
}
