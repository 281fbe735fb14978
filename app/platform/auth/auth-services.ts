import { Injectable, inject } from '@angular/core';
import { ReplaySubject, defer, type Observable } from 'rxjs';
import type { CloudAccount, Credentials } from '../../../contracts/cloud-api';
import type { StoredDocument } from '../../../contracts/database';
import { CloudLink } from '../../core/cloud';
import { CloudUser } from './cloud-user';

export interface SignInResult {
  user: CloudUser;
}

/** A robot check for phone sign-in, as the sign-in dialog handles it. */
export interface Verifier {
  reset(): void;
  clear(): void;
}

/** The picture of the shop's profile: a data URL, or one with its content type. */
export type ProfilePicture = string | { data: string; contentType?: string };

/** Who is signed in, and every way in and out. Sign-in errors carry the server's `code` ("auth/...") unchanged. */
@Injectable({ providedIn: 'root' })
export class AuthServices {
  private readonly link = inject(CloudLink);
  private readonly states = new ReplaySubject<CloudUser | null>(1);
  private following = false;
  private signedIn: CloudUser | null | undefined;
  private guest = false;
  private newUser = false;

  /** The shop's profile record as last read. */
  profile: StoredDocument | undefined;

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
    throw new Error('under construction');
  }

  login(credentials: Credentials): Observable<SignInResult> {
    return this.signIn(() => this.link.call('signIn', credentials));
  }

  loginWithGuest(): Observable<SignInResult> {
    return this.signIn(() => this.link.call('signInAnonymously'));
  }

  loginWithFacebook(): Observable<SignInResult> {
    return this.notAvailable();
  }

  loginWithGoogle(): Observable<SignInResult> {
    return this.notAvailable();
  }

  loginWithTwitter(): Observable<SignInResult> {
    return this.notAvailable();
  }

  createRecaptcha(_elementId: string): Verifier {
    return { reset: () => undefined, clear: () => undefined };
  }

  verifyPhoneNumber(_phoneNumber: string, _verifier: Verifier): Observable<string> {
    return this.notAvailable();
  }

  phoneCredential(_verificationId: string, _code: string): Observable<SignInResult> {
    return this.notAvailable();
  }

  loginWithPhoneNumber(_phoneNumber: string, _verifier: Verifier): Observable<unknown> {
    return this.notAvailable();
  }

  signInWithCredential(_credential: unknown): Promise<SignInResult> {
    throw new Error('under construction');
  }

  /** True when the REST API took the account's token; otherwise false or the failure. Never rejects. */
  getApiToken(_idToken: string): Promise<unknown> {
    throw new Error('under construction');
  }

  register(_credentials: Credentials): Observable<SignInResult> {
    throw new Error('under construction');
  }

  forgetPassword(_request: { email: string }): Observable<unknown> {
    throw new Error('under construction');
  }

  /** Whether this is the signed-in account's password. */
  reauth(_email: string, _password: string): Observable<boolean> {
    throw new Error('under construction');
  }

  /** The shop's profile record, or an empty record. */
  getProfile(): Promise<StoredDocument | Record<string, never>> {
    throw new Error('under construction');
  }

  updateProfile(_data: object, _withPicture = true): Promise<StoredDocument> {
    throw new Error('under construction');
  }

  /** Resolves {} when signed out, false when the local database failed to close. */
  logout(): Promise<Record<string, never> | false> {
    throw new Error('under construction');
  }

  private signIn(call: () => Promise<CloudAccount>): Observable<SignInResult> {
    this.newUser = false;
    return defer(async () => ({ user: new CloudUser(this.link, await call()) }));
  }

  private notAvailable(): Observable<never> {
    throw new Error('under construction');
  }
}
