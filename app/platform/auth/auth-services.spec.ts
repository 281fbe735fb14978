/*
 * Runs the sign-in service against a test shop and compares what it leaves in browser storage, in
 * the databases and in its stream of sign-in states. Each test calls open(), which starts the shop
 * and records the states. The stub store fills `actions` in the same way, so a test can tell what
 * a sign-out has announced and what a failed one has not. Both lists and localStorage are emptied
 * before a test, and the shop is closed after it.
 */
import { Store } from '@ngrx/store';
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TOKEN_MARKER } from '../../../contracts/gateway';
import { AppLanguage } from '../../core/attachments';
import { CacheStore } from '../../core/database';
import { openTestShop, type ShopOptions, type TestShop } from '../../testing';

let shop: TestShop;
const actions: unknown[] = [];
const states: (string | null)[] = [];
/**
 * AuthServices injects the store as optional: without this stub logout() would skip its dispatch
 * and `actions` would stay empty.
 */
const providers = [{ provide: Store, useValue: { dispatch: (action: unknown) => actions.push(action) } }];

async function open(options?: ShopOptions): Promise<TestShop> {
  // Options come last, so a test that passes its own `providers` replaces the stub store instead
  // of adding to it.
  shop = await openTestShop({ providers, ...options });
  shop.auth.initial().subscribe(user => states.push(user && user.uid));
  return shop;
}
beforeEach(() => {
  localStorage.clear();
  // Emptied in place, because the stub store and the subscription keep pushing to these same
  // arrays.
  actions.length = states.length = 0;
});
afterEach(() => shop.close());

const credentials = () => ({ email: `${crypto.randomUUID()}@shop.test`, password: 'opensesame' });

it('signs out completely, and in again', async () => {
  const { auth, account, db, credentials: own } = await open();
  expect(localStorage.getItem('userType')).toBe('user');
  // getApiToken() resolves with the error when the call fails, and an error is truthy: only a
  // comparison with true proves success.
  expect(await auth.getApiToken(await auth.user!.getIdToken())).toBe(true);
  expect(localStorage.getItem('token')).toBe(TOKEN_MARKER);
  localStorage.setItem('current_receipt_index', '3');
  localStorage.setItem('app_config_language', 'th-TH');

  // logout() closes the database before it removes anything, so a failure here must leave the
  // token, the store and the sign-in state as they were.
  const close = vi.spyOn(db, 'close').mockRejectedValueOnce(new Error('The disk is gone.'));
  expect(await auth.logout()).toBe(false);
  expect([localStorage.getItem('token'), actions, states]).toEqual([TOKEN_MARKER, [], [account]]);
  close.mockRestore();

  expect(await auth.logout()).toEqual({});
  // The language belongs to the program and not to the account, so it is the one key that outlives
  // a sign-out.
  expect([localStorage.length, localStorage.getItem('app_config_language')]).toEqual([1, 'th-TH']);
  expect(CacheStore.instance).toBeUndefined();
  expect(actions).toEqual([{ type: '[Auth API] logout' }]);
  expect(states).toEqual([account, null]);

  await expect(firstValueFrom(auth.login({ ...own, password: 'wrong one' }))).rejects.toMatchObject({
    code: 'auth/wrong-password',
  });
  const { user } = await firstValueFrom(auth.login(own));
  expect([user, states]).toEqual([auth.user, [account, null, account]]);
  expect(await firstValueFrom(auth.reauth(own.email, own.password))).toBe(true);
  expect(await firstValueFrom(auth.reauth(own.email, 'wrong one'))).toBe(false);
});

