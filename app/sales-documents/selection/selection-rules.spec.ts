/*
 * Pins the messages of both selection checks and, through inputs with more than one fault, the
 * order in which the checks run.
 */
import { expect, it } from 'vitest';
import { deliveryComplaint, mergeComplaint } from './selection-rules';

const someone = { _id: 'contacts:a' };
const parties = { from: someone, fromContact: someone, to: { _id: 'customers:a' }, toContact: someone };
/**
 * Numbers run from N0, and the extra fields are spread last, so they override the customer, the
 * lines or the number of each note.
 */
const notes = (count: number, fields: object = {}) =>
  Array.from({ length: count }, (_, index) => ({ documentNo: `N${index}`, to: parties.to, items: [1], ...fields }));

// The "no issuer" row also has 21 notes, so it proves that the issuer is checked before the limit.
// Five and six empty notes sit on either side of the switch from listing numbers to counting them.
it.each([
  ['twenty', notes(20), someone, undefined],
  ['none', [], undefined, 'โปรดเลือกใบส่งสินค้าเพื่อจัดส่งสินค้า'],
  ['no issuer', notes(21), {}, 'โปรดระบุข้อมูลผู้ออกเอกสาร'],
  ['one too many', notes(21), someone, 'สามารถจัดส่งสินค้าจากใบส่งสินค้าได้สูงสุด 20 รายการ'],
  ['five without lines', notes(5, { items: [] }), someone, 'ไม่พบรายการสินค้าในใบส่งสินค้า N0,N1,N2,N3,N4'],
  ['six without lines', notes(6, { items: [] }), someone, 'ไม่พบรายการสินค้าในใบส่งสินค้า 6 รายการ'],
])('a batch of delivery notes: %s', (_, selected, from, complaint) => {
  expect(deliveryComplaint(selected, from)).toBe(complaint);
});

// The customer is judged on the first note, so a later note without one is reported as a mismatch.
// The last row lacks three parties, yet only the first of them in order is named.
it.each([
  ['one', notes(1), parties, undefined],
  ['twenty', notes(20), parties, undefined],
  ['one too many', notes(21), parties, { key: 'max' }],
  ['no customer', notes(2, { to: {} }), parties, { key: 'unknown_customer', value: 'N0' }],
  [
    'a later one without',
    [...notes(1), ...notes(1, { to: {}, documentNo: 'X' })],
    parties,
    { key: 'match_customer', value: 'X' },
  ],
  ["the customer's person is asked for first", notes(1), { to: parties.to }, { key: 'invalid_to_contact' }],
])('a merge of billing notes: %s', (_, selected, held, complaint) => {
  expect(mergeComplaint(selected, held)).toEqual(complaint);
});
