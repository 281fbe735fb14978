import { Injectable, inject } from '@angular/core';
import { AlertController, type AlertButton, type AlertOptions } from '@ionic/angular';
import { Logger } from '../../core/logger';
import { I18nService } from '../texts';
import { openAlert } from './open-alert';

export interface AskOptions {
  /** A ready text, or one of the standard words "warning", "confirm", "successfully". */
  header?: string;
  message: string;
  submit: string;
  cancel?: string;
  danger?: boolean;
}

type Answer = (() => void) | boolean | undefined;

/** Blocking questions and messages, one at a time. */
@Injectable({ providedIn: 'root' })
export class AlertServices {
  private readonly alerts = inject(AlertController);
  private readonly i18n = inject(I18nService);
  private opening: Promise<unknown> | undefined;

  /**
   * Shows one alert. Resolves true once it is on screen, and false when another alert is open: then nothing was
   * asked, and whoever waits for an answer goes on without one.
   */
  async present(options: AlertOptions): Promise<boolean> {
    return (await this.show(options)) !== undefined;
  }

  /** Asks and resolves true when the user agreed. Cancelled, closed or not shown: false. */
  async ask({ submit, ...question }: AskOptions): Promise<boolean> {
    return (await this.choose(question, [submit])) !== undefined;
  }

  /** Resolves with the place of the way that the user took, if any. Enter takes the first. */
  async choose(
    { header = 'warning', message, cancel = 'close', danger }: Omit<AskOptions, 'submit'>,
    ways: string[],
  ): Promise<number | undefined> {
    let taken: number | undefined;
    const alert = await this.show({
      header,
      message,
      cssClass: danger ? 'alert-danger' : undefined,
      backdropDismiss: false,
      buttons: [
        ...ways.map((text, place) => ({ text, handler: () => void (taken = place) })),
        { text: cancel, role: 'cancel' },
      ],
    });
    await alert?.onDidDismiss();
    return taken;
  }

  /** Says something that the user must have read. Resolves when it was closed, or at once when it was not shown. */
  async tell(message: string): Promise<void> {
    const options = { header: 'warning', backdropDismiss: false };
    await (await this.show({ ...options, message, buttons: ['ok'] }))?.onDidDismiss();
  }

  warning(message: string, okText?: string, onOk?: Answer, cancelText?: string | boolean, onCancel?: Answer) {
    return this.doAlert(message, okText, onOk, cancelText, onCancel, { cssClass: 'alert-warning' });
  }

  danger(message: string, okText?: string, onOk?: Answer, cancelText?: string | boolean, onCancel?: Answer) {
    return this.doAlert(message, okText, onOk, cancelText, onCancel, { cssClass: 'alert-danger' });
  }

  /** Reports a failure that must be seen: it waits for an open alert to close. Resolves true when it was closed. */
  async error(message: string, button = 'close', header = 'warning'): Promise<true> {
    const options: AlertOptions = {
      header,
      message,
      cssClass: 'alert-danger',
      backdropDismiss: false,
      buttons: [button],
    };
    let alert = await this.show(options);
    while (!alert) {
      const other = this.opening ?? openAlert()?.onDidDismiss();
      // Nothing is in its way, and yet it wasn't shown: that has been logged.
      if (!other) break;
      await other;
      alert = await this.show(options);
    }
    await alert?.onDidDismiss();
    return true;
  }

  doAlert(
    message: string,
    okText?: string,
    onOk?: Answer,
    cancelText?: string | boolean,
    onCancel?: Answer,
    style: { header?: string; cssClass?: string } = {},
  ): Promise<boolean> {
    const run = (answer: Answer) => void (typeof answer === 'function' && answer());
    const buttons: AlertButton[] = [{ text: okText || 'ok', handler: () => run(onOk) }];
    if (onCancel || cancelText)
      buttons.push({
        text: typeof cancelText === 'string' && cancelText ? cancelText : 'close',
        role: 'cancel',
        handler: () => run(onCancel),
      });
    return this.present({
      header: style.header ?? 'warning',
      cssClass: style.cssClass ?? 'alert-warning',
      message,
      backdropDismiss: false,
      buttons,
    });
  }

  getTop(): Promise<HTMLIonAlertElement | undefined> {
    return Promise.resolve(openAlert());
  }

  /** Headers and buttons may name the standard words: "warning", "confirm", "ok", "close". */
  translateHeaderAndButtonText(options: AlertOptions): AlertOptions {
    const say = (text: string | undefined) => text && this.i18n.word('alert', text);
    return {
      ...options,
      header: say(options.header),
      buttons: options.buttons?.map(button =>
        typeof button === 'string' ? (say(button) ?? '') : { ...button, text: say(button.text) ?? '' },
      ),
    };
  }

  findFirstButton(alert: HTMLElement): HTMLButtonElement | null {
    return alert.querySelector('button');
  }

  /** A dialog below that finishes its own entrance, or a click beside the buttons, would leave Enter without effect. */
  private keepFocus(alert: HTMLIonAlertElement): void {
    let last: HTMLElement | null = this.findFirstButton(alert);
    const watch = new AbortController();
    const onFocus = ({ target }: Event) => {
      if (target instanceof HTMLElement && target.matches('ion-alert :is(button, input, textarea)')) last = target;
      else last?.focus();
    };
    document.addEventListener('focusin', onFocus, { signal: watch.signal });
    void alert.onWillDismiss().then(() => watch.abort());
  }

  private async show(options: AlertOptions): Promise<HTMLIonAlertElement | undefined> {
    if (this.opening || openAlert()) return undefined;
    const opening = (this.opening = this.open(options));
    return opening.finally(() => (this.opening = undefined));
  }

  private async open(options: AlertOptions): Promise<HTMLIonAlertElement | undefined> {
    try {
      const alert = await this.alerts.create(this.translateHeaderAndButtonText(options));
      alert.addEventListener('keydown', event => {
        // The Enter that has led to the question may still be held down: it is no answer.
        if (event.key === 'Enter' && event.repeat) event.preventDefault();
        // Escape backs out where a button does; the kit would answer for none of them.
        if (event.key === 'Escape') alert.querySelector<HTMLElement>('.alert-button-role-cancel')?.click();
      });
      await alert.present();
      // Enter then answers with the main button.
      this.findFirstButton(alert)?.focus();
      this.keepFocus(alert);
      return alert;
    } catch (error) {
      Logger.error('alert not shown', error);
      return undefined;
    }
  }
}
