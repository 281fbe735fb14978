/*
 * Fills one row of the receipt list from a single receipt input. The headline component draws the
 * number and state; below it stand the grand total and one more detail. For a receipt of type
 * 'document' that detail is the billing note's number, if it has one; for others it is the time of
 * payment, or the receipt's date when there is none.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { addIcons } from 'ionicons';
import { documentTextOutline } from 'ionicons/icons';
import type { ListedReceipt } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import { ReceiptHeadline } from './receipt-headline';

// Ionicons looks icons up by name, so this one must be registered before the template can draw it.
addIcons({ documentTextOutline });

/** What a row of the receipt list says. */
@Component({
  selector: 'sv-receipt-component',
  imports: [ReceiptHeadline, SharedCommonModule],
  host: { class: 'sv-lines' },
  template: `
    @let row = receipt();
    <sv-receipt-headline [receipt]="row" canceledText="database.receipt.item.canceled_receipt" />
    <span class="sv-inline sv-quiet sv-small">
      <span>{{ 'document.grand_total' | translate }} {{ total() | currency: 'THB' : 'symbol-narrow' : '1.2-2' }}</span>
      @if (row.itemType !== 'document') {
        <span class="sv-cut"
          >— {{ 'document.date' | translate }} {{ row.paidAt || row.date | dateText: 'd/M/yy, HH:mm' }}</span
        >
      } @else if (row.billingNote?.documentNo; as noteNo) {
        <span class="sv-tag sv-tag-info sv-cut"
          ><ion-icon name="document-text-outline" aria-hidden="true" /> {{ noteNo }}</span
        >
      }
    </span>
  `,
  styles: ':host { white-space: nowrap }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReceiptComponent {
  readonly receipt = input.required<ListedReceipt>();
  /**
   * A missing total counts as 0 and a negative one is raised to 0: -20 shows as 0.00, 150.5 as
   * 150.50.
   */
  protected readonly total = computed(() => Math.max(this.receipt().grandTotal ?? 0, 0));
}
