/*
 * Lists the cost of each lot on a receipt and writes back the ones the user changed. The rows are
 * computed from the receipt input, while the typed values stay in the page's input elements and
 * are read only on submit. Submitting parses the fields, asks for confirmation, and only then has
 * the receipt service apply the edits to the stored lines. A failed write leaves the modal open
 * with the typed values.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  signal,
  viewChildren,
  type ElementRef,
} from '@angular/core';
import type { StoredReceiptLine } from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { AlertServices, ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { ReceiptServices } from '../../services/sale';
import { PageBar } from '../../widgets/page-parts';
import { dialogCloser } from '../../widgets/party-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { costRows, withCosts, type CostEdit } from './cost-rows';

/** Corrects the costs that a stored receipt has recorded. Lots, histories and totals stay as they are. */
@Component({
  selector: 'sv-receipt-edit-modal',
  imports: [PageBar, SharedCommonModule],
  templateUrl: './receipt-edit-modal.html',
  styles: ':host { min-height: 0 } .cost { width: 150px }',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReceiptEditModal {
  readonly receipt = input.required<Receipt>();

  /**
   * A line without a unit name gives no row, and one with several lots gives several. A row's
   * index is therefore not its line's index, which is why each row carries its own line and place.
   */
  protected readonly rows = computed(() => costRows(this.receipt().items as unknown as StoredReceiptLine[]));
  protected readonly isLoading = signal(false);
  protected readonly close = dialogCloser<object>();
  private readonly fields = viewChildren<ElementRef<HTMLInputElement>>('cost');
  private readonly alert = inject(AlertServices);
  private readonly i18n = inject(I18nService);
  private readonly receipts = inject(ReceiptServices);
  private readonly toast = inject(ToastService);

  ionViewDidEnter(): void {
    // When no line gives a row there is no field, and nothing is selected.
    this.fields()[0]?.nativeElement.select();
  }

  protected async submit(): Promise<void> {
    // While a write runs, another submit does nothing. Each edit applied raises the lot's count of
    // corrections by one.
    if (this.isLoading()) return;
    const edits = this.typedCosts();
    const message = `ยืนยันการแก้ไขต้นทุนรายการสินค้าของใบเสร็จรับเงิน ${this.receipt().documentNo} ใช่หรือไม่?`;
    // Undefined edits mean a field was refused and the user has been told, so no question follows.
    // An empty list is truthy and does go on to the question.
    if (!edits || !(await this.alert.ask({ message, submit: 'ยืนยันการแก้ไข' }))) return;
    this.isLoading.set(true);
    try {
      // The edits go onto the lines handed in by the service, not onto those on screen. withCosts
      // compares each row's isSettled with the stored line to decide between one lot and all of
      // them.
      await this.receipts.edit(this.receipt()._id, stored => {
        if (!stored) throw new Error('The receipt could not be read.');
        return { items: withCosts(stored.items as StoredReceiptLine[], edits) };
      });
      void this.toast.success('แก้ไขรายการต้นทุนสินค้าสำเร็จ');
      this.close({});
    } catch (error) {
      Logger.error('costs not saved', error);
      void this.toast.danger(this.i18n.text('database.receipt.view.toast.please_try_again_later'));
    } finally {
      this.isLoading.set(false);
    }
  }

  /** Nothing when a field is at fault, which is then named. An untouched or emptied field leaves its lot's cost alone. */
  private typedCosts(): CostEdit[] | undefined {
    const edits: CostEdit[] = [];
    // Rows and fields are paired by index, so the template must render one cost input for each
    // row, in the same order.
    for (const [index, row] of this.rows().entries()) {
      // Thousands separators are dropped: "1,250.50" becomes "1250.50".
      const text = this.fields()[index].nativeElement.value.replaceAll(',', '').trim();
      const costPerUnit = Number(text);
      // Both tests are needed. "1e3" is a finite number but fails the pattern, while "." fits the
      // pattern but converts to NaN. "-5" fails the pattern and, being below zero, gets the
      // message about negative costs; "abc" gets the one about digits.
      if (!/^\d*\.?\d*$/.test(text) || !Number.isFinite(costPerUnit)) {
        const fault = costPerUnit < 0 ? 'ไม่สามารถระบุต้นทุนต่อหน่วยติดลบได้' : 'ต้นทุนต่อหน่วยรองรับเฉพาะตัวเลขเท่านั้น';
        void this.alert.danger(`${row.itemName} (${row.unitName}) ${fault}`);
        return undefined;
      }
      // Number('') is 0, so without the test on text an emptied field would set the cost to zero.
      // A typed "0" is a non-empty string and does set it.
      if (text && costPerUnit !== row.costPerUnit) edits.push({ ...row, costPerUnit });
    }
    // Returned only after every field has passed, so one bad field keeps all the edits from being
    // written.
    return edits;
  }
}
