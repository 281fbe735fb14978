/*
 * Tests contacts, and the branches and staff that are kept among them, against one test shop whose
 * database all tests share. Records made by one test are still there in the next, so the checks
 * look for certain ids or compare two answers of the service. The last test closes the database to
 * see what still answers and opens it again.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { firstValueFrom } from 'rxjs';
import { PictureCache } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { openTestShop, type TestShop } from '../../testing';
import { ContactServices, ShopServices } from '.';

/**
 * Not a real image, just a few bytes of text under an image type.
 */
const PICTURE = `data:image/png;base64,${btoa('a logo')}`;

let shop: TestShop;
let contacts: ContactServices;
let staff: ShopServices;

beforeAll(async () => {
  // Warnings and errors are silenced, as some tests provoke failures on purpose.
  for (const kind of ['warn', 'error'] as const) vi.spyOn(Logger, kind).mockImplementation(() => {});
  shop = await openTestShop();
  contacts = shop.get(ContactServices);
  staff = shop.get(ShopServices);
  // The shop's own contact, added directly under its fixed id. Later tests count on it as the
  // owner of the logo, as one of the branches and as the current branch.
  await shop.db.add('contacts', { _id: 'contacts:profile', type: 'contact', contactType: 'shop', name: 'ร้านค้า' });
});
// The logo entry that one test leaves in the browser's storage must not reach the next.
beforeEach(() => localStorage.clear());
afterAll(() => shop.close());

const create = (data: Parameters<ContactServices['createContact']>[0]) => contacts.createContact(data);

// Spaces and punctuation go, Latin letters become capitals, and Thai vowels and marks are dropped
// while consonants and digits stay.
it.each([
  ['Siam Pharma Co., Ltd.', 'SIAMPHARMACOLTD'],
  ['สยามฟาร์มา 2', 'สยมฟรม2'],
])('files the contact %s under its letters, digits and consonants', async (name, letters) => {
  const { _id } = await create({ name });
  const { slug } = await shop.db.one(_id);
  // The letters are followed by a colon, four digits and a dash; the rest isn't fixed.
  expect(slug).toMatch(new RegExp(`^${letters}:\\d{4}-`));
});

it('lays a change over the contact as it is now, and reads the shop’s logo anew when the shop changes', async () => {
  const { _id, name } = await create({ name: 'Pharma House', email: 'a@b.test', avatar: PICTURE });
  expect(name).toBe('Pharma House');
  localStorage.setItem('logo', 'old');
  // Only the phone number is given. The keywords then join the stored name in small letters, the
  // new number and the stored email, which shows that the other fields were kept.
  const saved = await contacts.updateContact(_id, { phoneNumber: '021' });
  expect(saved).toMatchObject({
    _id,
    keywords: 'pharma house:021:a@b.test',
    slug: expect.stringMatching(/^PHARMAHOUSE:/),
  });
  // Another contact's change leaves the logo alone; only the change of the shop's own contact
  // below removes it.
  expect(localStorage.getItem('logo')).toBe('old');
  await contacts.updateContact('contacts:profile', { name: 'ร้านยา' });
  expect(localStorage.getItem('logo')).toBeNull();
  // A change to an unknown contact fails and doesn't create one.
  await expect(contacts.updateContact('contacts:gone', { name: 'x' })).rejects.toThrow();
});

it('shows a picture as an address or as data, and keeps it when only options are saved', async () => {
  const { _id } = await create({ name: 'With picture', avatar: PICTURE });
  // The empty avatar doesn't remove the picture: the next read still returns it.
  await contacts.updateContact(_id, { avatar: '', branchName: 'A' }, false);
  // With false the picture comes as a data URL. It went in as PNG but is returned as JPEG, with
  // the same bytes.
  expect(await firstValueFrom(contacts.getContact(_id, false))).toMatchObject({
    avatar: PICTURE.replace('png', 'jpeg'),
  });
  expect(await firstValueFrom(contacts.getContact(_id))).toMatchObject({ avatar: expect.stringMatching(/^blob:/) });
  await contacts.loadAvatars([{ _id }], undefined, false);
  expect(PictureCache.GetContactAvatar(_id)).toMatch(/^blob:/);
  // An unknown contact is answered with false, not with an error.
  expect(await firstValueFrom(contacts.getContact('contacts:gone'))).toBe(false);
});

