/*
 * Joins the parts of the receipt page and prepares what its template shows. The component provides
 * the viewed receipt together with its editing, printing and undoing, so these share one instance
 * per view and a change made by one is seen by the others. Facts and bill prices are computed from
 * that receipt and follow it when its status or fields change.
 */
import { CurrencyPipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { addIcons } from 'ionicons';
import { documentOutline, printOutline } from 'ionicons/icons';
import { DateTextPipe } from '../../core/ui';
import { billPriceLabel } from '../../documents';
import { I18nService } from '../../platform/texts';
import { EReceipt } from '../../printouts';
import { LoadState } from '../../widgets/load-state';
import { PageBar, RecordFacts } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { ReceiptEditing } from './receipt-editing';
import { receiptFacts, type Wording } from './receipt-facts';
import { ReceiptPrinting } from './receipt-printing';
import { ReceiptUndoing } from './receipt-undoing';
import { ViewedReceipt } from './viewed-receipt';

// Runs once when the module loads; the template can then name the icons as document-outline and
// print-outline.
addIcons({ documentOutline, printOutline });

/** One stored receipt, beside either list. */
@Component({
  selector: 'sv-receipt-view',
  imports: [EReceipt, LoadState, PageBar, RecordFacts, SharedCommonModule],
  providers: [CurrencyPipe, DateTextPipe, ReceiptEditing, ReceiptPrinting, ReceiptUndoing, ViewedReceipt],
  templateUrl: './receipt-view.html',
  styleUrl: './receipt-view.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReceiptView {
  protected readonly viewed = inject(ViewedReceipt);
  protected readonly editing = inject(ReceiptEditing);
  protected readonly printing = inject(ReceiptPrinting);
  protected readonly undoing = inject(ReceiptUndoing);
  /**
   * Pipes can be injected like services here because the component lists them as providers.
   */
  private readonly currency = inject(CurrencyPipe);
  private readonly dates = inject(DateTextPipe);
  private readonly i18n = inject(I18nService);

  /**
   * Lends the pipes and texts to receiptFacts as plain functions. A time or amount that a pipe
   * turns into null becomes an empty text.
   */
  protected readonly wording: Wording = {
    text: key => this.i18n.text(key),
    time: time => this.dates.transform(time, 'medium') ?? '',
    money: amount => this.currency.transform(amount, 'THB', 'symbol-narrow', '1.2-2') ?? '',
  };

  protected readonly facts = computed(() => {
    const receipt = this.viewed.receipt();
    return receipt && receiptFacts(receipt, this.wording);
  });

  /**
   * The label depends on the entry's value and the text on its price: a price of 0 or none shows
   * "-", while 25 shows as 25.00 with the currency sign.
   */
  protected readonly billPrices = computed(() =>
    (this.viewed.receipt()?.billPrices ?? []).map(entry => ({
      ...billPriceLabel(entry, entry.value ? 'aboveZero' : 'none'),
      price: entry.price ? this.wording.money(entry.price) : '-',
    })),
  );
}
