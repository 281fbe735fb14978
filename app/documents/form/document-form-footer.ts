/*
 * Edits a document's discount, VAT choice and remarks and hands them over as footer data. Discount
 * and VAT live in the choices signal, from which the bill prices are computed; the remarks live in
 * a form group. The discount field is a separate control whose value counts only once
 * discountEntered has accepted it. Changes to the choices and to the remarks both end in onChange.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  untracked,
  type OnInit,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { amountOrNull, toNumber } from '../../../contracts/rules';
import { PriceType, type TradeDocument } from '../../core/documents';
import { ToastService } from '../../platform/alerts';
import { ReceiptServices } from '../../services/sale';
import type { NumpadAnswer } from '../../widgets/keypad';
import { InputNumber } from '../../widgets/number-input';
import { SharedCommonModule } from '../../widgets/shared';
import { TextField, textControl, type FieldRules } from '../../widgets/text-fields';
import { billPricesOf, firstChoices, type DocumentFooterData, type FootChoices, type ShopVAT } from './foot-rules';

const TEXTS = 'database.document_form.footer.';
const MAX_DISCOUNT = 888_888;

const remark = (name: string): FieldRules => ({
  label: `${TEXTS}${name}_title`,
  note: `${TEXTS}${name}_subtitle`,
  kind: 'lines',
  min: 4,
  max: 320,
  faults: `${TEXTS}remark_*`,
});

export const DISCOUNT_TOO_HIGH = 'ไม่สามารถกำหนดส่วนลดมากกว่าราคาสินค้าได้';

/** The end of a document's form: discount, VAT, remarks, and the way to delete it. It reads its document once. */
@Component({
  selector: 'sv-document-form-footer',
  imports: [InputNumber, ReactiveFormsModule, SharedCommonModule, TextField],
  templateUrl: './document-form-footer.html',
  styles: `
    :host {
      display: grid;
      gap: var(--sv-gap);
    }
    .prices {
      grid-template-columns: 1fr minmax(max-content, 1fr);
    }
    ion-button {
      justify-self: center;
    }
  `,
  host: { '[attr.title]': 'null' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentFormFooter implements OnInit {
  readonly documentModel = input<TradeDocument | null>();
  /** Says how a new document charges VAT. */
  readonly profile = input<ShopVAT | null>();
  /** Texts, or their keys. */
  readonly title = input('ข้อมูลราคา');
  readonly subtitle = input('แสดงอยู่ส่วนท้ายของเอกสาร');
  readonly deleteText = input('ยกเลิกเอกสาร');
  readonly deletable = input(false);
  readonly discountEnable = input(true);
  readonly vatEnable = input(true);
  /** The user has changed something. */
  readonly onChange = output();
  readonly onDelete = output();

  /**
   * The base on which billPricesOf applies the current choices, fetched once.
   */
  private readonly defaults = inject(ReceiptServices).getBillPrices();
  private readonly toast = inject(ToastService);

  /** The lines stand above and ask for the bill prices before this section has its inputs: so it follows them. */
  protected readonly choices = linkedSignal({
    source: computed(() => `${this.documentModel()?._id} ${!!this.profile()}`),
    // Recomputed when the source string changes, and edits made until then are dropped. The string
    // holds just the id and whether a profile is there: "undefined false" becomes "undefined true"
    // when the profile of a new document arrives. A fresh object with the same id leaves the
    // user's choices alone, and untracked stops the inputs from adding further triggers.
    computation: () => untracked(() => firstChoices(this.documentModel(), this.profile())),
  });
  /** What the lines' foot shows and what is stored. */
  readonly billPrices = computed(() => billPricesOf(this.defaults, this.choices()));

  protected readonly texts = TEXTS;
  protected readonly maxDiscount = MAX_DISCOUNT;
  protected readonly isPercentage = computed(() => this.choices().discountType === PriceType.PERCENTAGE);
  /**
   * includeVAT has three states: null means no VAT, and the two booleans say whether prices
   * contain it. A plain truth test would confuse null with false.
   */
  protected readonly vatChoices = [
    { text: 'none_vat', includeVAT: null },
    { text: 'exclude_vat', includeVAT: false },
    { text: 'include_vat', includeVAT: true },
  ];
  /**
   * Holds what is in the field, which may still be refused; the accepted value is
   * choices().discount.
   */
  protected readonly discount = new FormControl<number | '' | null>(null);
  protected readonly rules = { documentRemark: remark('document_remark'), remark: remark('shop_remark') };
  protected readonly remarks = new FormGroup({
    documentRemark: textControl(this.rules.documentRemark),
    remark: textControl(this.rules.remark),
  });

  constructor() {
    // Covers the remarks alone. Discount and VAT report through choose.
    this.remarks.valueChanges.pipe(takeUntilDestroyed()).subscribe(() => this.onChange.emit());
  }

  ngOnInit(): void {
    const { documentRemark, remark } = this.documentModel() ?? {};
    // Filling in the stored texts is not a change by the user, so no event may leave here. Missing
    // remarks become empty strings.
    this.remarks.setValue({ documentRemark: documentRemark ?? '', remark: remark ?? '' }, { emitEvent: false });
    // Nothing here listens to this control, so setting it needs no such option.
    this.discount.setValue(this.choices().discount);
  }

  getData(): DocumentFooterData {
    const { documentRemark, remark } = this.remarks.getRawValue();
    // An empty remark is stored as null, others are trimmed. hasVAT is false only for the null
    // choice, so VAT included in the price still counts as VAT.
    return {
      billPrices: this.billPrices(),
      documentRemark: documentRemark ? documentRemark.trim() : null,
      remark: remark ? remark.trim() : null,
      hasVAT: this.choices().includeVAT !== null,
    };
  }

  /** From the keypad, which may change the kind as well, or from any other edit of the field. */
  protected discountEntered(answer?: NumpadAnswer): void {
    // An answer from the keypad brings its own kind; any other edit keeps the current one.
    const isPercentage = answer ? answer.type === 'percentage' : this.isPercentage();
    const discount = amountOrNull(this.discount.value);
    // The limit of 100 applies to percentages: 120 percent is refused, while 120 as an amount
    // passes this test.
    if (isPercentage && toNumber(discount) > 100) {
      // Puts the last accepted value back. The choices were not touched, so the kind stays as it
      // was too.
      this.discount.setValue(this.choices().discount);
      return void this.toast.danger(DISCOUNT_TOO_HIGH);
    }
    this.choose({ discount, discountType: isPercentage ? PriceType.PERCENTAGE : PriceType.PRICE });
  }

  protected choose(change: Partial<FootChoices>): void {
    // Merges into a new object, so a VAT choice keeps the discount and the other way round, and
    // the signal sees a change.
    this.choices.update(choices => ({ ...choices, ...change }));
    this.onChange.emit();
  }
}
