import { DestroyRef, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { Rights, type Deed } from '../../store';

/** The writes of one page or dialog: one at a time, only with the right to them, and their outcome is always told. */
export class Saving {
  readonly isBusy = signal(false);

  private readonly rights = inject(Rights);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly router = inject(Router);
  private readonly owner = inject(DestroyRef);

  async run(deed: Deed, write: () => Promise<unknown>): Promise<void> {
    if (this.isBusy()) return;
    if (!this.rights.may(deed)) return this.refuse('app.only_main_branch_and_leader');
    this.isBusy.set(true);
    try {
      await write();
    } catch (error) {
      Logger.error('not saved', deed, error);
      this.fail();
    } finally {
      this.isBusy.set(false);
    }
  }

  refuse(key: string, values?: Record<string, unknown>): void {
    void this.toast.danger(this.i18n.text(key, values).trim());
  }

  fail(code = ''): void {
    void this.toast.danger(`${this.i18n.text('app.something_wrong')} ${code}`.trim());
  }

  /** Leads on to the address, unless the user has gone elsewhere meanwhile. */
  async succeed(key: string, address?: string): Promise<void> {
    void this.toast.success(this.i18n.text(key));
    if (address && !this.owner.destroyed) await this.router.navigateByUrl(address, { replaceUrl: true });
  }
}
