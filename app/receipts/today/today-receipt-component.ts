/*
 * Fills one row of today's list from a receipt and the current day. The number of calendar days
 * between the two chooses the second line: zero shows only the hour of payment, a positive number
 * adds the credit tag and a negative one the past tag.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { differenceInCalendarDays } from 'date-fns';
import type { ListedReceipt } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import { ReceiptHeadline } from '../list/receipt-headline';

/** What a row of today's receipts says. A sale that was dated to another day is marked. */
@Component({
  selector: 'sv-today-receipt-component',
  imports: [ReceiptHeadline, SharedCommonModule],
  host: { class: 'sv-lines' },
  template: `
    <sv-receipt-headline [receipt]="receipt()" canceledText="today_receipt.list.canceled_receipt" />
    <span class="sv-inline sv-quiet">
      @if (daysAhead(); as days) {
        <span class="sv-tag sv-tag-warn">{{ 'today_receipt.list.' + (days > 0 ? 'credit' : 'past') | translate }}</span>
        <span class="sv-cut">{{ receipt().paidAt | dateText }},</span>
      } @else {
        <span>{{ 'today_receipt.list.paid_at_time' | translate }} {{ receipt().paidAt | dateText: 'HH:mm' }},</span>
      }
      <span>{{ total() | currency: 'THB' : 'symbol-narrow' : '1.2-4' }}</span>
    </span>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TodayReceiptComponent {
  readonly receipt = input.required<ListedReceipt>();
  /**
   * Passed in by the page, so that all rows compare with the same day and follow when the page
   * renews it.
   */
  readonly today = input.required<Date>();

  /**
   * A missing or negative total shows as zero.
   */
  protected readonly total = computed(() => Math.max(this.receipt().grandTotal ?? 0, 0));
  /**
   * Counts changes of date, not spans of 24 hours: a receipt of 23:50 yesterday seen at 00:10
   * gives -1. A receipt without a date counts as today's and gives 0, which is falsy and so takes
   * the template's else branch.
   */
  protected readonly daysAhead = computed(() =>
    differenceInCalendarDays(this.receipt().date || this.today(), this.today()),
  );
}
