/*
 * Plays sequences of messages from `NO_SALE` and checks the state they leave: the lines, the
 * amount of a line, and what remains after a payment.
 */
import { expect, it } from 'vitest';
import type { CustomerDisplayMessage } from './customer-display-message';
import { afterMessage, lineAmount, lineKey, NO_SALE } from './display-state';

/**
 * The subtotal differs from the price on purpose: an amount taken from it would fail the test.
 */
const line = (name: string, quantity = 1) => ({ _id: 'a', unit: { name }, quantity, pricePerUnit: 107, subtotal: 100 });
const add = (name: string, quantity?: number) =>
  ({ module: 'item', action: 'add', data: line(name, quantity) }) as const;
const after = (...messages: CustomerDisplayMessage[]) => messages.reduce(afterMessage, NO_SALE);

it('keeps one line for each unit of a product, in its place', () => {
  const state = after(add('box'), add('strip'), add('tablet'), add('box', 3), {
    module: 'item',
    action: 'remove',
    data: line('strip'),
  });
  // The second "box" replaces the first where it stands, rather than joining the end.
  expect(state.lines).toEqual([line('box', 3), line('tablet')]);
  expect(state.newest).toBe(lineKey(line('box')));
  // A removal without data empties the whole list.
  expect(afterMessage(state, { module: 'item', action: 'remove' }).lines).toEqual([]);
});

it('shows amounts with their VAT, less their discount', () => {
  // (107 − 7.1) × 3 = 299.7, and `toBe` allows no rounding noise.
  expect(lineAmount({ ...line('box', 3), discountPrice: 7.1 })).toBe(299.7);
});

it('has nothing of a paid sale behind the thanks', () => {
  const state = after(
    { module: 'shop', action: 'update', data: { name: 'ร้านยา' } },
    add('box'),
    { module: 'receipt', action: 'update', data: { grandTotal: 107 } },
    { module: 'customer', action: 'update', data: { _id: 'c', name: 'สมพร' } },
    { module: 'pay', action: 'present', data: { amount: 107, autoAmount: true } },
    { module: 'thankyou', action: 'present', data: { cash: 107, change: 0 } },
    { module: 'thankyou', action: 'dismiss' },
  );
  // `toEqual` overlooks keys that are undefined, such as the dismissed `thanks`.
  expect(state).toEqual({ ...NO_SALE, shop: { name: 'ร้านยา' } });
});
