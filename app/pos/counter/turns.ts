import { Injectable, inject } from '@angular/core';
import { Logger } from '../../core/logger';
import { AlertServices, ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';

/**
 * Scans, picks and changes of buyer are dealt with one after the other, each with its questions, and a payment begins
 * after the last of them: no line and no warning can slip behind it.
 */
@Injectable()
export class Turns {
  private readonly alerts = inject(AlertServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private last: Promise<void> = Promise.resolve();

  /** Never rejects: a failure is told, and the next one has its turn. */
  take(work: () => Promise<unknown>): Promise<void> {
    return (this.last = this.last.then(work).then(
      () => undefined,
      (error: unknown) => {
        Logger.error('sale screen', error);
        void this.toast.danger(this.i18n.text('app.something_wrong'));
      },
    ));
  }

  async allTaken(): Promise<void> {
    for (let seen; seen !== this.last;) await (seen = this.last);
  }

  /** Only one alert can be open: a question that must be asked waits for the one before it. */
  async noAlertOpen(): Promise<void> {
    for (let alert; (alert = await this.alerts.getTop());) await alert.onDidDismiss();
  }
}
