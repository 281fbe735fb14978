/*
 * Signs a user in by e-mail, phone code, guest account or outside provider. Each way runs through
 * the inherited request, which allows one at a time and reports failures, and ends in submit,
 * which closes the dialog. The phone way has two steps: loginWithPhoneNumber stores a
 * verificationId and switches shownState to the code boxes, then confirmCode sends that id with
 * the code. A credential that belongs to another account leads instead to an alert that offers to
 * clear the data and sign in with it.
 */
import {
  ChangeDetectionStrategy,
  Component,
  Injector,
  type OnDestroy,
  type OnInit,
  afterNextRender,
  inject,
  input,
  signal,
} from '@angular/core';
import { FormBuilder, FormControl, type FormGroup, Validators } from '@angular/forms';
import { firstValueFrom } from 'rxjs';
import { AccountExit } from '../../access';
import { Logger } from '../../core/logger';
import { focusFirst } from '../../platform/keyboard';
import type { Verifier } from '../../platform/auth';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { FormDialog } from './form-dialog';
import { internationalPhoneNumber } from './phone-number';
import { CREDENTIAL_IN_USE, type SignInError } from './sign-in-errors';

const GENERIC_ERROR = 'เกิดข้อผิดพลาด โปรดลองใหม่อีกครั้ง';
const INVALID_PHONE = 'โทรศัพท์ไม่ถูกต้อง โปรดลองใหม่อีกครั้ง';
const INVALID_CODE = 'รหัส OTP ไม่ถูกต้อง โปรดลองใหม่อีกครั้ง';

