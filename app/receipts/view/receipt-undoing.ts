/*
 * Cancels, restores or deletes a receipt through one shared sequence. Each deed hands perform a
 * question, a button and the work; perform asks the user, holds isLoading while the work runs and
 * turns a thrown error into an alert. A receipt that is kept first shows its new status through
 * ViewedReceipt, which also tells the store. Work that goes through calls finish, which reports
 * success and renews the day's sales and the cached stock reads.
 */
import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { format } from 'date-fns';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { CacheStore } from '../../core/database';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { readDate } from '../../core/utils';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { ReceiptServices, type CanceledStatus, type ReceiptUpdateError } from '../../services/sale';
import { ReceiptActions, Requests } from '../../store';
import { ViewedReceipt } from './viewed-receipt';

/** The keys of a deed's question, of the button that agrees, and of the word that it is done. */
type DeedTexts = readonly [question: string, button: string, done: string];

/**
 * The first two keys are looked up under "alert." and the last under "toast.", so a new status
 * needs texts in both places.
 */
const CANCEL: Record<CanceledStatus, DeedTexts> = {
  canceled_and_no_return: ['cancel_description', 'cancel_receipt', 'canceled_receipt_success'],
  canceled_and_return: [
    'cancel_and_return_stock_description',
    'cancel_and_return_stock',
    'canceled_and_return_success',
  ],
};

/**
 * Keyed by plain string because the stored status is looked up as it is. A status without an
 * entry, such as 'paid', makes restoreReceipt return without a question.
 */
const RESTORE: Record<string, DeedTexts | undefined> = {
  canceled_and_no_return: ['canceled_and_no_return_description', 'restore', 'restore_and_no_return_success'],
  canceled_and_return: ['canceled_and_return_description', 'restore_and_pending_stock', 'restore_and_return_success'],
};

/**
 * These are finished words and not keys, since they go to the alert without passing through
 * text().
 */
const RESTORE_WITHOUT_STOCK = {
  message: 'ไม่พบสต๊อกสินค้าที่ถูกคืนสินค้าก่อนหน้านี้ ยืนยันการนำใบเสร็จรับเงินกลับโดยไม่ตัดสต๊อกสินค้า ใช่หรือไม่?',
  submit: 'นำกลับ และไม่ตัดสต๊อกสินค้า',
  cancel: 'ปิด',
  danger: true,
};

/**
 * Recognised by shape, not by class: an ordinary Error has no data field and therefore gets the
 * general message in wordsFor.
 */
const isRefusal = (error: unknown): error is ReceiptUpdateError =>
  typeof error === 'object' && error !== null && 'type' in error && 'data' in error;

/** Cancelling and restoring the viewed receipt: online only, after a question, one at a time. */
@Injectable()
export class ReceiptUndoing {
  readonly isLoading = signal(false);

  private readonly alert = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly i18n = inject(I18nService);
  private readonly page = inject(DestroyRef);
  private readonly receipts = inject(ReceiptServices);
  private readonly requests = inject(Requests);
  private readonly router = inject(Router);
  private readonly toast = inject(ToastService);
  private readonly viewed = inject(ViewedReceipt);

  async cancelReceipt(receipt: Receipt, status: CanceledStatus): Promise<void> {
    // The status is ignored here, as such a receipt is deleted and not marked.
    if (receipt.itemType === 'document') return this.delete(receipt);
    const [question, button, done] = CANCEL[status];
    await this.perform(receipt, question, button, async () => {
      // The view changes after the service has answered. If cancel throws, neither the status nor
      // the success message appears.
      const { canceledAt } = await this.receipts.cancel(receipt, status);
      this.viewed.showStatus({ status, canceledAt });
      this.finish(receipt, this.text(`toast.${done}`));
    });
  }

