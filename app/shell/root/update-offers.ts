import { Injectable, inject } from '@angular/core';
import { ToastController } from '@ionic/angular';
import { Logger } from '../../core/logger';
import { AlertServices } from '../../platform/alerts';
import { AppServices, DesktopBridge } from '../../platform/host';
import { PreloaderService } from '../../platform/preloader';
import { I18nService } from '../../platform/texts';

const OFFER_SHOWN = 3_600_000;
const CHECK_AFTER = 5000;

/** Offers the updates that the host has found. */
@Injectable({ providedIn: 'root' })
export class UpdateOffers {
  /** Before the first hand-over an offer is a question, later a notice that can wait. */
  initialApp = true;
  isAppUpdaterError = false;
  toastInstanceAppUpdate: HTMLIonToastElement | undefined;
  /** The user waits for a download. A check that fails is nothing to interrupt a sale for. */
  private isAccepted = false;

  private readonly app = inject(AppServices);
  private readonly bridge = inject(DesktopBridge);
  private readonly alerts = inject(AlertServices);
  private readonly toasts = inject(ToastController);
  private readonly preloader = inject(PreloaderService);
  private readonly i18n = inject(I18nService);

  /** Listens for updates, and lets the host look for one a moment later. */
  initialAppUpdater(): void {
    this.bridge.hostChannel?.on('app-updater', (_event, { action, message }) => {
      if (action === 'update-available') void this.appUpdateAvailablePresent(String(message));
      else if (action === 'download-progress')
        this.preloader.update({ currentBytes: message.transferred, totalBytes: message.total });
      else if (action === 'error' && this.isAccepted) {
        this.isAccepted = false;
        this.preloader.dismiss();
        void this.appUpdaterErrorAlert(message);
      }
    });
    setTimeout(() => this.bridge.hostChannel?.send('app-checking-for-update'), CHECK_AFTER);
  }

  async appUpdateAvailablePresent(version: string, now = false): Promise<void> {
    if (now) {
      this.isAccepted = true;
      this.bridge.hostChannel?.send('app-update');
      return this.preloader.present();
    }
    const update = () => {
      this.toastInstanceAppUpdate = undefined;
      void this.appUpdateAvailablePresent(version, true);
    };
    const header = this.i18n.text('app.updater_title');
    const message = plain(this.i18n.text('app.updater_message', { from: this.app.appVersion, to: version }));
    const submit = this.i18n.text('app.updater_submit');
    if (this.initialApp) {
      const buttons = [
        { text: submit, handler: update },
        { text: 'close', role: 'cancel' },
      ];
      await this.alerts.present({ header, message, backdropDismiss: false, buttons });
    } else await this.showToast(header, message, submit, update);
  }

  async appUpdaterErrorAlert(error: unknown): Promise<void> {
    if (this.isAppUpdaterError) return;
    this.isAppUpdaterError = true;
    Logger.error('update', error);
    const again = await this.alerts.ask({
      message: this.i18n.text('app.updater_error'),
      submit: this.i18n.text('app.update_again'),
      cancel: this.i18n.text('app.skip'),
    });
    this.isAppUpdaterError = false;
    if (!again) return;
    await this.appUpdateAvailablePresent(this.i18n.text('app.new_version'), true);
  }

  private async showToast(header: string, message: string, submit: string, update: () => void): Promise<void> {
    await this.toastInstanceAppUpdate?.dismiss();
    const close = this.i18n.text('alert.close');
    const toast = await this.toasts.create({
      color: 'primary',
      position: 'top',
      duration: OFFER_SHOWN,
      header,
      message,
      buttons: [
        { text: submit, handler: update },
        { text: close, role: 'cancel', handler: () => void (this.toastInstanceAppUpdate = undefined) },
      ],
    });
    this.toastInstanceAppUpdate = toast;
    await toast.present();
  }
}

/** The text marks both versions as strong; alerts show plain text, so that no name in a message can be markup. */
const plain = (text: string) => text.replace(/<\/?strong>/g, '');
