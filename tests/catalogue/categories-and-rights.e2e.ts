/*
 * Tries categories and the rights to the catalogue in a real window, each test with a till of its
 * own. The first creates two categories, drags them into a new order and looks for that order at
 * the counter. The second takes the leader's role away, tries the forms by button and by address,
 * then grants the branch's permission and tries again.
 */
import { expect, it } from 'vitest';
import { Till } from '../support';
import { VIEW, fillForm, openProduct, toCounter } from './steps';

const FORM = 'sv-category-form';
const ROWS = 'sv-categories-component .sv-row';

it('adds categories and shows them at the counter in the order they were dragged into', async () => {
  const till = await Till.newShop();
  const before = await till.records('categories:');
  // Categories that the shop already has are deleted, so the list can be compared exactly below.
  if (before.length) await till.write(...before.map(({ _id }) => ({ _id, _deleted: true })));
  await till.click('#category-button');
  for (const name of ['Vitamins', 'Herbs']) {
    await till.click('.sv-card', 'เพิ่มหมวดหมู่สินค้าใหม่');
    // A name of blanks alone must be refused like an empty one.
    await fillForm(till, FORM, { name: '    ' });
    await till.key('Enter');
    await till.sees('โปรดระบุหมวดหมู่สินค้า', FORM);
    await fillForm(till, FORM, { name });
    await till.key('Enter');
    await till.sees(name, ROWS);
    await till.press('ปิด', 'sv-category-view-component');
  }
  // Reads the rows afresh at each call, so it can be polled while the list changes.
  const names = () => till.texts(`${ROWS} .sv-lines > :first-child`);
  expect(await names()).toEqual(['Vitamins', 'Herbs']);

  await till.press('เรียงลำดับ');
  await till.page.waitForSelector('ion-reorder-group.reorder-enabled');
  const handle = await till.page.waitForSelector(`${ROWS}:last-child ion-reorder`, { visible: true });
  const { x, y } = await handle!.clickablePoint();
  const { mouse } = till.page;
  await mouse.move(x, y);
  await mouse.down();
  // The pointer moves up in small steps, so that the page sees a drag and not a single jump.
  await mouse.move(x, y - 90, { steps: 10 });
  // Waits until the first row has been shifted to make room; letting go sooner could leave the
  // order as it was.
  await till.page.waitForFunction(rows => document.querySelector<HTMLElement>(rows)?.style.transform, {}, ROWS);
  await mouse.up();
  await expect.poll(names).toEqual(['Herbs', 'Vitamins']);
  await till.press('บันทึก');
  await till.sees('เรียงลำดับหมวดหมู่สินค้าสำเร็จ');

  await toCounter(till);
  await expect.poll(() => till.text('sv-quick-panel')).toMatch(/Herbs.*Vitamins/s);
});

it('keeps staff from the forms, by their addresses too, until the branch lets them keep the catalogue', async () => {
  const till = await Till.demo();
  const [{ _id, name }] = await till.records<{ _id: string; name: string }>('items:');
  const [category] = await till.records('categories:');
  const people = await till.records<{ _id: string; role?: string }>('');
  // Every leader loses the role, so whoever works at the till has no more than staff's rights
  // after the reload.
  await till.write(...people.filter(({ role }) => role === 'leader').map(({ _id }) => ({ _id, role: '' })));
  await till.reload();

  await openProduct(till, name);
  expect(await till.texts(`${VIEW} > sv-page-bar ion-button`)).toEqual(['ปิด']);
  // Hiding the buttons is not enough: each form's address, opened directly, must lead elsewhere.
  for (const [address, instead] of [
    [`/inventory/edit/${_id}`, '/inventory/nothing'],
    [`/category/edit/${category._id}`, '/category'],
    ['/inventory/create', '/inventory/nothing'],
  ]) {
    await till.goTo(address);
    await till.reaches(instead);
  }
  await till.sees('พิมพ์ฉลากยา');
  expect(await till.text('sv-nav-card-component')).not.toContain('ลบสินค้า');

  await till.write({ _id: 'contacts:profile', inventory: true });
  await till.reload();
  await openProduct(till, name, 'ราคาขาย');
  await till.sees('ลูกค้าทั่วไป', VIEW);
  // The permission opens the product form, yet on the prices tab editing, adding and the display
  // of costs stay hidden.
  expect(await till.text('sv-item-prices')).not.toMatch(/แก้ไข|เพิ่มราคาขายใหม่|แสดงต้นทุน/);
  await till.goTo(`/inventory/edit/${_id}`);
  await till.sees('ลบสินค้า', 'sv-item-form');
});
