/*
 * Follows loyalty cards from the server into the local database, where storing a card again
 * replaces its record.
 */
import { expect, it, vi } from 'vitest';
import { openTestShop } from '../../testing';
import { LoyaltyCardServices } from '.';

it('reads the account’s cards from the server, and keeps one record for each', async ({ onTestFinished }) => {
  const shop = await openTestShop();
  onTestFinished(() => shop.close());
  const cards = shop.get(LoyaltyCardServices);
  expect(await cards.requestLoyaltyCards()).toEqual([]);
  // The id is encoded as a single path segment, so the slashes can't lead to another address.
  expect(await cards.getLoyaltyCard('../user/init')).toEqual([]);

  const { _rev } = (await shop.db.commit([{ _id: 'loyalty_cards:gold #1', name: 'Gold', max_point: 10 }]))[0]!;
  await vi.waitFor(async () => expect(await cards.getLoyaltyCard('gold #1')).toMatchObject({ name: 'Gold' }), 10_000);
  expect(await cards.requestLoyaltyCards()).toMatchObject([{ id: 'gold #1', max_point: 10 }]);
  // Nobody awaits the storing, so a changed revision is the sign that it has happened.
  await vi.waitFor(async () => expect((await cards.getLoyaltyCards())[0]?._rev).not.toBe(_rev), 10_000);

  // The card without an id is skipped.
  await cards.storeLoyaltyCards([{ id: 'gold #1', name: 'Golden' }, { name: 'Without an id' }]);
  expect(await cards.getLoyaltyCards()).toMatchObject([{ _id: 'loyalty_cards:gold #1', name: 'Golden' }]);
});
