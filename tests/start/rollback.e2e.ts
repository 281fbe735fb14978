/*
 * Puts the server back to an older copy while a till is running, and checks that the till reports
 * it, names the one sale made since the copy, and keeps counting from its own stock.
 */
import { expect, it } from 'vitest';
import { PARACETAMOL, stockPharmacy } from '../pos/pharmacy';
import { backAtCounter, sell, tilesOf } from '../pos/steps';
import { Server, Till, until } from '../support';

it('says that the server was put back from an older copy, and goes on with the right stock', async () => {
  const server = await Server.open();
  const till = await stockPharmacy(await Till.newShop({ server }));
  till.savanto.expectErrors(/101\.2008|cannot be reached/);
  const isLeft = (quantity: number) =>
    until(async () => {
      const lots = await till.records<{ quantity: number }>('inventory_stocks:items:');
      return lots.some(lot => lot.quantity === quantity);
    }, `${quantity} in the lot`);
  await sell(till, [PARACETAMOL]);
  await isLeft(99);
  server.copy();
  await sell(till, [PARACETAMOL, PARACETAMOL]);
  await isLeft(97);

  await server.putBack();
  await till.sees('เซิร์ฟเวอร์ถูกกู้คืนจากสำเนาข้อมูลเก่า', 'ion-alert');
  expect(await till.answer('ปิด')).toContain('การขาย 1 รายการ');
  await backAtCounter(till);
  await sell(till, [PARACETAMOL]);
  // From 100, one sale leaves 99, which is copied; two more leave 97. The next sale must give 96,
  // not the 98 that the copy would lead to.
  await isLeft(96);
  await until(async () => (await tilesOf(till, 'Paracetamol')).join().includes('96'), 'the stock on the tile');
});
