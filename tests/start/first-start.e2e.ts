/*
 * Follows the ways into the till: registering, signing in, choosing a profile and branch, and
 * entering a PIN, along with what gets in the way, such as a wrong password, a stopped server, a
 * dialog or a barcode scan. A new server is opened before each test, so no account carries over.
 * Some tests put the owner's account straight on the server, one registers through the page, and
 * the last two need no account at all.
 */
import { beforeEach, expect, it } from 'vitest';
import { OWNER, Server, Till } from '../support';

let server: Server;

// The void keeps the server from becoming the hook's result, since vitest takes a function
// returned from beforeEach for a cleanup.
beforeEach(async () => void (server = await Server.open()));

it('leads a new shop to the sale screen, at the next start without a question, and on a second computer', async () => {
  const till = await Till.open({ server });
  await till.register(...OWNER);
  await till.signIn(...OWNER);
  await till.beginAsOwner('4821');

  const again = await till.restart();
  await again.reaches('/pos');
  expect(await again.page.title()).toContain('เจ้าของร้าน — ร้านค้า');

  // This till shares only the server with the first, so the profile, the branch and the PIN have
  // to come from there.
  const second = await Till.open({ server });
  await second.signIn(...OWNER);
  await second.pick('เจ้าของร้าน', 'ร้านค้า');
  // The PIN was set on the other computer.
  await second.enterPin('4821', 'ระบุรหัส PIN');
  await second.reaches('/pos');
});

it('says in Thai why nobody gets in, and keeps what was typed', async () => {
  await server.register(...OWNER);
  const till = await Till.open({ server });
  await till.signIn(OWNER[0], 'opensesami');
  await till.sees('รหัสผ่านไม่ถูกต้อง');
  await till.signIn('somsri@shop.test', OWNER[1]);
  await till.sees('ไม่พบบัญชีที่ใช้อีเมลนี้');
  await server.stop();
  await till.signIn(...OWNER);
  await till.sees('ติดต่อเซิร์ฟเวอร์ไม่ได้');
  // The sign-in that failed for want of a server must leave both fields as typed; pressing the
  // button again is then enough once it is back.
  const typed = await till.page.$$eval('sv-auth-modal input', fields => fields.map(({ value }) => value));
  expect(typed).toEqual(OWNER);

  await server.start();
  await till.press('เข้าสู่ระบบ');
  await till.reaches('/profile');
});

it('lets a new member of staff in after the account’s password, and with the right PIN only', async () => {
  await server.register(...OWNER);
  const till = await Till.open({ server });
  await till.signIn(...OWNER);
  await till.reaches('/profile');
  // An address alone opens nothing that is behind the lock.
  await till.page.evaluate(() => (location.hash = '#/profile/user'));
  await till.press('เพิ่มโปรไฟล์พนักงานใหม่');
  await till.fill({ 'sv-lock-page input': 'opensesami' });
  await till.key('Enter');
  await till.sees('รหัสผ่านผู้ใช้งานไม่ถูกต้อง');
  await till.fill({ 'sv-lock-page input': OWNER[1] });
  await till.key('Enter');
  // Keys go to whatever has the focus, so the name may be typed only after the form's field has
  // taken it.
  await till.page.waitForFunction(() => document.activeElement?.matches('sv-profile-form-component input'));
  await till.type('Somsri');
  await till.key('Enter');
  await till.enterPin('7777', 'Somsri');
  await till.pick('Somsri', 'ร้านค้า');
  // One digit off the PIN just set, so a check that looked at only the first digits would let it
  // through.
  await till.enterPin('7778', 'ระบุรหัส PIN');
  await till.sees('รหัส PIN ไม่ถูกต้อง');
  await till.enterPin('7777', 'ระบุรหัส PIN');
  await till.reaches('/pos');
});

it('gives the keyboard to a dialog and takes it back', async () => {
  const till = await Till.open({ server });
  const { page } = till;
  await till.press('หรือทดลองใช้งานก่อน');
  await page.waitForSelector('ion-alert .alert-button:focus');
  await till.key('Escape');
  await till.isGone('ion-alert');
  await till.press('หรือทดลองใช้งานก่อน');
  await page.waitForSelector('ion-alert .alert-button:focus');
  // As the dialog below does when its own entrance ends late.
  await page.$eval('ion-modal', dialog => dialog.focus());
  // The focus now lies on the dialog underneath, and Enter must still answer the alert on top.
  await till.key('Enter');
  await till.pick('เจ้าของร้าน', 'ร้านยาตัวอย่าง');
  await till.enterPin('1234', 'ระบุรหัส PIN');
  await till.reaches('/pos');
  await till.isFree();
  await till.click('#setting-button');
  // For a guest the settings button opens this dialog, and Escape must close it and free the keys
  // again.
  await page.waitForSelector('sv-guest-modal', { visible: true });
  await till.key('Escape');
  await till.isGone('sv-guest-modal');
  // F9 belongs to the sidebar again, and F5 reloads nothing.
  await page.evaluate(() => Object.assign(window, { isTheSamePage: true }));
  await till.key('F5');
  await till.key('F9');
  await page.waitForSelector('sv-sidebar .marked');
  // A reload would have made a new window without the mark set above.
  expect(await page.evaluate(() => 'isTheSamePage' in window)).toBe(true);
});

it.each(['en', 'th'] as const)('lets a scan answer no question and stay in no field (layout %s)', async layout => {
  const till = await Till.open({ server });
  const email = 'sv-auth-modal [type=email]';
  await till.fill({ [email]: 'malee' });
  await till.scan('8851234567893', layout);
  // The scanned digits must be gone and the caret still in place, so the @ lands right after
  // malee. The null says that the scan didn't submit the form.
  await till.type('@');
  expect(
    await till.page.$eval(email, field => [(field as HTMLInputElement).value, field.closest('.ng-submitted')]),
  ).toEqual(['malee@', null]);

  await till.press('หรือทดลองใช้งานก่อน');
  await till.page.waitForSelector('ion-alert .alert-button:focus');
  // The alert's button has the focus, so keys let through from a scan could press it, and there
  // would be no question left to close below.
  for (const code of ['8851234567893', 'AB 12345', '123']) await till.scan(code, layout);
  await till.answer('ปิด');
  await till.fill({ [email]: 'still here' });
});
