/*
 * Opens the login, registration, password and guest dialogs and leads from one to the next. The
 * first three go through open, which waits for the dialog's result and reads from its state which
 * one follows. Each follow-up is awaited inside the one before, so the first promise resolves when
 * the whole chain has ended.
 */
import { Injectable, inject } from '@angular/core';
import { AccountExit } from '../../access';
import { Logger } from '../../core/logger';
import { openAlert } from '../../platform/alerts';
import { type DialogOptions, type DialogResult, ModalService } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { AuthModal } from './auth-modal';
import { ForgetPasswordModal } from './forget-password-modal';
import { GuestModal } from './guest-modal';
import { JoinModal } from './join-modal';

type DialogState = 'login' | 'register' | 'forget_password';

/** Opens the sign-in dialogs one at a time: what one closes with names the next. */
@Injectable({ providedIn: 'root' })
export class AuthUIService {
  private readonly app = inject(AppServices);
  private readonly modal = inject(ModalService);
  private readonly exit = inject(AccountExit);

  openAuthModal(state = 'login', backdropDismiss?: boolean): Promise<void> {
    const options = { component: AuthModal, componentProps: { type: 'email', state }, escapeDismiss: false };
    return this.open('login', 'auth-modal', { ...options, backdropDismiss });
  }

  openJoinModal(): Promise<void> {
    // Leaving with Escape yields the state login, so the user returns to the login dialog instead
    // of ending the chain.
    return this.open('register', 'join-modal', { component: JoinModal, escapeDismissData: { state: 'login' } });
  }

  openForgetPasswordModal(): Promise<void> {
    const options = { component: ForgetPasswordModal, escapeDismissData: { state: 'login' } };
    return this.open('forget_password', 'forget-password-modal', options);
  }

  /** Offers a user of the demo account to leave it and register. */
  async openGuestModal(): Promise<void> {
    // Only a submit leaves the demo account; closing the dialog in another way changes nothing.
    const { submit } = await this.modal.create({ component: GuestModal, cssClass: 'dialog-small' }, 'guest-modal');
    if (submit) await this.exit.leave();
  }

  /**
   * Acts only while the login dialog is the current view, so another dialog is not closed by
   * mistake. No state is passed on, so no next dialog is named.
   */
  async dismissAuthModal(): Promise<void> {
    if (this.app.view !== 'auth-modal') return;
    await this.modal.modalEscape().catch((error: unknown) => Logger.warn('dialog not closed', error));
  }

  private async open(own: DialogState, name: string, options: DialogOptions): Promise<void> {
    // No dialog opens over an alert, and the question that led to the sign-out may still be leaving.
    await openAlert()?.onDidDismiss();
    // Checked after the wait, since the view may have changed meanwhile; a dialog that is already
    // showing is not opened twice.
    if (this.app.view === name) return;
    const { submit, state }: DialogResult<{ state: DialogState }> = await this.modal.create(
      { ...options, cssClass: 'dialog-small' },
      name,
    );
    // A submit ends the chain, as does a result without a state. A dialog that names itself is not
    // opened again. Closing registration with login, for example, passes this line and reaches
    // openAuthModal below.
    if (submit || !state || state === own) return;
    if (state === 'register') await this.openJoinModal();
    else if (state === 'forget_password') await this.openForgetPasswordModal();
    else await this.openAuthModal('login', false);
  }
}
