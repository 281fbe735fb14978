/*
 * Manages staff and branches from the profile page: adding, renaming and replacing a forgotten
 * PIN, with the account's password asked before each of these. The profiles made early are picked
 * and renamed later, so the order matters, and the last steps enter the till with the new name,
 * branch and PIN.
 */
import { expect, it } from 'vitest';
import { OWNER, Server, Till } from '../support';

const NAME = 'sv-profile-form-component input[type=text]';

it('adds and renames staff and branches, gives a new PIN for a forgotten one, and takes no scan for a PIN', async () => {
  const server = await Server.open();
  await server.register(...OWNER);
  const till = await Till.open({ server });
  const unlock = async () => {
    await till.fill({ 'sv-lock-page input': OWNER[1] });
    await till.key('Enter');
  };
  const name = async (text: string) => {
    await till.fill({ [NAME]: text });
    await till.key('Enter', 'Enter');
  };
  const contacts = () => till.records<{ _id: string; name: string; role?: string }>('contacts:');
  await till.signIn(...OWNER);

  await till.press('เพิ่มโปรไฟล์พนักงานใหม่');
  await unlock();
  await name('สมศรี');
  await till.enterPin('', 'สมศรี');
  // Scanned while the pad waits for a new PIN; none of these digits may count towards it.
  await till.scan('8850123456787');
  await till.enterPin('7777', 'สมศรี');

  await till.pick('เจ้าของร้าน', 'เพิ่มสาขา');
  await unlock();
  await name('สาขาสอง');
  await till.sees('เพิ่มสาขาใหม่สำเร็จ');

  await till.press('จัดการโปรไฟล์พนักงาน');
  await till.press('สมศรี');
  await unlock();
  await name('เภสัชกรหญิงสมศรี ศรีสวัสดิ์รุ่งเรืองกิจ');

  await till.pick('เภสัชกรหญิงสมศรี', 'จัดการสาขา');
  await till.press('สาขาสอง');
  await unlock();
  await name('สาขาตลาด');

  await till.pick('เภสัชกรหญิงสมศรี', 'สาขาตลาด');
  // Cut to 11 characters to shorten the long name, and sorted on both sides. Four contacts in all
  // show that renaming added none.
  expect((await contacts()).map(({ name }) => name.slice(0, 11)).sort()).toEqual(
    ['เจ้าของร้าน', 'ร้านค้า', 'สาขาตลาด', 'เภสัชกรหญิง'].sort(),
  );
  await till.press('ลืมรหัส PIN');
  await unlock();
  await till.enterPin('8850', 'ตั้งรหัส PIN');

  // Many a Thai barcode begins with this PIN.
  await till.enterPin('', 'ระบุรหัส PIN');
  // The code starts with the PIN itself, so taking its first four digits would open the till
  // before the wrong PIN below is tried.
  for (const layout of ['en', 'th'] as const) await till.scan('8850123456787', layout);
  await till.enterPin('7777', 'ระบุรหัส PIN');
  await till.sees('รหัส PIN ไม่ถูกต้อง');
  await till.enterPin('8850', 'ระบุรหัส PIN');
  await till.reaches('/pos');
  expect(await till.page.title()).toContain('สาขาตลาด');
});
