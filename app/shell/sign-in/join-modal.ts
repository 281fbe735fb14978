import { Component, inject } from '@angular/core';
import {
  type AbstractControl,
  FormBuilder,
  type ValidationErrors,
  Validators,
  FormsModule,
  ReactiveFormsModule,
} from '@angular/forms';
import { focusFirst } from '../../platform/keyboard';
import { textOf } from '../../platform/texts';
import { FormDialog } from './form-dialog';
import { CREDENTIAL_IN_USE, type SignInError } from './sign-in-errors';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

const FOCUS_DELAY = 300;

/** The confirmation carries the error, so that it shows under its own field. */
function samePasswords(form: AbstractControl): ValidationErrors | null {
  const confirmation = form.get('passwordConfirmation');
  const same = form.get('password')?.value === confirmation?.value;
  if (same) confirmation?.setErrors(null);
  else confirmation?.setErrors({ ...confirmation.errors, notSame: true });
  return same ? null : { notSame: true };
}

/** Registers a new account; the user then signs in with it. */
@Component({
  selector: 'sv-join-modal',
  templateUrl: './join-modal.html',
  imports: [FormsModule, ReactiveFormsModule, IonButton, TranslatePipe],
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
    setTimeout(
      () => focusFirst(document.querySelector<HTMLElement>('sv-join-modal input'), 'sv-join-modal'),
      FOCUS_DELAY,
    );
  }

  async register(): Promise<void> {
    if (this.isLoading()) return;
    if (this.registerFormGroup.invalid) return this.refuse(this.registerFormGroup, 'join.toast');
    const { email, password } = this.registerFormGroup.getRawValue();
    if (!(await this.request(() => this.auth.register({ email: email.trim(), password })))) return;
    const texts = await this.i18n.getGroup('join.toast');
    await this.toast.success(textOf(texts, 'success') || 'สมัครสมาชิกสำเร็จ');
    this.gotoLogin();
  }

  gotoLogin(): void {
    this.close({ state: 'login' });
  }

  override async alertAuthError(error: SignInError): Promise<void> {
    if (error.code !== CREDENTIAL_IN_USE) await super.alertAuthError(error);
  }
}