it('keeps branches and staff among the contacts', async () => {
  // The pin is empty unless the extra fields bring one.
  const add = (name: string, kind: 'user' | 'branch', more = {}) =>
    staff.createUserOrShop({ name, pin: '', ...more }, kind);
  // Role and mainBranch are given to the branch on purpose, to see below that they aren't kept for
  // it; the user keeps both.
  const branch = await add('Branch 2', 'branch', { role: 'leader', mainBranch: true, avatar: btoa('a shop') });
  const user = await add('Nok', 'user', { role: 'leader', mainBranch: true, pin: 'hash$1' });
  await create({ name: 'A supplier' });

  // Neither the user nor the supplier may appear among the branches.
  expect((await staff.getBranches()).map(({ _id }) => _id)).toEqual([branch.id, 'contacts:profile']);
  // The docId is the id without its collection in front.
  expect(await staff.getUsers()).toMatchObject([{ docId: user.id.slice('contacts:'.length), name: 'Nok' }]);
  expect(await shop.db.one(branch.id)).toMatchObject({ role: '', mainBranch: false, pin: '' });
  // With true the bytes are returned: 'a shop' is 6 of them. The user below has no picture and
  // gets an empty string.
  expect(await staff.loadAvatarURL({ _id: branch.id }, true)).toMatchObject({ type: 'image/jpeg', size: 6 });
  expect(await staff.loadAvatarURL({ _id: user.id })).toBe('');
  expect(await contacts.countContacts()).toBe((await contacts.getContacts()).length);

  // As it comes: the pages have hashed it.
  expect(await firstValueFrom(staff.updatePin(user.id, 'hash$2'))).toBe(true);
  // Only the pin has changed; role and mainBranch are as they were.
  expect(await shop.db.one(user.id)).toMatchObject({ pin: 'hash$2', role: 'leader', mainBranch: true });
  // A branch has no pin to change, so it is refused with false, just like an unknown id.
  expect(await firstValueFrom(staff.updatePin(branch.id, 'hash$2'))).toBe(false);
  expect(await firstValueFrom(staff.updatePin('contacts:gone', 'hash$2'))).toBe(false);
});

it('remembers on this device who works here and where', async () => {
  const user = { _id: (await create({ name: 'Somchai' }))._id, name: 'Somchai' };
  const branch = { _id: 'contacts:profile', name: 'ร้านค้า' };
  const current = async () => [
    (await firstValueFrom(staff.getCurrentUser()))?._id,
    (await firstValueFrom(staff.getCurrentBranch()))?._id,
  ];
  // Somebody without an id isn't remembered, and no record is written for them.
  await staff.setCurrentUser({ name: 'nobody' });
  expect(await current()).toEqual([undefined, undefined]);
  await expect(shop.db.one('local:currentUser')).rejects.toMatchObject({ status: 404 });

  await staff.setCurrentUserAndBranch(user, branch);
  expect(await current()).toEqual([user._id, branch._id]);
  const { _rev } = await shop.db.one('local:currentUser');
  await staff.setCurrentUser(user);
  // The same revision as before: setting the same user again writes nothing.
  expect(await shop.db.one('local:currentUser')).toMatchObject({ _rev, name: 'Somchai' });
  expect(await shop.db.one('local:currentBranch')).toMatchObject({ shopName: 'ร้านค้า', branchName: 'ร้านค้า' });

  // An empty user clears the one remembered.
  await staff.setCurrentUser({});
  await staff.clearCurrentBranch();
  expect(await current()).toEqual([undefined, undefined]);
  await shop.db.close();
  // Resolves true even with the database closed, and the current user and branch read as
  // undefined. Listing the branches does fail.
  expect(await staff.setCurrentUser(user)).toBe(true);
  expect(await current()).toEqual([undefined, undefined]);
  await expect(staff.getBranches()).rejects.toThrow();
  // Opened again so that closing the shop afterwards finds a working database.
  await shop.db.reconnect();
});
