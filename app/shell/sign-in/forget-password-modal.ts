import { Component, inject } from '@angular/core';
import { FormBuilder, Validators, FormsModule, ReactiveFormsModule } from '@angular/forms';
import { textOf } from '../../platform/texts';
import { FormDialog } from './form-dialog';
import { CREDENTIAL_IN_USE, type SignInError } from './sign-in-errors';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/** Asks for the e-mail with which a forgotten password is replaced. */
@Component({
  selector: 'sv-forget-password-modal',
  templateUrl: './forget-password-modal.html',
  imports: [FormsModule, ReactiveFormsModule, IonButton, TranslatePipe],
})
export class ForgetPasswordModal extends FormDialog {
  readonly forgetPasswordFormGroup = inject(FormBuilder).nonNullable.group({
    email: ['', [Validators.required, Validators.email]],
  });

  async forgetPassword(): Promise<void> {
    if (this.isLoading()) return;
    if (this.forgetPasswordFormGroup.invalid) return this.refuse(this.forgetPasswordFormGroup, 'forget_password.toast');
    const email = this.forgetPasswordFormGroup.getRawValue().email.trim();
    if (!(await this.request(() => this.auth.forgetPassword({ email })))) return;
    const texts = await this.i18n.getGroup('forget_password.toast');
    await this.toast.success(textOf(texts, 'success') || 'ส่งคำร้องขอรหัสผ่านใหม่สำเร็จ โปรดตรวจสอบอีเมลที่ร้องขอ');
    this.gotoLogin();
  }

  gotoLogin(): void {
    this.close({ state: 'login' });
  }

  override async alertAuthError(error: SignInError): Promise<void> {
    if (error.code !== CREDENTIAL_IN_USE) await super.alertAuthError(error);
  }
}
