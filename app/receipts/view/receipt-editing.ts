/*
 * Carries out the corrections offered on a viewed receipt. The popover's answer names the method
 * to run, which opens the cost modal or the remark dialog. The cost modal writes its own changes,
 * so the viewed receipt is only loaded again afterwards; changed remarks are written here, and the
 * result is shown directly. The class names no scope of its own, so whoever injects it must also
 * have it provided.
 */
import { Injectable, inject } from '@angular/core';
import { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { ModalService, PopoverServices } from '../../platform/dialogs';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { ReceiptServices } from '../../services/sale';
import { askReceiptRemarks, type ReceiptRemarks } from '../../widgets/remark-dialog';
import { ReceiptEditModal } from '../costs/receipt-edit-modal';
import { ReceiptActionsPopover, type ReceiptAction } from './receipt-actions-popover';
import { ViewedReceipt } from './viewed-receipt';

/**
 * Only these four fields are compared and written; other values in the dialog's answer are
 * ignored.
 */
const REMARKS = ['refNo', 'refNo2', 'documentRemark', 'remark'] as const;

/** Correcting the viewed receipt's remarks and costs, whatever its status, offline too. */
@Injectable()
export class ReceiptEditing {
  private readonly i18n = inject(I18nService);
  private readonly modals = inject(ModalService);
  private readonly popovers = inject(PopoverServices);
  private readonly receipts = inject(ReceiptServices);
  private readonly spinner = inject(SpinnerService);
  private readonly toast = inject(ToastService);
  private readonly viewed = inject(ViewedReceipt);

  async optionActions(receipt: Receipt, event: Event): Promise<void> {
    const action = await this.popovers.create<ReceiptAction>(
      { component: ReceiptActionsPopover, event },
      'actions-popover',
    );
    // The action's type is the name of a method of this class, so both methods must take the
    // receipt as their only argument.
    if (action?.submit) await this[action.type](receipt);
  }

  async openReceiptEditModal(receipt: Receipt): Promise<void> {
    // Receipts of type 'document' are refused here, for costs only; their remarks can still be
    // edited.
    if (receipt.itemType === 'document') return void this.toast.danger('ไม่อนุญาตให้แก้ไขใบเสร็จรับเงินใบนี้ได้');
    const name = 'receipt-edit-modal';
    const { submit } = await this.modals.create(
      { component: ReceiptEditModal, componentProps: { receipt }, cssClass: name },
      name,
    );
    if (submit) await this.viewed.load();
  }

  async openReceiptRemarkModal(receipt: Receipt): Promise<void> {
    const answer = await askReceiptRemarks(this.modals, receipt, { withCustomer: false });
    if (!answer.submit) return;
    // Shown only once the dialog has been answered, and hidden in finally so that a failed write
    // does not leave it up.
    this.spinner.show();
    try {
      await (answer.action === 'resync' ? this.sendAgain(receipt) : this.updateReceiptRemark(receipt, answer));
    } catch (error) {
      Logger.error('receipt not written', receipt._id, error);
      void this.toast.danger(this.i18n.text('database.receipt.view.toast.please_try_again_later'));
    } finally {
      this.spinner.hide();
    }
  }

  private async updateReceiptRemark(receipt: Receipt, typed: Partial<ReceiptRemarks>): Promise<void> {
    // Undefined, null and an empty string count as equal. Stored null and typed '' is no change;
    // stored 'A1' and typed '' is one.
    const edited = REMARKS.filter(name => (typed[name] || '') !== (receipt[name] || ''));
    // An emptied field is written as null: clearing refNo gives { refNo: null }, with the
    // untouched fields left out.
    const fields = Object.fromEntries(edited.map(name => [name, typed[name] || null]));
    // Without changes nothing is written, yet the success message still appears.
    if (edited.length) this.viewed.show(await this.receipts.edit(receipt._id, () => fields));
    void this.toast.success(this.i18n.text('database.receipt.view.toast.updated_remark_success'));
  }

  /** The service tells of its own failures. The goods of a billing note left with their delivery. */
  private async sendAgain(receipt: Receipt): Promise<void> {
    // Gives the service a real Receipt whose own fields can be reassigned without altering the
    // viewed one. The copy is shallow: nested objects such as the lines are shared with the
    // original.
    const copy = Object.assign(new Receipt(receipt.itemType), receipt);
    await this.receipts.sync(copy, 'online', !receipt.billingNote?._id, null, false);
  }
}
