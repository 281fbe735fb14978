/*
 * Checks that switches saved in the settings change what the counter, the catalogue, the start and
 * the bell do. Both tests look at the behaviour first, flip and save the switches, and then look
 * again in the same places. Cost is read in two ways: withCostKey holds the keys over the
 * counter's tile, and unitsOfZinc reads the product's page.
 */
import { expect, it } from 'vitest';
import { MILK, TRAMADOL, stockPharmacy } from '../pos/pharmacy';
import { backAtCounter, cartOf, nextCustomer, payCash, ringUp, tilesOf } from '../pos/steps';
import { OWNER_PIN, Server, Till } from '../support';
import { STAFF, beginAs, flip, handOver, openSettings, save, toCounter, toast } from './steps';

/** What the tile of the product that has a cost says while Ctrl+F6 is held. */
async function withCostKey(till: Till): Promise<string> {
  const { keyboard } = till.page;
  await till.sees('Zinc', '.sv-tile-text');
  await keyboard.down('Control');
  await keyboard.down('F6');
  // Two animation frames give the page time to draw what the keys reveal. The tile has to be read
  // before they are let go.
  await till.page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))));
  const [tile] = await tilesOf(till, 'Zinc');
  await keyboard.up('F6');
  await keyboard.up('Control');
  return tile;
}

async function unitsOfZinc(till: Till): Promise<string> {
  await till.goTo('/inventory/view/items:zinc/units');
  await till.sees('ขวด', '[role=tabpanel]');
  // Takes the parent of the tab panel, so that words beside the panel are read along with it.
  return till.text(':has(> [role=tabpanel])');
}

it('has the counter follow the switches of the sale screen', async () => {
  const till = await stockPharmacy(await Till.newShop({ server: await Server.open() }));
  expect(await withCostKey(till)).toMatch(/฿90\.00.*฿95\.00/);
  await ringUp(till, TRAMADOL);
  await till.key('F4');
  expect(await toast(till, 'error')).toContain('ต้องระบุข้อมูลผู้ซื้อ');

  await openSettings(till, 'หน้าร้าน POS');
  await flip(till, 'แสดงราคาขาย', 'Ctrl+F6', 'ขายเฉพาะสินค้าที่มีสต๊อก', 'ขายโดยไม่ระบุข้อมูลลูกค้า');
  await save(till);
  await toCounter(till);

  // No baht sign at all: the selling price is hidden and the key no longer brings up the cost.
  expect(await withCostKey(till)).not.toContain('฿');
  await ringUp(till, MILK, MILK);
  await till.scan(MILK);
  // The third carton is more than the stock allows, so the line stays at two, for 26 baht.
  expect(await till.answer('ตกลง')).toContain('สต๊อกสินค้าไม่เพียงพอ');
  await backAtCounter(till);
  expect(await cartOf(till)).toContainEqual(expect.stringMatching(/Milk.*฿26\.00/));
  // The tramadol that was refused for want of a buyer is still in the cart, so this payment also
  // shows that the buyer may now be left out.
  await payCash(till);
  await nextCustomer(till);
});

it('has the counter, the catalogue, the start and the bell follow permissions and notifications', async () => {
  const till = await stockPharmacy(await Till.newShop({ server: await Server.open() }), {}, STAFF);
  await handOver(till, STAFF.name, STAFF.pin);
  expect(await withCostKey(till)).toContain('ไม่ได้รับอนุญาต');
  expect(await unitsOfZinc(till)).not.toMatch(/95\.00|แสดงต้นทุน|เพิ่มหน่วย/);

  await handOver(till, 'เจ้าของร้าน', OWNER_PIN);
  await openSettings(till, 'การเข้าถึงข้อมูล');
  await flip(till, 'จดจำการเลือกโปรไฟล์', 'การแก้ไขสต๊อก', 'ตลอดเวลา', 'แสดงต้นทุนสินค้าของโปรไฟล์พนักงาน');
  await save(till);
  await openSettings(till, 'การแจ้งเตือนสต๊อกสินค้า');
  await flip(till, 'แม้ไม่ได้ระบุจุดสั่งซื้อ');
  await save(till);
  expect(await till.text('#notification-button')).toBe('');

  // The next morning: the stock is due to be examined again.
  await till.page.evaluate(() => {
    localStorage.removeItem('out_of_stocks_and_expired_date_stocks_contacts:profile');
    // The reload waits until evaluate has returned; reloading within the call would destroy the
    // page context it runs in and make it fail.
    setTimeout(() => location.reload());
  });
  // The choice of profile is no longer remembered, so the start stops here instead of going on to
  // the counter.
  await till.reaches('/profile');
  await beginAs(till, STAFF.name, STAFF.pin);
  expect(await withCostKey(till)).toContain('฿95.00');
  // Two products have no stock, and no reorder point.
  await expect.poll(() => till.text('#notification-button')).toBe('2');
  expect(await unitsOfZinc(till)).toMatch(/เพิ่มหน่วย.*95\.00/);
});
