/*
 * Shows a goods receipt and leads it through two steps: taking its goods into stock, then entering
 * it into the register. ViewedDocument holds the receipt, and the offered step, the draft of lot
 * entries and the status row derive from it. Adding runs from the dialog through the service call
 * to showing the returned receipt, then goes straight on to the register. If that last part fails,
 * the goods stay in stock and the button offers the register step alone.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import type { DocumentLine, GoodsReceipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { DateTextPipe } from '../../core/ui';
import { DocumentView, ViewedDocument, headRows, type ViewRow } from '../../documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { DocumentRefusal } from '../../services/documents';
import { GoodsReceiptServices, isInRegister, isInStock, stockLines } from '../../services/purchasing';
import { isServiceFailure, type ServiceFailure } from '../../services/shared';
import { SharedCommonModule } from '../../widgets/shared';
import { inStockWords } from '../in-stock-words';
import { partyRows } from '../views/party-rows';
import { Report9CreateModal } from './report9-create-modal';
import { Report9Draft } from './report9-draft';

/** A goods receipt, and the way of its goods into the stock and into the register of purchases. */
@Component({
  selector: 'sv-goods-receipt-view',
  imports: [DocumentView, SharedCommonModule],
  providers: [DateTextPipe],
  template: `
    <sv-document-view [viewed]="viewed">
      @if (step(); as step) {
        <ion-button foot [disabled]="isBusy()" (click)="step === 'view_report9' ? register() : addToInventory()">
          @if (isBusy()) {
            <ion-spinner slot="start" name="crescent" aria-hidden="true" />
          }
          {{ 'database.goods_receipt.view.button.' + step | translate }}
        </ion-button>
      }
    </sv-document-view>
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GoodsReceiptView {
  private readonly alert = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly dates = inject(DateTextPipe);
  private readonly goodsReceipts = inject(GoodsReceiptServices);
  private readonly modals = inject(ModalService);
  private readonly toast = inject(ToastService);

  protected readonly viewed = new ViewedDocument({
    kind: 'goodsReceipt',
    path: 'goods_receipt',
    groups: received => {
      const head = headRows(received);
      // Inserted before the last head row: with rows a, b, c the order's number lands between b
      // and c.
      head.splice(-1, 0, { label: 'purchase_order', value: received.purchaseOrder?.documentNo });
      return [head, ...partyRows(received), [this.statusRow(received)]];
    },
    rateMark: 'fromZero',
    // Either condition is enough: goods already in stock, or a linked purchase order that has a
    // number.
    hidesEdit: received => isInStock(received) || !!received.purchaseOrder?.documentNo,
  });

  /** What is still to be done, by the key of its button. */
  protected readonly step = computed(() => {
    const received = this.viewed.document();
    // Both steps must be done before the button goes. Stock is asked first below, so a receipt
    // that is in the register but not in stock still gets the import step.
    if (!received || (isInStock(received) && isInRegister(received))) return undefined;
    return isInStock(received) ? 'view_report9' : 'import_into_inventory';
  });

  /**
   * True while a service call runs, not while the dialog is open. It disables the button, and both
   * click handlers return early on it.
   */
  protected readonly isBusy = signal(false);
  /** It belongs to the lines as they were read. */
  private readonly draft = computed(() => new Report9Draft(this.viewed.document()?.items ?? []));

  protected async addToInventory(): Promise<void> {
    const goodsReceipt = this.viewed.document();
    if (!goodsReceipt || this.isBusy() || !this.viewed.mayAct()) return;
    if (!goodsReceipt.hasItems)
      return void this.alert.danger(`ยังไม่พบรายการสินค้าในใบรับสินค้า "${goodsReceipt.documentNo}" โปรดลองใหม่อีกครั้ง`);
    // Read once before the dialog opens, so the entries typed there are the ones that add sends,
    // even if another document is shown meanwhile. After backing out, the next click finds the
    // same draft as long as the document hasn't changed.
    const draft = this.draft();
    const options = { component: Report9CreateModal, componentProps: { draft } };
    if (!(await this.modals.create(options, 'report9-create-modal')).submit) return;
    this.isBusy.set(true);
    // add gives undefined once it has told the user of a refusal itself, so nothing more is said
    // below in that case.
    const added = await this.viewed.perform(() => this.add(goodsReceipt, draft));
    this.isBusy.set(false);
    if (!added) return;
    // Shown before the register entry is tried: if that fails, the view already knows that the
    // goods are in stock and doesn't offer to add them again.
    this.viewed.show(added);
    void this.toast.success('นำเข้าสต๊อกสินค้าสำเร็จ');
    // Follows without another click. importToReport9 reports its own failure and leaves the stock
    // as it is.
    await this.importToReport9(added._id);
  }

  /**
   * The register entry on its own, for a receipt whose goods are in stock but whose entry is still
   * open, as after a failed attempt.
   */
  protected async register(): Promise<void> {
    const goodsReceipt = this.viewed.document();
    if (goodsReceipt && !this.isBusy() && this.viewed.mayAct()) await this.importToReport9(goodsReceipt._id);
  }

  /** Nothing comes back after a refusal that has words of its own. */
  private async add(shown: GoodsReceipt, { entries, date }: Report9Draft): Promise<GoodsReceipt | undefined> {
    const { user, branch = {} } = this.app;
    try {
      const lines = stockLines(shown, entries);
      return (await this.goodsReceipts.addToInventory(shown, user, branch, lines, date?.toISOString())).goodsReceipt;
    } catch (error) {
      // The refusal carries the receipt as it is stored. Showing that one makes the status row and
      // the button follow the stored state instead of the outdated one that was refused.
      if (error instanceof DocumentRefusal && error.reason === 'locked') {
        const stored = error.document as GoodsReceipt;
        this.viewed.show(stored);
        return void this.alert.danger(inStockWords(stored, 'add'));
      }
      // False for an error that is no service failure, undefined for a code without words of its
      // own. Both are thrown on, out of the callback that perform was given.
      const words = isServiceFailure(error) && missingWords(error);
      if (!words) throw error;
      return void this.alert.danger(words);
    }
  }

  private async importToReport9(id: string): Promise<void> {
    this.isBusy.set(true);
    try {
      // A falsy answer counts as a failure without details; a thrown error ends in the catch,
      // which adds them to the message.
      if (!(await this.goodsReceipts.generateReportFromGoodsReceipt([id]))) return this.alertSomethingWrong();
      void this.toast.success('บันทึกข้อมูลรายงาน ข.ย.9 สำเร็จ');
      // The answer doesn't bring the receipt, so it is read again; step then sees the register
      // entry and takes the button away.
      await this.viewed.load();
    } catch (error) {
      Logger.warn('goods receipt not entered into the register', id, error);
      // Anything can be thrown, even null, hence the empty object. The fields are picked by name
      // because JSON.stringify would skip an Error's own message, which isn't enumerable.
      // Undefined fields are left out: an error with only the code 'x' reads [{"code":"x"}].
      const { ok, code, status, message } = (error ?? {}) as Record<string, unknown>;
      this.alertSomethingWrong(`[${JSON.stringify({ ok, code, status, message })}]`);
    } finally {
      // Runs after the early return above as well, so the button comes back whatever the outcome.
      this.isBusy.set(false);
    }
  }

  private alertSomethingWrong(detail = ''): void {
    void this.alert.danger(`ไม่สามารถดำเนินการบันทึกข้อมูลรายงาน ข.ย.9 ได้ โปรดดำเนินการบันทึกข้อมูลรายงานอีกครั้ง ${detail}`);
  }

  private statusRow(received: GoodsReceipt): ViewRow {
    if (!isInStock(received)) return { label: 'status', value: 'รอการนำเข้าสต๊อกสินค้า', tag: 'sv-tag sv-tag-info' };
    // Without a time of adding, the whole bracket is left out and only the success remains.
    const when = received.addedAt ? ` (เมื่อ ${this.dates.transform(received.addedAt)})` : '';
    return { label: 'status', value: `นำเข้าสำเร็จ${when}`, tag: 'sv-tag sv-tag-good' };
  }
}

/**
 * Puts two refusal codes into words, both about a single line that comes in message.item. Any
 * other code gives undefined and stays with the caller. A missing or empty name reads UNKNOWN.
 */
function missingWords({ code, message }: ServiceFailure): string | undefined {
  const line = message['item'] as DocumentLine | undefined;
  const [product, unit] = [line?.displayName || 'UNKNOWN', line?.unit?.name || 'UNKNOWN'];
  if (code === 'not_found_item') return `ไม่พบข้อมูลสินค้า "${product}" ในสต๊อกสินค้า`;
  if (code !== 'not_found_unit') return undefined;
  return `ไม่พบหน่วยนับ "${unit}" ของสินค้า "${product}" โปรดดำเนินการเพิ่มหน่วยนับ ก่อนนำเข้าสต๊อกสินค้า`;
}