it('registers the demo account under its own id but without its data, and any account to sign in afterwards', async () => {
  const { auth, account, db, dbCloud } = await open({ guest: true });
  expect([auth.isGuest, localStorage.getItem('userType')]).toEqual([true, 'guest']);
  await db.add('items', { _id: 'items:sample' });
  await dbCloud.add('item_histories', 'sample', { quantity: 7 });
  await CacheStore.addCacheData('open sale', {});
  const own = credentials();
  await firstValueFrom(auth.register(own));
  // Linking keeps the uid, so follow() updates the present user without a new state. Only the
  // sign-out that ends register() adds the null.
  expect([auth.isNewUser, states]).toEqual([true, [account, null]]);

  await firstValueFrom(auth.login(own));
  // The guest flag is worked out anew only when follow() meets a different user or none before,
  // which the sign-out in register() brings about.
  expect([auth.isGuest, auth.user?.uid]).toEqual([false, account]);
  // Logging out closed these stores. They are opened again under the same uid, as otherwise
  // finding nothing would not show that the demo's data is gone.
  CacheStore.initial(account);
  await db.initialDatabase(account, 'savanto', {}, dbCloud, true);
  await dbCloud.initialDatabase(account);
  expect((await db.get('items')).rows).toEqual([]);
  expect(await dbCloud.getDataOnCloud('item_histories', 'sample')).toBeUndefined();
  expect(await CacheStore.getCacheData('open sale')).toBeNull();

  await auth.logout();
  const other = credentials();
  const { user } = await firstValueFrom(auth.register(other));
  // signUp signs the new account in before register() signs it out, hence the uid and then null.
  expect(states.slice(-2)).toEqual([user.uid, null]);
  expect([auth.isNewUser, localStorage.getItem('userUID')]).toEqual([true, null]);
  await firstValueFrom(auth.login(other));
  expect([auth.isNewUser, auth.user?.uid]).toEqual([false, user.uid]);
});

it('says in the language of the program what is not available', async () => {
  const { auth, network } = await open();
  await expect(firstValueFrom(auth.loginWithGoogle())).rejects.toMatchObject({
    code: 'auth/not-available',
    message: expect.stringContaining('อีเมลและรหัสผ่าน'),
  });
  AppLanguage.AppLanguageCode = 'en-US';
  await expect(firstValueFrom(auth.forgetPassword({ email: 'a@shop.test' }))).rejects.toThrow('no mail server');
  network.cut();
  await expect(firstValueFrom(auth.login(credentials()))).rejects.toThrow('check the internet connection');
  // The language is static and beforeEach does not reset it, so it would carry over into the next
  // test.
  AppLanguage.AppLanguageCode = 'th-TH';
});

it('keeps the shop’s profile with its picture', async () => {
  const { auth, db, dbCloud } = await open();
  expect(await auth.getProfile()).toEqual({});
  const avatar = `data:image/png;base64,${btoa('one')}`;
  await auth.updateProfile({ name: 'ร้านยา Dr. A', avatar: { data: avatar, contentType: 'image/png' } });
  // A missing attachment rejects, which is turned into an empty text: '' means that there is no
  // picture.
  const shown = async () => (await db.getAttachment('contacts:profile', 'avatar.jpg').catch(() => new Blob())).text();
  expect(await shown()).toBe('one');
  // The slug keeps Thai consonants but drops vowels, tone marks, spaces and dots: ร้านยา gives รนย
  // and "Dr. A" gives DRA, followed by a colon and the ISO time.
  expect(await auth.getProfile()).toMatchObject({ type: 'contact', slug: expect.stringMatching(/^รนยDRA:20/) });
  await vi.waitFor(() => expect(auth.user).toMatchObject({ displayName: 'ร้านยา Dr. A', photoURL: expect.any(String) }));
  // With a new picture the account is updated only after the upload has an address and the 300 ms
  // debounce has passed, hence the longer wait.
  await vi.waitFor(() => expect(auth.user!.photoURL).toBe('/files/contacts/profile/avatar.jpg'), 5_000);

  // A blob: address means the form still shows the stored picture, so pictureStep() answers
  // 'keep'.
  await auth.updateProfile({ name: 'ร้านยา', avatar: 'blob:http://savanto.localhost/1' });
  expect(await shown()).toBe('one');
  expect(await auth.getProfile()).toMatchObject({ avatar: '' });
  // Without the false, a missing avatar would count as 'remove', since a picture is stored.
  await auth.updateProfile({ name: 'ร้านยาใหม่', taxId: '1' }, false);
  expect(await shown()).toBe('one');
  await vi.waitFor(() => expect(auth.user!.displayName).toBe('ร้านยาใหม่'), 5_000);
  expect(auth.user!.photoURL).toBe('/files/contacts/profile/avatar.jpg');
  const saved = await auth.updateProfile({ name: 'ร้านยา', avatar: '' });
  expect(saved).toMatchObject({ _id: 'contacts:profile', taxId: '1' });
  expect(await shown()).toBe('');
  await vi.waitFor(() => expect(auth.user!.photoURL).toBe(''));
  // The cloud copy is deleted without updateProfile() waiting for it, so this is checked after the
  // debounced photoURL has arrived.
  await expect(dbCloud.downloadStorage('contacts', 'profile', 'avatar.jpg')).rejects.toMatchObject({ status: 404 });
});
