import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { addIcons } from 'ionicons';
import { cloudDone } from 'ionicons/icons';
import type { ListedReceipt } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';

addIcons({ cloudDone });

/** The first line of a receipt's row: its number, and whether it is cancelled or the server has finished with it. */
@Component({
  selector: 'sv-receipt-headline',
  imports: [SharedCommonModule],
  host: { class: 'sv-inline' },
  template: `
    @let row = receipt();
    <span class="sv-cut">{{ row.documentNo }}</span>
    @if (row.status?.startsWith('canceled')) {
      <span class="sv-tag sv-tag-bad">{{ canceledText() | translate }}</span>
    } @else if (row.status === 'paid' && row.$syncedAt && row.inventoryUpdatedAt && row.reportUpdatedAt) {
      <ion-icon class="sv-mark sv-good" name="cloud-done" aria-hidden="true" />
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReceiptHeadline {
  readonly receipt = input.required<ListedReceipt>();
  readonly canceledText = input.required<string>();
}
