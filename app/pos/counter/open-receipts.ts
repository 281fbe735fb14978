import { Injectable, computed, inject, signal } from '@angular/core';
import { Subject } from 'rxjs';
import type { Party } from '../../../contracts/rules';
import { Receipt, type DocumentLine } from '../../core/documents';
import { Logger } from '../../core/logger';
import { AppServices } from '../../platform/host';
import { ItemServices, ReceiptServices } from '../../services/sale';
import { CustomerDisplayBridge } from './customer-display-bridge';
import { lastDiscountKind } from './discount-kind';
import { KeptPayments, type Payment } from './kept-payments';
import { SaleSettings } from './sale-settings';
import { freshReceipt, recalculate, restoreReceipt } from './slot-receipts';

const SLOTS = 8;
const CURRENT_SLOT = 'current_receipt_index';
/** Changes of a receipt within this time are written together. */
const SAVE_BURST = 300;

/**
 * The eight sales that can be open at once, and which of them is on the counter. Whoever changes a receipt says so
 * with `changed`: its sums, its copy for the next start, the screen and the customer display follow from there.
 */
@Injectable()
export class OpenReceipts {
  readonly receipts = signal<readonly Receipt[]>([new Receipt()]);
  readonly currentIndex = signal(0);
  readonly current = computed(() => this.receipts()[this.currentIndex()] ?? this.receipts()[0]);
  /** Receipts change in place: this counts the changes, for whatever draws them. */
  readonly revision = signal(0);
  /** Another receipt has come onto the counter. */
  readonly shown = new Subject<Receipt>();

  private readonly app = inject(AppServices);
  private readonly services = inject(ReceiptServices);
  private readonly items = inject(ItemServices);
  private readonly settings = inject(SaleSettings);
  private readonly display = inject(CustomerDisplayBridge);
  private readonly payments = new KeptPayments();
  private readonly unsaved = new Map<Receipt, ReturnType<typeof setTimeout>>();
  private staff: { user: Party; branch: Party } = { user: {}, branch: {} };

  /** Fills the slots with what this member of staff has left open at this branch. */
  async initialReceipts(user: Party, branch: Party): Promise<void> {
    this.staff = { user, branch };
    const fresh = Array.from({ length: SLOTS }, (_, index) => this.fresh(index));
    await this.services
      .dropSoldReceipts(fresh[0].storeId)
      .catch((error: unknown) => Logger.warn('sold receipts not dropped', error));
    const { list } = await this.items.getPOSReceipts(branch._id ?? '', user._id ?? '');
    for (const receipt of fresh) {
      const held = list.findLast(({ index }) => index === receipt.index);
      if (held) this.payments.restore(restoreReceipt(receipt, held));
    }
    this.receipts.set(fresh);
    const stored = Number(localStorage.getItem(CURRENT_SLOT));
    this.show(fresh[stored] ? stored : 0);
  }

  select(index: number): void {
    const receipt = this.receipts()[index];
    if (receipt && !receipt.isSyncing && index !== this.currentIndex()) this.show(index);
  }

  /** False once the slot has been emptied, or filled anew: late answers for such a receipt are dropped. */
  isOpen(receipt: Receipt): boolean {
    return this.receipts().includes(receipt);
  }

  /** Money has been taken for it as it stands: nothing on it may change any more. */
  isLocked(receipt: Receipt): boolean {
    return receipt.isSyncing || !!this.paymentOf(receipt);
  }

  /** The payment of a sale that has yet to be stored. */
  paymentOf(receipt: Receipt): Payment | undefined {
    return this.payments.of(receipt);
  }

  keepPayment(receipt: Receipt, payment: Payment): void {
    this.payments.keep(receipt, payment);
    this.redraw();
  }

  forgetPayment(receipt: Receipt): void {
    this.payments.forget(receipt);
  }

  /** With a line, only that one has changed. */
  changed(receipt: Receipt, line?: DocumentLine): void {
    if (!this.isOpen(receipt)) return;
    recalculate(receipt);
    this.redraw();
    if (!this.unsaved.has(receipt))
      this.unsaved.set(
        receipt,
        setTimeout(() => void this.save(receipt), SAVE_BURST),
      );
    if (receipt !== this.current()) return;
    if (line) this.display.showLine(receipt, line);
    else this.display.showReceipt(receipt);
  }

  redraw(): void {
    this.revision.update(count => count + 1);
  }

  /** Writes every change that is still waiting. */
  async flush(): Promise<void> {
    await Promise.all([...this.unsaved.keys()].map(receipt => this.save(receipt)));
  }

  switchVAT(hasVAT: boolean): void {
    this.settings.switchVAT(hasVAT);
    this.applyVAT(this.current());
    this.changed(this.current());
  }

  /** Empties the receipt's slot. The receipt itself stays as it is: it may still be on its way to the printer. */
  resetReceipt(receipt: Receipt): void {
    const index = this.receipts().indexOf(receipt);
    if (index < 0) return Logger.error(`not found any receipts by index[${receipt.index}]`);
    this.cancelSave(receipt);
    this.payments.forget(receipt);
    void receipt.removeFrontReceiptStore();
    this.receipts.update(receipts => receipts.with(index, this.fresh(index)));
    if (index === this.currentIndex()) this.show(index);
  }

  /** Puts the first empty receipt on the counter; false when every slot is taken. */
  findNextReceipt(): Receipt | false {
    const index = this.receipts().findIndex(({ hasItems, isSyncing }) => !hasItems && !isSyncing);
    if (index < 0) return false;
    this.select(index);
    return this.current();
  }

  private show(index: number): void {
    this.currentIndex.set(index);
    localStorage.setItem(CURRENT_SLOT, String(index));
    const receipt = this.current();
    this.applyVAT(receipt);
    this.redraw();
    this.display.showReceipt(receipt);
    this.shown.next(receipt);
  }

  private applyVAT(receipt: Receipt): void {
    if (this.isLocked(receipt)) return;
    const { hasVAT, includeVAT } = this.settings.rules();
    receipt.setVAT(hasVAT, includeVAT);
    if (receipt.hasItems) recalculate(receipt);
  }

  private save(receipt: Receipt): Promise<boolean> {
    this.cancelSave(receipt);
    return receipt.hasItems ? receipt.updateFrontReceiptStore() : receipt.removeFrontReceiptStore();
  }

  private cancelSave(receipt: Receipt): void {
    clearTimeout(this.unsaved.get(receipt));
    this.unsaved.delete(receipt);
  }

  private fresh(index: number): Receipt {
    const till = {
      ...this.staff,
      rules: this.settings.rules(),
      billPrices: this.services.getBillPrices(),
      discountKind: lastDiscountKind(),
      info: this.app.info as object | undefined,
      deviceId: this.app.deviceId?.uuid,
    };
    return freshReceipt(till, index);
  }
}
