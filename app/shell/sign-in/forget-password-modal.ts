/*
 * Takes an e-mail address, checks it and asks the auth service to start the password reset.
 * Checks, busy state and error messages come from FormDialog. After a success it shows a toast and
 * closes with the state login, which AuthUIService turns into the login dialog.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { FormBuilder, Validators } from '@angular/forms';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { FormDialog } from './form-dialog';
import { CREDENTIAL_IN_USE, type SignInError } from './sign-in-errors';

/** Asks for the e-mail with which a forgotten password is replaced. */
@Component({
  selector: 'sv-forget-password-modal',
  templateUrl: './forget-password-modal.html',
  imports: [SharedCommonModule, SharedFormsModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ForgetPasswordModal extends FormDialog {
  readonly forgetPasswordFormGroup = inject(FormBuilder).nonNullable.group({
    email: ['', [Validators.required, Validators.email]],
  });

  async forgetPassword(): Promise<void> {
    if (this.isLoading()) return;
    if (this.forgetPasswordFormGroup.invalid)
      return this.refuse(this.forgetPasswordFormGroup, 'forget_password.toast.fail');
    const email = this.forgetPasswordFormGroup.getRawValue().email.trim();
    // A failure has already been reported by request; returning here keeps the dialog open with
    // the address still in it.
    if (!(await this.request(() => this.auth.forgetPassword({ email })))) return;
    await this.toast.success(this.i18n.text('forget_password.toast.success'));
    this.gotoLogin();
  }

  gotoLogin(): void {
    this.close({ state: 'login' });
  }

  /**
   * Shows nothing for a credential already in use; the request still counts as failed, so no
   * success toast follows.
   */
  override async alertAuthError(error: SignInError): Promise<void> {
    if (error.code !== CREDENTIAL_IN_USE) await super.alertAuthError(error);
  }
}
