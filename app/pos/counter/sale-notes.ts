import { Injectable, inject } from '@angular/core';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';

const SCANNED_TIME = 1500;
const SELLER_NOTE_TIME = 15_000;
const CUSTOMER_NOTE_TIME = 3_600_000;

/** What somebody has noted about a product or a customer, shown while it concerns the sale on the counter. */
@Injectable()
export class SaleNotes {
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly sellerNotes = new Map<string, number | undefined>();
  private scanned: number | undefined;
  private customerNote: number | undefined;

  /** Only the last scan is confirmed: a pile of them would hide the products. */
  async showScanned(name: string): Promise<void> {
    this.close(this.scanned);
    const message = this.i18n.text('pos.toast.scanned', { name });
    this.scanned = (await this.toast.success(message, false, false, false, SCANNED_TIME))?.toastId;
  }

  /** Ten boxes scanned one by one show their note once, not ten times over. */
  async showSellerNote(note: string | null | undefined): Promise<void> {
    if (!note) return;
    this.close(this.sellerNotes.get(note));
    const shown = await this.toast.info(note, this.i18n.text('pos.toast.seller_remark'), true, false, SELLER_NOTE_TIME);
    this.sellerNotes.set(note, shown?.toastId);
  }

  /** Takes the place of the former customer's. */
  async showCustomerNote(note: string | null | undefined): Promise<void> {
    this.close(this.customerNote);
    if (!note) return;
    const title = this.i18n.text('pos.toast.customer_remark');
    this.customerNote = (await this.toast.info(note, title, true, false, CUSTOMER_NOTE_TIME))?.toastId;
  }

  toastInfoDismiss(): void {
    for (const id of [...this.sellerNotes.values(), this.customerNote]) this.close(id);
    this.sellerNotes.clear();
  }

  private close(id: number | undefined): void {
    if (id !== undefined) this.toast.dismiss(id);
  }
}
