/*
 * Gives the sign-in dialogs a shared way to send a request, show its failure and close. Subclasses
 * pass their call to request, which blocks a second one through isLoading and hands errors to
 * alertAuthError unless the caller brings its own handler. Messages go through complain, which
 * remembers the toast so that it can leave with the dialog.
 */
import { Directive, type OnDestroy, inject, signal } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { type Observable, firstValueFrom } from 'rxjs';
import { Logger } from '../../core/logger';
import { AlertServices, type ShownToast, ToastService } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { ModalService } from '../../platform/dialogs';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { type SignInError, signInErrorText } from './sign-in-errors';

/** What the sign-in, registration and password-reset dialogs have in common: one request at a time, and its errors. */
@Directive()
export abstract class FormDialog implements OnDestroy {
  readonly isLoading = signal(false);
  protected readonly auth = inject(AuthServices);
  protected readonly i18n = inject(I18nService);
  protected readonly dialogs = inject(ModalService);
  protected readonly toast = inject(ToastService);
  protected readonly alerts = inject(AlertServices);
  protected readonly spinner = inject(SpinnerService);
  /**
   * The latest error toast of this dialog; its id lets ngOnDestroy remove that one and leave
   * others alone.
   */
  private fault: ShownToast | undefined;

  ngOnDestroy(): void {
    this.spinner.hide();
    if (this.fault) this.toast.dismiss(this.fault.toastId);
  }

  /** Says what went wrong, for as long as the dialog is open. */
  protected async complain(message: string): Promise<void> {
    this.fault = await this.toast.danger(message);
  }

  /** Shows the messages under the fields and says why nothing is sent. */
  protected async refuse(form: FormGroup, key: string): Promise<void> {
    form.markAllAsTouched();
    form.markAllAsDirty();
    this.toast.dismiss();
    await this.complain(this.i18n.text(key));
  }

  /** Runs one request; the form keeps its values whatever comes of it. */
  protected async request<Result>(
    start: () => Observable<Result> | Promise<Result>,
    failed: (error: SignInError) => Promise<unknown> = error => this.alertAuthError(error),
    busySign = true,
  ): Promise<{ answer: Result } | undefined> {
    // Returns undefined without calling the failure handler, so a second press is dropped
    // silently.
    if (this.isLoading()) return undefined;
    this.isLoading.set(true);
    this.toast.dismiss();
    if (busySign) this.spinner.show();
    let refusal: SignInError;
    try {
      // Called inside the try, so an error thrown before any promise exists is handled like a
      // rejected one.
      const started = start();
      // The answer is wrapped in an object so that callers can test for success even when the
      // answer itself is empty. An observable counts with its first value; one that completes
      // without a value ends up as a failure.
      return { answer: started instanceof Promise ? await started : await firstValueFrom(started) };
    } catch (error) {
      refusal = error as SignInError;
    } finally {
      // Runs before the failure handler, so the spinner is gone when the message appears and a
      // retry started from there is not turned away as busy.
      this.isLoading.set(false);
      this.spinner.hide();
    }
    await failed(refusal);
    return undefined;
  }

  async alertAuthError(error: SignInError): Promise<void> {
    Logger.warn('sign-in refused', error.code ?? error.message);
    const texts = await this.i18n.getGroup('auth.invalid_form');
    await this.complain(signInErrorText(error, texts, this.i18n.defaultLang));
  }

  /**
   * The data becomes the result that AuthUIService waits for; its state names the next dialog.
   * Callers do not wait, so a failed close is only logged.
   */
  protected close(data: Record<string, unknown>): void {
    this.dialogs.modalEscape(data).catch((error: unknown) => Logger.warn('dialog not closed', error));
  }
}