/** Signs the shop's account in, with e-mail and password or with a phone number and a one-time code. */
@Component({
  selector: 'sv-auth-modal',
  templateUrl: './auth-modal.html',
  imports: [SharedCommonModule, SharedFormsModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AuthModal extends FormDialog implements OnInit, OnDestroy {
  /**
   * Decides which fields buildForm creates, and whether the code boxes and the verifier exist at
   * all.
   */
  readonly type = input<'email' | 'phoneNumber'>('phoneNumber');
  readonly state = input<'login' | 'confirmation'>('login');

  /**
   * A writable copy of the state input, which the component cannot set itself; it moves to the
   * code step and back.
   */
  readonly shownState = signal<'login' | 'confirmation'>('login');
  /**
   * Positions counted from 1, as in the control names input_1 to input_6. The methods below count
   * from 0 and add 1.
   */
  readonly inputs = [1, 2, 3, 4, 5, 6];
  /**
   * Built in ngOnInit and not in the constructor, because the fields depend on an input that is
   * not set before then.
   */
  loginFormGroup!: FormGroup<Record<string, FormControl<string>>>;
  confirmationFormGroup: FormGroup<Record<string, FormControl<string>>> | undefined;
  currentIndex = 0;

  private readonly forms = inject(FormBuilder).nonNullable;
  private readonly exit = inject(AccountExit);
  private readonly injector = inject(Injector);
  /**
   * Links the code to the message that was sent; confirmCode refuses to run without it.
   */
  private verificationId: string | undefined;
  private verifier: Verifier | undefined;

  ngOnInit(): void {
    this.shownState.set(this.state());
    this.buildForm();
    if (this.type() !== 'phoneNumber') return;
    this.confirmationFormGroup = this.forms.group(
      Object.fromEntries(this.inputs.map(position => [`input_${position}`, ''])),
    ) as FormGroup<Record<string, FormControl<string>>>;
    this.verifier = this.auth.createRecaptcha('recaptcha-container');
  }

  /**
   * Ionic calls this when the opening transition has ended, so the field that takes focus is
   * already on screen.
   */
  ionViewDidEnter(): void {
    if (this.shownState() === 'confirmation') this.focusBox(this.currentIndex);
    else focusFirst(document.querySelector<HTMLElement>('sv-auth-modal input'), 'sv-auth-modal');
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.verifier?.clear();
    this.verificationId = undefined;
  }

  /** Enter in the form: the one request that this view offers. */
  onEnter(): Promise<void> {
    return this.type() === 'email' ? this.login() : this.loginWithPhoneNumber();
  }

  async login(): Promise<void> {
    if (this.isLoading()) return;
    if (this.loginFormGroup.invalid) return this.refuse(this.loginFormGroup, 'login.toast.fail');
    const { email, password } = this.loginFormGroup.getRawValue();
    // Logging out inside the request puts its failure on the same path as a refused login, and the
    // login is then not tried. The password is sent exactly as typed; only the e-mail is trimmed.
    const signedIn = await this.request(async () => {
      // Whoever is signed in leaves first, so that two accounts never share what a window remembers.
      if (this.auth.user) await this.auth.logout();
      return firstValueFrom(this.auth.login({ email: email.trim(), password }));
    });
    if (signedIn) await this.submit();
  }

  /**
   * Sends the one-time code. An empty field or a missing verifier gives the general message, and a
   * number that cannot be converted gives the phone message; neither sends anything.
   */
  async loginWithPhoneNumber(): Promise<void> {
    if (this.isLoading()) return;
    const typed = this.loginFormGroup.getRawValue()['phoneNumber'];
    const { verifier } = this;
    if (!typed || !verifier) return this.complain(GENERIC_ERROR);
    const number = internationalPhoneNumber(typed);
    if (!number) return this.complain(INVALID_PHONE);
    const sent = await this.request(
      () => this.auth.verifyPhoneNumber(number, verifier),
      async error => {
        Logger.warn('one-time code not sent', error.code);
        // Reset here as well as after a success, because the one verifier made in ngOnInit serves
        // every later attempt.
        verifier.reset();
        if (error.code === 'auth/invalid-phone-number') await this.complain(INVALID_PHONE);
        else await this.alertAuthError(error);
      },
      false,
    );
    if (!sent) return;
    this.verificationId = sent.answer;
    // The state has to change before the focus is asked for, since focusBox waits for the render
    // that shows the boxes.
    this.shownState.set('confirmation');
    this.focusBox(0);
    verifier.reset();
  }

  /** A key in one of the code's boxes becomes its digit, and the next box takes the focus. */
  onInput(event: KeyboardEvent, position: number): void {
    // Named keys such as Backspace or Tab have longer names and keep their normal effect.
    if (event.key.length !== 1) return;
    event.preventDefault();
    event.stopPropagation();
    // With position 2 and key 7, control input_3 becomes 7, currentIndex becomes 3 and the box
    // with id input-4 takes the focus.
    this.confirmationFormGroup?.get(`input_${position + 1}`)?.setValue(event.key);
    // Read before currentIndex moves on. Filling the fifth box sets it to 5 without sending; the
    // key in the sixth then finds it at the end, and a full code goes off by itself.
    const atEnd = this.currentIndex === this.inputs.length - 1;
    this.currentIndex = Math.min(position + 1, this.inputs.length - 1);
    this.box(this.currentIndex)?.focus();
    if (atEnd && this.code.length === this.inputs.length) void this.confirmCode();
  }

  async confirmCode(): Promise<void> {
    if (this.isLoading()) return;
    document.getElementById('confirm-button')?.focus();
    // Both are read once, so the request uses the values that were checked here.
    const { code, verificationId } = this;
    if (code.length < this.inputs.length) return this.complain(INVALID_CODE);
    if (!verificationId) return this.complain(GENERIC_ERROR);
    if (await this.request(() => this.auth.phoneCredential(verificationId, code))) await this.submit();
  }

  async loginWithGuest(): Promise<void> {
    const message = this.i18n.text('login.login_with_guest.description');
    if (!(await this.alerts.ask({ message, submit: this.i18n.text('login.login_with_guest.submit') }))) return;
    // Codes that begin with auth/ get the general message; other errors take the usual path
    // through alertAuthError.
    const signedIn = await this.request(
      () => this.auth.loginWithGuest(),
      error => (error.code?.startsWith('auth/') ? this.complain(GENERIC_ERROR) : this.alertAuthError(error)),
    );
    if (signedIn) await this.submit();
  }

  loginWithFacebook(): Promise<void> {
    return this.loginWithProvider(() => this.auth.loginWithFacebook());
  }

  loginWithGoogle(): Promise<void> {
    return this.loginWithProvider(() => this.auth.loginWithGoogle());
  }

  /**
   * The default failure handler of request calls this method, so the override also covers the
   * e-mail, provider and code requests.
   */
  override async alertAuthError(error: SignInError): Promise<void> {
    if (error.code === CREDENTIAL_IN_USE) await this.alertCredentialAlreadyInUse(error);
    else await super.alertAuthError(error);
  }

  /** The number belongs to another account: this one's data must go before that one can sign in. */
  async alertCredentialAlreadyInUse(error: SignInError): Promise<void> {
    // The backdrop does not dismiss the alert, which leaves the choice to its two buttons: clear
    // and sign in, or return to an empty login form.
    await this.alerts.present({
      header: 'warning',
      cssClass: 'alert-danger',
      backdropDismiss: false,
      message: `คุณต้องทำการล้างข้อมูล ก่อนเข้าสู่ระบบด้วยบัญชี "${error.phoneNumber ?? ''}"`,
      buttons: [
        { text: 'ล้างข้อมูล', handler: () => void this.clearDataAndSignIn(error) },
        { text: 'close', role: 'cancel', handler: () => this.gotoLogin() },
      ],
    });
  }

  /**
   * Builds fresh fields and empties the code boxes, so nothing typed for the former attempt
   * remains.
   */
  gotoLogin(): void {
    this.buildForm();
    this.shownState.set('login');
    this.verifier?.reset();
    this.confirmationFormGroup?.reset();
  }

  gotoRegister(): void {
    this.close({ state: 'register' });
  }

  gotoForgetPassword(): void {
    this.close({ state: 'forget_password' });
  }

  /**
   * A failure to close is logged and not passed on, because the sign-in itself has already
   * succeeded.
   */
  async submit(): Promise<void> {
    try {
      await this.dialogs.modalSubmit();
    } catch (error) {
      // The root page closes the dialog as well once it knows the account.
      Logger.warn('dialog not closed', error);
    }
  }

  /**
   * Takes a function and not a running promise, so the provider is not contacted when request
   * turns the call away as busy.
   */
  private async loginWithProvider(start: () => ReturnType<typeof this.auth.loginWithGoogle>): Promise<void> {
    if (await this.request(start)) await this.submit();
  }

  private async clearDataAndSignIn(error: SignInError): Promise<void> {
    // Clearing must finish first; if it fails, the sign-in with the credential from the refused
    // attempt is not tried.
    const signedIn = await this.request(async () => {
      await this.exit.clearData();
      return this.auth.signInWithCredential(error.credential);
    });
    if (signedIn) await this.submit();
  }

  private buildForm(): void {
    const { required, email } = Validators;
    const fields =
      this.type() === 'email'
        ? { email: ['', [required, email]], password: ['', required] }
        : { phoneNumber: ['', required] };
    this.loginFormGroup = this.forms.group(fields) as unknown as typeof this.loginFormGroup;
  }

  /**
   * Empty boxes add nothing, so the length counts the filled ones: 1, 2, empty, 4, 5, 6 gives
   * 12456, which confirmCode refuses as too short.
   */
  private get code(): string {
    const values = this.confirmationFormGroup?.getRawValue() ?? {};
    return this.inputs.map(position => values[`input_${position}`] ?? '').join('');
  }

  private box(index: number): HTMLElement | null {
    return document.getElementById(`input-${index + 1}`);
  }

  /**
   * Waits for the next render because the boxes may not be in the document yet. The injector is
   * passed since the callers run outside an injection context.
   */
  private focusBox(index: number): void {
    this.currentIndex = index;
    afterNextRender(() => this.box(index)?.focus(), { injector: this.injector });
  }
}
