/*
 * Checks who may change settings, and what becomes of a change that can't be written. The first
 * test looks at a branch before and after its first save, as a member of staff and then as the
 * owner. The second refuses writes, then stops the server, and follows the error toasts, the
 * unsaved edits and the attempts to sign out. One till carries its state through a whole test, so
 * the steps hold only in this order.
 */
import { expect, it } from 'vitest';
import { refuseCalls } from '../pos/pharmacy';
import { OWNER_PIN, PrintQueue, Server, Till } from '../support';
import {
  DISCARD,
  MAIN_BRANCH,
  SECOND_BRANCH,
  STAFF,
  SUBMIT,
  contact,
  flip,
  handOver,
  openSettings,
  save,
  switchesOf,
  toast,
} from './steps';

const LOG_OUT = 'ออกจากระบบ';

it('lends a branch the main shop’s settings until it saves, and lets staff only look', async () => {
  const till = await Till.newShop({ server: await Server.open() });
  await till.write(STAFF, SECOND_BRANCH);
  await till.write({ _id: MAIN_BRANCH, hasVAT: true, thaiBahtCalculation: 'roundUp' });
  await till.reload();

  await handOver(till, STAFF.name, STAFF.pin, SECOND_BRANCH.name);
  await openSettings(till, 'การคำนวณมูลค่าสินค้า');
  expect(await toast(till, 'warning')).toContain('สำหรับเจ้าของร้านค้าเท่านั้น');
  // The branch has saved nothing yet, so these are the main shop's values: VAT is on, and so is
  // rounding up, the fourth switch.
  expect(await switchesOf(till)).toEqual([true, true, false, true, false, false]);
  expect(await till.page.$$(`:is(ion-toggle, ion-checkbox, ${SUBMIT}):not([aria-disabled=true])`)).toHaveLength(0);
  // With the focus in no field, Enter must not save either; a write would show as a configFlag in
  // the owner's check below.
  await till.click('sv-settings-section h2');
  await till.key('Enter');

  await handOver(till, 'เจ้าของร้าน', OWNER_PIN, SECOND_BRANCH.name);
  expect(await contact(till, SECOND_BRANCH._id)).not.toHaveProperty('configFlag');
  await openSettings(till, 'การแจ้งเตือนสต๊อกสินค้า');
  await till.sees('สาขาย่อย');
  await save(till);
  await openSettings(till, 'การคำนวณมูลค่าสินค้า');
  // Saving the stock alerts alone ended the loan for this page too: VAT and rounding up are off
  // again.
  expect(await switchesOf(till)).toEqual([false, true, false, false, false, false]);

  await openSettings(till, 'โปรไฟล์ร้านค้า');
  await till.fill({ '[name=name]': 'ร้านค้า', '[name=branchName]': 'ตลาดสด' });
  await save(till);
  expect(await contact(till, SECOND_BRANCH._id)).toMatchObject({ branchName: 'ตลาดสด', configFlag: 2 });
  expect(await contact(till)).not.toHaveProperty('branchName');
});

it('never shows a failed write as saved, and signs nobody out who stays with a change', async () => {
  const server = await Server.open();
  const till = await Till.newShop({ server, queue: await PrintQueue.open('slips') });
  till.savanto.expectErrors(/print settings not saved/);
  // The list of serial ports never comes.
  await till.page.evaluate(() => {
    // Only messages that name app-port are dropped. The others go on through the native send,
    // which needs the socket as its this.
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (data) {
      if (!String(data).includes('"app-port"')) send.call(this, data);
    };
  });
  await openSettings(till, 'โปรไฟล์ร้านค้า');
  await refuseCalls(till, '"write"');

  await openSettings(till, 'เครื่องพิมพ์และอุปกรณ์');
  await till.page.waitForSelector('ion-select >>> ::-p-text(slips)');
  await till.press('3 ใบ');
  await till.click(SUBMIT);
  expect(await toast(till, 'error')).toContain('เกิดข้อผิดพลาด');
  // The failed save leaves the page with a change, so leaving it asks first. Closing the question
  // stays here; the second time the change is given up.
  await till.press('ภาษาไทยและภาษาอังกฤษ');
  await till.answer('ปิด');
  await till.sees('เครื่องพิมพ์และอุปกรณ์', '[aria-current=true]');
  await till.press('ภาษาไทยและภาษาอังกฤษ');
  await till.answer(DISCARD);

  await till.press('English');
  await till.click(SUBMIT);
  await till.answer('รีสตาร์ท');
  expect(await toast(till, 'error')).toContain('ยังไม่ได้บันทึก');
  // The language must not be kept locally when its record was refused, or the next start would
  // come up in English.
  expect(await till.page.evaluate(() => localStorage.getItem('app_config_language'))).not.toBe('en-US');
  await till.press('ปิด', 'sv-settings-bar');
  await till.answer(DISCARD);

  await till.fill({ '[name=name]': 'บ้านยาสุขใจ' });
  await till.click(SUBMIT);
  expect(await toast(till, 'error')).toContain('เกิดข้อผิดพลาด');
  // Without words to look for, nothing is refused any more, which the save below depends on.
  await refuseCalls(till);
  await till.press(LOG_OUT, 'sv-setting-page footer');
  await till.answer(LOG_OUT);
  // Closing the question keeps the user signed in and the typed name in its field, so the next
  // save can still store it.
  await till.answer('ปิด');
  await save(till);
  expect(await contact(till)).toMatchObject({ name: 'บ้านยาสุขใจ' });

  await server.stop();
  await till.page.waitForSelector('sv-profile .stage.offline');
  await till.press(LOG_OUT, 'sv-setting-page footer');
  expect(await toast(till, 'error')).toContain('โปรดเชื่อมต่ออินเทอร์เน็ต');
  await server.start();
  await till.page.waitForSelector('sv-profile .stage.online');

  await openSettings(till, 'หน้าร้าน POS');
  await flip(till, 'แสดงราคาขาย');
  await till.press(LOG_OUT, 'sv-setting-page footer');
  await till.answer(LOG_OUT);
  await till.answer(DISCARD);
  await till.page.waitForSelector('sv-auth-modal', { visible: true });
});
