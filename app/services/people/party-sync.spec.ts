/*
 * Runs two tills against one cloud and checks that a customer entered at one reaches the other
 * together with the allergies. The tests share both tills and what has been synchronised so far,
 * so each enters a new customer and expects just that one. The last test takes the other till
 * offline and nothing brings it back, so it has to stay behind those that enter customers there.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { Logger } from '../../core/logger';
import { openTestShop, type TestShop, type TestTill } from '../../testing';
import { CustomerServices, PartySync } from '.';

let shop: TestShop;
let other: TestTill;

beforeAll(async () => {
  vi.spyOn(Logger, 'warn').mockImplementation(() => {});
  shop = await openTestShop();
  other = await shop.openTill();
});
afterAll(() => shop.close());

async function enterAtOtherTill(name: string, drug: string): Promise<string> {
  const customer = await other.get(CustomerServices).createCustomer({ name }, { name: drug });
  // A pull sends the outbox first.
  await other.get(PartySync).sync('contacts');
  return customer!._id!;
}

it('brings a customer of another till together with his allergy, and only once', async () => {
  const id = await enterAtOtherTill('สมชาย ใจดี', 'Amoxicillin');
  expect(await shop.get(PartySync).sync('customers')).toMatchObject([{ _id: id }]);
  expect(await shop.get(CustomerServices).getDrugAllergies(id)).toMatchObject([{ keyword: 'amoxicillin' }]);
  // The first pull has stored its time stamp, and the second asks only for what is later.
  expect(await shop.get(PartySync).sync('customers')).toBe(false);
});

it('keeps a customer away whose allergies don’t come', async () => {
  const id = await enterAtOtherTill('สมพร วงศ์สุวรรณ', 'Aspirin');
  const pull = shop.dbCloud.sync.bind(shop.dbCloud);
  // Only the allergy request fails. The real method is bound beforehand, so that the mock doesn't
  // call itself.
  const cut = vi
    .spyOn(shop.dbCloud, 'sync')
    .mockImplementation((name, conditions) =>
      name === 'drug_allergies' ? Promise.reject(new Error('line cut')) : pull(name, conditions),
    );
  // Allergies are pulled first, so their failure ends `sync` before any customer is requested.
  expect(await shop.get(PartySync).sync('customers')).toBe(false);
  await expect(shop.db.one(id)).rejects.toMatchObject({ status: 404 });
  cut.mockRestore();
  // The failed attempt left the stamp of the customers alone, so the same customer still counts as
  // new.
  expect(await shop.get(PartySync).sync('customers')).toMatchObject([{ _id: id }]);
});

it('doesn’t take purchases that can’t be read for none', async () => {
  vi.spyOn(Logger, 'error').mockImplementation(() => {});
  await other.goOffline();
  await expect(other.get(CustomerServices).getCustomerHistoriesByOnline('customers:a')).rejects.toThrow();
});
