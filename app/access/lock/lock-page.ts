/*
 * Checks the typed password against the signed-in account and, if it is right, dispatches the
 * unlock to the store; the page does not itself navigate to what was locked. Entering clears the
 * device's choice of branch and staff member. Leaving, or being destroyed, sets the stored
 * whenUnlockProfileCompleted back to null, so it does not outlive the visit. A loading flag holds
 * off a second submit and the way back while a check is running.
 */
import {
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  type OnDestroy,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { FormBuilder, Validators } from '@angular/forms';
import { NavController } from '@ionic/angular';
import { Store } from '@ngrx/store';
import { firstValueFrom } from 'rxjs';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { focusFirst } from '../../platform/keyboard';
import { SidebarService } from '../../platform/sidebar';
import { I18nService } from '../../platform/texts';
import { ShopActions } from '../../store';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { AccountExit } from '../account-exit';

/** Asks for the account's password before profiles are managed, and then lets the page that asked go on. */
@Component({
  selector: 'sv-lock-page',
  templateUrl: './lock-page.html',
  styleUrl: './lock-page.css',
  imports: [SharedCommonModule, SharedFormsModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LockPage implements OnDestroy {
  readonly isLoading = signal(false);
  readonly form = inject(FormBuilder).nonNullable.group({ password: ['', Validators.required] });

  private readonly auth = inject(AuthServices);
  private readonly app = inject(AppServices);
  private readonly exit = inject(AccountExit);
  private readonly store = inject(Store);
  private readonly sidebar = inject(SidebarService);
  private readonly navigation = inject(NavController);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');

  get email(): string {
    return this.auth.user?.email ?? '';
  }

  /**
   * Ionic can keep a page alive in its stack, so this work hangs on each entry and not on the
   * creation of the component.
   */
  async ionViewWillEnter(): Promise<void> {
    this.app.view = 'lock';
    this.sidebar.hideSidebar(true);
    await this.clearLocalUserAndBranchToReset();
  }

  ionViewDidEnter(): void {
    focusFirst(this.field().nativeElement, 'sv-lock-page');
  }

  ionViewDidLeave(): void {
    this.store.dispatch(ShopActions.setUnlockProfileMethod({ whenUnlockProfileCompleted: null }));
  }

  /**
   * Covers a page that is destroyed without having fired ionViewDidLeave.
   */
  ngOnDestroy(): void {
    this.store.dispatch(ShopActions.setUnlockProfileMethod({ whenUnlockProfileCompleted: null }));
  }

  /**
   * Does not reject when clearing fails: forgetStaff logs each failure and goes on, so the page
   * can still be entered.
   */
  clearLocalUserAndBranchToReset(): Promise<void> {
    return this.exit.forgetStaff();
  }

  async onSubmit(): Promise<void> {
    if (this.isLoading()) return;
    this.isLoading.set(true);
    this.toast.dismiss();
    try {
      if (!(await this.invalidPassword())) return this.store.dispatch(ShopActions.unlockProfile());
      // Without the server nobody knows whether it is the right one.
      const isOnline = this.app.appStage.stage === 'online';
      await this.toast.danger(this.i18n.text(isOnline ? 'lock.invalid_form.invalid' : 'app.only_online_mode'));
    } finally {
      this.isLoading.set(false);
    }
  }

  /**
   * True means "not proven right": an empty field, any answer but true and a failed call all count
   * as invalid, so in doubt the lock stays shut. The empty field is settled without asking the
   * server.
   */
  async invalidPassword(): Promise<boolean> {
    const { password } = this.form.getRawValue();
    if (!password) return true;
    try {
      // firstValueFrom rejects if the stream ends without a value, so that case lands in the catch
      // too.
      return (await firstValueFrom(this.auth.reauth(this.email, password))) !== true;
    } catch (error) {
      Logger.warn('password not checked', (error as { code?: string }).code);
      return true;
    }
  }

  async back(): Promise<void> {
    if (!this.isLoading()) await this.navigation.navigateRoot('/profile', { replaceUrl: true });
  }
}
