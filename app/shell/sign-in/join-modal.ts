/*
 * Registers an account with an e-mail and a password typed twice. The form checks the fields and
 * compares the passwords; register then sends the request through FormDialog and, after a success,
 * closes with the state login. That state makes AuthUIService open the login dialog.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { type AbstractControl, FormBuilder, type ValidationErrors, Validators } from '@angular/forms';
import { focusFirst } from '../../platform/keyboard';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { FormDialog } from './form-dialog';
import { CREDENTIAL_IN_USE, type SignInError } from './sign-in-errors';

/** The confirmation carries the error, so that it shows under its own field. */
function samePasswords(form: AbstractControl): ValidationErrors | null {
  const confirmation = form.get('passwordConfirmation');
  const same = form.get('password')?.value === confirmation?.value;
  // A change in the password field does not run the confirmation's own validators again, so an old
  // notSame has to be removed here.
  if (same) confirmation?.setErrors(null);
  else confirmation?.setErrors({ ...confirmation.errors, notSame: true });
  // The group carries the error too: abcdef against abcdeg makes the whole form invalid, and
  // register refuses it.
  return same ? null : { notSame: true };
}

/** Registers a new account; the user then signs in with it. */
@Component({
  selector: 'sv-join-modal',
  templateUrl: './join-modal.html',
  imports: [SharedCommonModule, SharedFormsModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class JoinModal extends FormDialog {
  readonly registerFormGroup = inject(FormBuilder).nonNullable.group(
    {
      email: ['', [Validators.required, Validators.email]],
      password: ['', [Validators.required, Validators.minLength(6), Validators.maxLength(32)]],
      passwordConfirmation: ['', Validators.required],
    },
    { validators: samePasswords },
  );

  ionViewDidEnter(): void {
    focusFirst(document.querySelector<HTMLElement>('sv-join-modal input'), 'sv-join-modal');
  }

  async register(): Promise<void> {
    if (this.isLoading()) return;
    if (this.registerFormGroup.invalid) return this.refuse(this.registerFormGroup, 'join.toast.fail');
    const { email, password } = this.registerFormGroup.getRawValue();
    // The password goes out untrimmed, so spaces at its ends count towards the 6 to 32 characters.
    if (!(await this.request(() => this.auth.register({ email: email.trim(), password })))) return;
    await this.toast.success(this.i18n.text('join.toast.success'));
    this.gotoLogin();
  }

  gotoLogin(): void {
    this.close({ state: 'login' });
  }

  override async alertAuthError(error: SignInError): Promise<void> {
    if (error.code !== CREDENTIAL_IN_USE) await super.alertAuthError(error);
  }
}
