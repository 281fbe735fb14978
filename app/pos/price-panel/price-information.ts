/*
 * Lets the discount, the VAT and the notes of one receipt be changed from its totals. Discounts
 * and notes are written straight into the receipt object, and onUpdate tells the parent
 * afterwards; a VAT click emits the wanted state and leaves the receipt as it is. Enter and a
 * click on a price both lead to openNumpadModal, which asks for an amount, checks it against the
 * subtotal and only then stores it.
 */
import { ChangeDetectionStrategy, Component, inject, input, output } from '@angular/core';
import { addIcons } from 'ionicons';
import { chevronDown, ellipsisHorizontal, warning } from 'ionicons/icons';
import { PriceType, roundingOf, type BillPrice, type Receipt } from '../../core/documents';
import { ToastService } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { I18nService } from '../../platform/texts';
import { NumpadPopover } from '../../widgets/keypad';
import { askReceiptRemarks } from '../../widgets/remark-dialog';
import { SharedCommonModule } from '../../widgets/shared';
import { lastDiscountKind, rememberDiscountKind } from '../counter/discount-kind';
import { isDiscountTooHigh } from './bill-discount';

addIcons({ chevronDown, ellipsisHorizontal, warning });

/**
 * The receipt already holds its changes when this is emitted. A discount leaves customerRemark
 * undefined, which differs from null: null means that the notes were saved without one.
 */
export interface PriceUpdate {
  receipt: Receipt;
  /** Given when the notes were saved: the standing note about the buyer, null for none. */
  customerRemark?: string | null;
}

const ROUNDING_NAMES = { satang: 'SATANG', roundUp: 'ROUND UP', roundDown: 'ROUND DOWN', '': '' };

/** The foot of the bill: references, subtotal, discount, VAT and what is to pay. */
@Component({
  selector: 'sv-price-information',
  imports: [SharedCommonModule],
  templateUrl: './price-information.html',
  styleUrl: './price-information.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: {
    class: 'sv-totals',
    tabindex: '3',
    '(keydown.enter)': 'onEnter($event)',
    // The keyboard stays with the products.
    '(mousedown)': '$event.preventDefault()',
  },
})
export class PriceInformation {
  readonly receipt = input.required<Receipt>();
  /** Counts the changes that the receipt has had in place. */
  readonly revision = input(0);
  readonly disabled = input(false);

  readonly onUpdate = output<PriceUpdate>();
  readonly onToggleVAT = output<boolean>();

  protected readonly PriceType = PriceType;
  private readonly keypad = inject(NumpadPopover);
  private readonly modals = inject(ModalService);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);

  /**
   * A getter and not a computed: the receipt is changed in place, so a computed would see the same
   * object and keep its old answer. The first text that isn't empty wins.
   */
  protected get reference(): string | null | undefined {
    const { refNo, refNo2, documentRemark, remark } = this.receipt();
    return refNo || refNo2 || documentRemark || remark;
  }

  protected get rounding(): string {
    return ROUNDING_NAMES[roundingOf(this.receipt().thaiBahtCalculation)];
  }

  protected onEnter(event: Event): void {
    event.stopPropagation();
    const [discount] = this.receipt().billPrices;
    if (discount) void this.openNumpadModal(discount);
  }

  protected onClickPrice(entry: BillPrice, event: Event): void {
    // Emits the opposite of the present state: a receipt with VAT sends false.
    if (entry.slug === 'vat7') this.onToggleVAT.emit(!this.receipt().hasVAT);
    else void this.openNumpadModal(entry, event);
  }

  protected async openReceiptRemarkModal(): Promise<void> {
    // Held before the dialog opens, so that the answer lands in the receipt it was asked for, even
    // if the input has moved on.
    const receipt = this.receipt();
    const answer = await askReceiptRemarks(this.modals, receipt);
    if (!answer.submit || 'action' in answer) return;
    const { refNo, refNo2, documentRemark, remark, customerRemark } = answer;
    Object.assign(receipt, { refNo, refNo2, documentRemark, remark });
    this.onUpdate.emit({ receipt, customerRemark: customerRemark || null });
  }

  /** Nothing is touched until the keypad has given a discount that can be granted. */
  private async openNumpadModal(entry: BillPrice, event?: Event): Promise<void> {
    if (this.disabled()) return;
    // A finger has no tooltip to tell it why.
    if (!entry.editable) return void this.toast.warning(this.i18n.text('pos.price_information.vat7_warning'));
    const receipt = this.receipt();
    // The kind used last goes before the entry's own: after a discount in baht, an entry in
    // percent opens the keypad in baht.
    const type = (lastDiscountKind() ?? entry.priceType) === PriceType.PERCENTAGE ? 'percentage' : 'unit';
    const question = { togglePercentage: true, min: 0, unit: 'pos.price_information.baht', type } as const;
    const answer = await this.keypad.ask(question, { event, backdropDismiss: false });
    if (!answer) return;
    // The answer's own kind is what gets checked and stored, whatever the keypad opened with. At a
    // subtotal of 100, an answer of 150 baht ends in the toast and the entry keeps its old value.
    const kind = answer.type === 'percentage' ? PriceType.PERCENTAGE : PriceType.PRICE;
    if (isDiscountTooHigh(kind, answer.value, receipt.subtotal))
      return void this.toast.danger(this.i18n.text('pos.price_information.toast'));
    Object.assign(entry, { value: answer.value, priceType: kind });
    rememberDiscountKind(kind);
    this.onUpdate.emit({ receipt });
  }
}