  async restoreReceipt(receipt: Receipt): Promise<void> {
    const texts = RESTORE[receipt.status ?? ''];
    if (!texts) return;
    const [question, button, done] = texts;
    await this.perform(receipt, question, button, async () => {
      try {
        await this.receipts.restore(receipt);
      } catch (error) {
        // Just this refusal leads to a second question; the others go on to perform. Declining
        // ends the work quietly with the status unchanged, and a failure of the second restore
        // also reaches perform.
        if (!isRefusal(error) || error.type !== 'not_found_stock') throw error;
        if (!(await this.alert.ask(RESTORE_WITHOUT_STOCK))) return;
        await this.receipts.restore(receipt, true);
      }
      // The status 'paid' makes showStatus dispatch the restored action instead of the cancelled
      // one.
      this.viewed.showStatus({ status: 'paid', canceledAt: null });
      this.finish(receipt, this.text(`toast.${done}`));
    });
  }

  /** A receipt over merged billing notes isn't kept: a new one is issued from the note. */
  private delete(receipt: Receipt): Promise<void> {
    return this.perform(receipt, 'document_cancel_description', 'cancel_receipt', async () => {
      const deleted = await this.requests.ask(ReceiptActions.deleteReceipt({ receipt }), ReceiptActions.deletedReceipt);
      // The request reports failure in its answer, so it has to be thrown for perform to show an
      // alert and skip finish.
      if (!deleted.ok) throw new Error(deleted.code);
      this.finish(
        receipt,
        this.i18n.text('database.receipt.page.toast.cancelled_success', { value: receipt.documentNo }),
      );
      // The user may have left during the request, and navigating then would pull them away from
      // another page. Replacing the address keeps the deleted receipt's page out of the history.
      if (!this.page.destroyed) await this.router.navigateByUrl(this.viewed.backPath, { replaceUrl: true });
    });
  }

  private async perform(receipt: Receipt, question: string, button: string, work: () => Promise<void>): Promise<void> {
    const asked = { message: this.text(`alert.${question}`), submit: this.text(`alert.${button}`), danger: true };
    // Checked again after the answer, because the connection may have dropped or another deed
    // begun while the question stood open; isLoading is not set until then.
    if (!this.mayAct() || !(await this.alert.ask(asked)) || !this.mayAct()) return;
    this.isLoading.set(true);
    try {
      await work();
    } catch (error) {
      // Someone else's change has won, so the stored status is fetched and shown before the alert
      // explains the refusal.
      if (isRefusal(error) && error.type === 'already_updated') {
        const stored = await this.receipts.refreshReceipt(receipt._id);
        if (stored) this.viewed.showStatus(stored);
      }
      void this.alert.error(this.wordsFor(error));
    } finally {
      this.isLoading.set(false);
    }
  }

  /**
   * Being offline is told in a toast, while a deed already running refuses silently.
   */
  private mayAct(): boolean {
    if (this.app.appStage.stage === 'online') return !this.isLoading();
    void this.toast.danger(this.text('toast.offline_mode'));
    return false;
  }

  /** The day's sales are those of the receipt's own branch: a search finds other branches' receipts too. */
  private finish({ date, branch }: Receipt, message: string): void {
    void this.toast.success(message);
    const day = readDate(date);
    // Neither renewal is awaited: the deed is already done, so a failure is logged as a warning.
    // Without a readable date the sales are skipped, but the stock reads are still cleared.
    if (day)
      this.receipts
        .updateReceipts(branch?._id || MAIN_BRANCH, format(day, 'yyyy-MM-dd'))
        .catch((error: unknown) => Logger.warn('daily sales not refreshed', error));
    for (const start of ['inventory_stocks:items:', 'inventory_stocks:pending:'])
      CacheStore.clearCacheDataByStartkey(start).catch((error: unknown) => Logger.warn('stock reads kept', error));
  }

  private wordsFor(error: unknown): string {
    // A null rejection stands for a receipt that wasn't found.
    if (error === null) return this.text('alert_error.not_found_receipt');
    if (isRefusal(error)) {
      // Refusals that name no item fill both placeholders with empty text. The type is part of the
      // key, so a new type needs its own text.
      const { itemName = '', unitName = '' } = 'itemName' in error.data ? error.data : {};
      return this.text(`alert_error.${error.type}`, { itemName, unitName });
    }
    Logger.error('receipt not changed', error);
    return this.text('alert_error.please_try_again_later');
  }

  private text(key: string, values?: Record<string, string>): string {
    return this.i18n.text(`database.receipt.view.${key}`, values);
  }
}
