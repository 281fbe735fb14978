/*
 * Connects the export card to the export of the current branch's receipts of today, and turns the
 * service's outcome into the answer that the card expects.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { AppServices } from '../../platform/host';
import { ReceiptServices } from '../../services/sale';
import { ExportCard } from '../list/export-card';

/** Exports today's receipts. */
@Component({
  selector: 'sv-today-receipt-nothing-component',
  imports: [ExportCard],
  host: { class: 'sv-page' },
  template: `<sv-export-card
    texts="today_receipt.nothing"
    emptyText="today_receipt.nothing.toast.not_found_receipt"
    [save]="exportTodayReceipts"
  />`,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TodayReceiptNothingComponent {
  private readonly app = inject(AppServices);
  private readonly receipts = inject(ReceiptServices);

  protected readonly exportTodayReceipts = async (): Promise<boolean> => {
    try {
      await this.receipts.exportTodayReceipts(this.app.branch);
      return true;
    } catch (error) {
      // A thrown array stands for a day without receipts. It becomes false, so the card shows its
      // empty text; anything else is thrown on and gets the card's general failure message.
      const isEmptyDay = Array.isArray(error);
      if (isEmptyDay) return false;
      throw error;
    }
  };
}
