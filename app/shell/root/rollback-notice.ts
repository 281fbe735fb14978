import { Injectable, Injector, inject } from '@angular/core';
import { KEPT_DAYS, type Rollback } from '../../../contracts/history';
import { CloudLink } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { ErrorReporter, Logger } from '../../core/logger';
import { dateInWords } from '../../core/utils';
import { AlertServices } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { Settlement } from '../../services/sale';

const CODE = '[101.2008]';
const SIGN_IN_CODE = '[101.2009]';

/**
 * Tells the people at this till that the server was put back from an older copy, once the host has sent it what it
 * holds. The news waits in the account's database until somebody has closed the message. A copy from before this
 * till's sign-in takes nothing from it until somebody has signed in again: that is said first.
 */
@Injectable({ providedIn: 'root' })
export class RollbackNotice {
  private readonly app = inject(AppServices);
  private readonly db = inject(LocalDatabase);
  private readonly link = inject(CloudLink);
  private readonly alerts = inject(AlertServices);
  private readonly i18n = inject(I18nService);
  private readonly settlement = inject(Settlement);
  private readonly injector = inject(Injector);
  private last: Promise<void> = Promise.resolve();
  /** The account whose start is over: until then the preloader would hide the message. */
  private started: string | undefined;
  private isSignInAsked = false;

  follow(): void {
    this.link.on('online', () => this.look());
    this.link.on('session-ended', () => this.look());
    this.app.syncSubject.subscribe(() => {
      this.started = this.db.userUID;
      this.isSignInAsked = false;
      this.look();
    });
  }

  private look(): void {
    this.last = this.last.then(() => this.tell()).catch((error: unknown) => Logger.warn('rollback not told', error));
  }

  private async tell(): Promise<void> {
    const account = this.started;
    if (!account || account !== this.db.userUID || !this.db.instance) return;
    const { user, isEnded } = await this.link.session();
    // A demo has no password, and nothing to send.
    if (isEnded && !user?.isAnonymous) return this.askForSignIn();
    const rollback = await this.link.call('rollback', account);
    if (!rollback) return;
    ErrorReporter.report({ code: CODE, ...rollback });
    this.readAnew().catch((error: unknown) => Logger.warn('not read anew: the next start does it', error));
    await this.alerts.error(this.textOf(rollback));
    await this.link.call('rollbackTold', account);
  }

  /** The server can't tell a sign-in that it has lost from one that it has ended. */
  private async askForSignIn(): Promise<void> {
    if (this.isSignInAsked) return;
    this.isSignInAsked = true;
    ErrorReporter.report({ code: SIGN_IN_CODE });
    await this.alerts.error(this.i18n.text('app.rollback.sign_in', { code: SIGN_IN_CODE }));
  }

  /** Sales that have come back unsettled are among what is read. */
  private async readAnew(): Promise<void> {
    const { CollectionSync } = await import('../sync');
    await this.injector.get(CollectionSync).syncDatabase([], []);
    await this.settlement.settle();
  }

  private textOf({ copiedAt, sales, refused, isIncomplete }: Rollback): string {
    const text = (key: string, values?: Record<string, unknown>) => this.i18n.text(`app.rollback.${key}`, values);
    const time = dateInWords(copiedAt, 'dd/MM/yyyy HH:mm', '');
    return [
      `${time ? text('happened_at', { time }) : text('happened')} ${CODE}`,
      text('sent', { sales }),
      isIncomplete && text('incomplete', { days: KEPT_DAYS }),
      refused && text('refused', { refused }),
      text('others'),
    ]
      .filter(Boolean)
      .join('\n\n');
  }
}
