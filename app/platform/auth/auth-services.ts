import { Injectable, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import { ReplaySubject, Subject, catchError, debounceTime, defer, throwError, type Observable } from 'rxjs';
import type { CloudAccount, Credentials, ProfileRequest } from '../../../contracts/cloud-api';
import type { StoredDocument } from '../../../contracts/database';
import { CloudDatabase, CloudLink } from '../../core/cloud';
import { CacheStore, LocalDatabase, type UploadTask } from '../../core/database';
import { ErrorReporter, Logger } from '../../core/logger';
import { RestClient } from '../cloud';
import { DesktopBridge } from '../host';
import { AuthError, inWords } from './auth-error';
import { CloudUser } from './cloud-user';
import {
  PROFILE_ID,
  PROFILE_PICTURE,
  pictureFile,
  pictureStep,
  profileSlug,
  type ProfileChanges,
} from './shop-profile';

export interface SignInResult {
  user: CloudUser;
}

/** A robot check for phone sign-in, as the sign-in dialog handles it. */
export interface Verifier {
  reset(): void;
  clear(): void;
}

const KEYS_OF_ACCOUNT = ['logo', 'userUID', 'userType'];
const KEYS_OF_SIGN_IN = [
  ...KEYS_OF_ACCOUNT,
  'token',
  'inventory_token',
  'syncStatus',
  'isPromptpayQRWithGrandTotal',
  'receiptDiscountPriceType',
  'current_receipt_index',
];

/** Who is signed in, and every way in and out. Sign-in errors carry the server's `code` ("auth/...") unchanged. */
@Injectable({ providedIn: 'root' })
export class AuthServices {
  /** The shop's profile record as last read. */
  profile: StoredDocument | undefined;

  private readonly link = inject(CloudLink);
  private readonly http = inject(RestClient);
  private readonly bridge = inject(DesktopBridge);
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly store = inject(Store, { optional: true });

  private readonly states = new ReplaySubject<CloudUser | null>(1);
  private readonly publicProfiles = new Subject<ProfileRequest>();
  private isFollowing = false;
  private signedIn: CloudUser | null | undefined;
  private guest = false;
  private newUser = false;

  constructor() {
    // Of a burst of changes only the last one is worth a request.
    this.publicProfiles.pipe(debounceTime(300)).subscribe(profile => void this.publish(profile));
  }

  /** Null when signed out, absent before the first sign-in state is known. */
  get user(): CloudUser | null | undefined {
    return this.signedIn;
  }

  /** Whether the account of the last sign-in is the demo account. */
  get isGuest(): boolean {
    return this.guest;
  }

  /** A registration is under way: sign-in state changes are its by-products. */
  get isNewUser(): boolean {
    return this.newUser;
  }

  /** The sign-in state: the present one as soon as it is known, then each change. */
  initial(): Observable<CloudUser | null> {
    if (!this.isFollowing) {
      this.isFollowing = true;
      this.link.on('session', ({ user }) => this.follow(user));
      this.link.session().then(
        ({ user }) => this.follow(user),
        (error: unknown) => {
          Logger.warn('The sign-in state could not be read', error);
          this.follow(null);
        },
      );
    }
    return this.states.asObservable();
  }

  login({ email, password }: Credentials): Observable<SignInResult> {
    return this.signIn(() => this.link.call('signIn', { email, password }));
  }

  loginWithGuest(): Observable<SignInResult> {
    return this.signIn(() => this.link.call('signInAnonymously'));
  }

  loginWithFacebook(): Observable<SignInResult> {
    return this.signInElsewhere();
  }

  loginWithGoogle(): Observable<SignInResult> {
    return this.signInElsewhere();
  }

  loginWithTwitter(): Observable<SignInResult> {
    return this.signInElsewhere();
  }

  /** There is nothing to check for: phone sign-in itself is not available. */
  createRecaptcha(_elementId: string): Verifier {
    return { reset: () => undefined, clear: () => undefined };
  }

  verifyPhoneNumber(_phoneNumber: string, _verifier: Verifier): Observable<string> {
    return this.signInElsewhere();
  }

  phoneCredential(_verificationId: string, _code: string): Observable<SignInResult> {
    return this.signInElsewhere();
  }

  loginWithPhoneNumber(_phoneNumber: string, _verifier: Verifier): Observable<unknown> {
    return this.signInElsewhere();
  }

  async signInWithCredential(_credential: unknown): Promise<SignInResult> {
    this.newUser = false;
    throw new AuthError('auth/not-available');
  }

  /** True when the REST API took the account's token; otherwise false or the failure. Never rejects. */
  async getApiToken(token: string): Promise<unknown> {
    try {
      const answer = await this.http.post('user/init', { token });
      if ((answer.success as unknown) !== true) return false;
      localStorage.setItem('token', answer.access_token);
      return true;
    } catch (error) {
      return error;
    }
  }

  /** Makes the demo account a registered one, without its data, or creates an account. Either is left signed out. */
  register({ email, password }: Credentials): Observable<SignInResult> {
    this.newUser = true;
    const credentials = { email, password };
    return this.asked(async () => {
      const demo = this.user?.isAnonymous ? this.user : undefined;
      const account = await this.link.call(demo ? 'link' : 'signUp', credentials);
      demo?.update(account);
      // The demo's database is gone: so must be its open sales and what the pages hold of it.
      await (demo ? this.logout() : this.link.call('signOut'));
      removeKeys(KEYS_OF_ACCOUNT);
      return { user: demo ?? new CloudUser(this.link, account) };
    });
  }

  forgetPassword({ email }: { email: string }): Observable<void> {
    return this.asked(() => this.link.call('resetPassword', email));
  }

  /** Whether this is the signed-in account's password. */
  reauth(email: string, password: string): Observable<boolean> {
    return defer(async () => {
      try {
        await this.link.call('checkPassword', { email, password });
        return true;
      } catch (error) {
        Logger.warn('reauth', error);
        return false;
      }
    });
  }

  /** The shop's profile record, or an empty record. */
  async getProfile(): Promise<StoredDocument | Record<string, never>> {
    this.profile = await this.readProfile('[116.005]');
    return this.profile ?? {};
  }

  async updateProfile(data: ProfileChanges, withPicture = true): Promise<StoredDocument> {
    const stored = await this.readProfile('[116.006]');
    const { avatar } = data;
    const step = withPicture ? pictureStep(stored, avatar) : 'keep';
    const record: StoredDocument & ProfileChanges = {
      ...stored,
      ...data,
      _id: PROFILE_ID,
      type: 'contact',
      slug: profileSlug(data.name ?? String(stored?.['name'] ?? ''), new Date()),
      // The picture is the attachment. The address that a page shows it under means nothing anywhere else.
      avatar: '',
    };
    if (step === 'replace' && avatar) record._attachments = { [PROFILE_PICTURE]: pictureFile(avatar) };
    if (step === 'remove') delete record._attachments;

    if (!this.db.instance) {
      const error = new Error('updateProfile(): db.instance is not initialized');
      report('[116.009]', error);
      return Promise.reject(false);
    }
    const rev = step === 'remove' && stored ? await this.removePicture(stored) : stored?._rev;
    const displayName = record.name ?? '';
    const written = await this.db.update(PROFILE_ID, rev, record, {}, true, (task: UploadTask) => {
      task
        .then(({ ref }) => ref.getDownloadURL())
        .then(photoURL => this.publicProfiles.next({ displayName, photoURL }))
        .catch((error: unknown) => report('[116.008]', error));
    });
    if (step !== 'replace')
      this.publicProfiles.next({ displayName, photoURL: record._attachments ? (this.user?.photoURL ?? '') : '' });
    if (written.ok && this.profile) Object.assign(this.profile, record, { _rev: written.rev });
    return { ...record, _rev: written.rev, avatar: avatar ?? '' };
  }

  /** Resolves {} when signed out, false when the local database failed to close. */
  async logout(): Promise<Record<string, never> | false> {
    this.bridge.hostChannel?.send('main-close-all-sub-windows', {});
    try {
      await this.db.viewCleanup();
      await this.db.close();
    } catch (error) {
      report('[116.004]', error);
      return false;
    }
    removeKeys(KEYS_OF_SIGN_IN);
    await CacheStore.clearCacheData();
    CacheStore.removeCacheInstance();
    void this.dbCloud.destroy();
    this.store?.dispatch({ type: '[Auth API] logout' });
    await this.link.call('signOut');
    return {};
  }

  private follow(account: CloudAccount | null): void {
    if (account && account.uid === this.signedIn?.uid) return this.signedIn.update(account);
    this.signedIn = account && new CloudUser(this.link, account);
    this.profile = undefined;
    if (account) {
      // Anything but a plain "no" counts as the demo account.
      this.guest = account.isAnonymous !== false;
      localStorage.setItem('userUID', account.uid);
      localStorage.setItem('userType', this.guest ? 'guest' : 'user');
    }
    this.states.next(this.signedIn);
  }

  private signIn(call: () => Promise<CloudAccount>): Observable<SignInResult> {
    this.newUser = false;
    return this.asked(async () => {
      const account = await call();
      return { user: this.user?.uid === account.uid ? this.user : new CloudUser(this.link, account) };
    });
  }

  /** Phones and identity providers need services outside this program. */
  private signInElsewhere(): Observable<never> {
    this.newUser = false;
    return throwError(() => new AuthError('auth/not-available'));
  }

  private asked<Answer>(call: () => Promise<Answer>): Observable<Answer> {
    return defer(call).pipe(catchError((error: unknown) => throwError(() => inWords(error))));
  }

  private async readProfile(code: string): Promise<StoredDocument | undefined> {
    try {
      return await this.db.one(PROFILE_ID);
    } catch (error) {
      report(code, error);
      return undefined;
    }
  }

  /** Answers the revision to write with. */
  private async removePicture(stored: StoredDocument): Promise<string | undefined> {
    try {
      const removed = await this.db.instance!.removeAttachment(PROFILE_ID, PROFILE_PICTURE, stored._rev!);
      // Left in the cloud it would come back with the next look at the profile.
      const path = `${PROFILE_ID.replace(':', '/')}/${PROFILE_PICTURE}`;
      this.dbCloud.deleteAttachment(path).catch((error: unknown) => Logger.warn('deleteAttachment', error));
      return removed.rev;
    } catch (error) {
      report('[116.007]', error);
      return stored._rev;
    }
  }

  private async publish(profile: ProfileRequest): Promise<void> {
    try {
      const account = await this.link.call('updateProfile', profile);
      if (account.uid === this.user?.uid) this.user.update(account);
    } catch (error) {
      Logger.warn('The account’s name and picture could not be changed', error);
    }
  }
}

function removeKeys(keys: string[]): void {
  for (const key of keys) localStorage.removeItem(key);
}

function report(code: string, error: unknown): void {
  Logger.error(code, error);
  ErrorReporter.report({ code, error });
}
