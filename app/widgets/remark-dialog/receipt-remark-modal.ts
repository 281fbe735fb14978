/*
 * Lets the user edit the reference numbers and remarks of a receipt, with the remark about its
 * customer where there is one. `askReceiptRemarks` opens the dialog, the form is built from
 * `FIELDS` and filled from the receipt, and `submit` closes it with the typed texts or with the
 * resync command. The caller's receipt is only read.
 */
import { ChangeDetectionStrategy, Component, ElementRef, type OnInit, inject, input } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark } from 'ionicons/icons';
import type { Party } from '../../../contracts/rules';
import { ToastService } from '../../platform/alerts';
import type { DialogResult, ModalService } from '../../platform/dialogs';
import { DialogFrame, dialogCloser, openPartyDialog } from '../party-parts';
import { type FieldRules, TextField, focusFault, showFaults, textControls, trimmed } from '../text-fields';

addIcons({ checkmark });

/** As the reference number it is a command: the receipt is to be sent to the server again. */
const RESYNC = 'resync';

/**
 * The label key is made from the argument: 'ref2' gives 'pos.remark.ref2_label'.
 */
const reference = (label: string): FieldRules => ({
  label: `pos.remark.${label}_label`,
  max: 40,
  faults: 'pos.remark.invalid_form.*_ref',
});

/**
 * `faults` is separate from `label` so that two fields can share their fault texts, as the receipt
 * and shop remarks do.
 */
const remark = (label: string, faults: string): FieldRules => ({
  label: `pos.remark.${label}_label`,
  note: `pos.remark.${label}_note`,
  kind: 'lines',
  min: 4,
  max: 320,
  faults: `pos.remark.invalid_form.*_${faults}`,
});

const FIELDS = {
  refNo: reference('ref'),
  refNo2: reference('ref2'),
  documentRemark: remark('receipt_remark', 'receipt_remark'),
  remark: remark('shop_remark', 'receipt_remark'),
  customerRemark: remark('remark', 'remark'),
};

export type ReceiptRemarks = Record<keyof typeof FIELDS, string>;

/**
 * The customer's remark is left out here because it is read from `to`.
 */
export type RemarkedReceipt = Partial<Record<Exclude<keyof ReceiptRemarks, 'customerRemark'>, string | null>> & {
  to?: Party | null;
};

/** With `submit` true either all five remarks, or `action` alone. */
export function askReceiptRemarks(
  modals: ModalService,
  receipt: RemarkedReceipt,
  { withCustomer = true } = {},
): Promise<DialogResult<ReceiptRemarks & { action: typeof RESYNC }>> {
  // The class is declared further down, which works because its name is read only when this
  // function is called, after the module has run.
  return openPartyDialog(modals, ReceiptRemarkModal, 'receipt-remark-modal', { receipt, withCustomer });
}

/** Edits the references and remarks of a receipt and of its customer, and hands them back; it stores nothing. */
@Component({
  selector: 'sv-receipt-remark-modal',
  imports: [DialogFrame, IonButton, IonIcon, TextField, TranslatePipe],
  templateUrl: './receipt-remark-modal.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
class ReceiptRemarkModal implements OnInit {
  readonly receipt = input.required<RemarkedReceipt>();
  /** False for a caller that stores no remark about the customer. */
  readonly withCustomer = input(true);

  protected readonly fields = FIELDS;
  /**
   * A receipt field added to `FIELDS` must be listed here too, or `ngOnInit` won't fill it.
   */
  protected readonly receiptFields = ['refNo', 'refNo2', 'documentRemark', 'remark'] as const;
  protected readonly form = new FormGroup(textControls(FIELDS));
  protected readonly close = dialogCloser<ReceiptRemarks | { action: typeof RESYNC }>();
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly toast = inject(ToastService);

  ngOnInit(): void {
    const receipt = this.receipt();
    for (const name of this.receiptFields) this.form.controls[name].setValue(receipt[name] ?? '');
    // Needs a customer with an id; otherwise the control is disabled.
    if (receipt.to?._id && this.withCustomer()) this.form.controls.customerRemark.setValue(receipt.to.remark ?? '');
    else this.form.controls.customerRemark.disable();
  }

  /**
   * More than a question: when there are faults it also moves the focus through `focusFault`.
   */
  invalid(): boolean {
    if (!showFaults(this.form)) return false;
    focusFault(this.element);
    return true;
  }

  submit(): void {
    if (this.invalid()) return void this.toast.danger('โปรดตรวจสอบข้อมูลให้ถูกต้อง');
    // Unlike `value`, this includes disabled controls, so `customerRemark` is there in either
    // case.
    const typed = this.form.getRawValue();
    this.close(typed.refNo === RESYNC ? { action: RESYNC } : trimmed(typed));
  }
}
