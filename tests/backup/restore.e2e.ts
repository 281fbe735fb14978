/*
 * Plays the loss of a shop's computer, with sales placed so that each could survive in a different
 * way. One sale is made before the backup, one after it that reaches the server, and one while the
 * server is stopped. A new till then restores the shop from the same server and must show the
 * first two and the old receipt, but not the last.
 */
import { expect, it } from 'vitest';
import { PARACETAMOL, stockPharmacy } from '../pos/pharmacy';
import { sell, tilesOf } from '../pos/steps';
import { Server } from '../support/server';
import { Till } from '../support/till';
import { until } from '../support/until';
import { backUp, restore } from './steps';

/** No pull brings a receipt of another day: only the backup has it. */
const OLD_RECEIPT = 'receipts:contacts:profile:2020-01-01T03:00:00.000Z';

it('brings a shop back on a computer that has lost its data, and asks who works there', async () => {
  const server = await Server.open();
  let lost = await stockPharmacy(await Till.newShop({ server }), {}, { _id: OLD_RECEIPT });
  const before = await sell(lost, [PARACETAMOL, PARACETAMOL]);
  lost = await backUp(lost);
  const after = await sell(lost, [PARACETAMOL]);
  // The server is stopped next, so the sale must have arrived before that.
  await until(async () => (await lost.records(after._id))[0]?.['$syncedAt'], 'the second sale on the server');
  await server.stop();
  // Neither the server nor the backup ever hears of this one.
  await sell(lost, [PARACETAMOL]);
  await lost.savanto.stop();
  await server.start();

  const till = await restore({ server });
  // Two and one sold leave 97; the sale that was lost would have made it 96.
  await expect.poll(() => tilesOf(till, 'Paracetamol')).toEqual([expect.stringMatching(/\b97\b/)]);

  await till.goTo('/receipts');
  for (const { documentNo } of [before, after]) await till.sees(documentNo!);
  expect((await till.records('receipts:')).map(({ _id }) => _id)).toEqual([OLD_RECEIPT, before._id, after._id]);
});
