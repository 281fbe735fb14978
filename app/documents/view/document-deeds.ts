import { Injectable, inject } from '@angular/core';
import { ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import type { TradeDocument } from '../../core/documents';
import { Logger } from '../../core/logger';
import { DocumentRefusal, type DocumentKind } from '../../services/documents';
import { statusOf } from '../../services/shared';
import { Requests, familyOf } from '../../store';

/** How the pages do something with stored documents: online only, one thing at a time, and a failure is told. */
@Injectable({ providedIn: 'root' })
export class DocumentDeeds {
  private readonly app = inject(AppServices);
  private readonly i18n = inject(I18nService);
  private readonly spinner = inject(SpinnerService);
  private readonly toast = inject(ToastService);
  private readonly requests = inject(Requests);
  private isBusy = false;

  /** Asked before the first question of a deed, so that nobody answers in vain. */
  mayAct(): boolean {
    if (this.app.appStage.stage === 'online') return !this.isBusy;
    void this.toast.danger(this.i18n.text('app.offline_mode'));
    return false;
  }

  /** Why something wasn't done; without a refusal, that something unexpected went wrong. */
  wordsFor(refusal?: DocumentRefusal): string {
    if (!refusal) return this.i18n.text('app.something_wrong');
    const text = this.i18n.text(`document.refused.${refusal.reason}`, { value: refusal.document?.documentNo ?? '' });
    return text.replace(/ +/g, ' ');
  }

  /** The work of a deletion, for `perform`. The list page hears of it, says so and leads away. */
  async delete(kind: DocumentKind, document: TradeDocument): Promise<true> {
    const { actions } = familyOf(kind);
    const asked = await this.requests.ask(actions.delete({ document }), actions.deleted);
    if (asked.ok) return true;
    throw (asked.instead as ReturnType<typeof actions.notDeleted> | undefined)?.refusal ?? new Error(asked.code);
  }

  /** Does the work behind the busy sign. Nothing comes back when it wasn't done. */
  async perform<Result>(work: () => Promise<Result>, failureText?: string): Promise<Result | undefined> {
    if (!this.mayAct()) return undefined;
    this.isBusy = true;
    this.spinner.show();
    try {
      return await work();
    } catch (error) {
      if (error instanceof DocumentRefusal) void this.toast.danger(this.wordsFor(error));
      else if (statusOf(error) === 0) void this.toast.danger(this.i18n.text('app.offline_mode'));
      else {
        Logger.error('deed not done', error);
        void this.toast.warning(failureText ?? this.wordsFor());
      }
      return undefined;
    } finally {
      this.isBusy = false;
      this.spinner.hide();
    }
  }
}
