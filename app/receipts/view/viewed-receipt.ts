/*
 * Holds the receipt of the current route and passes its changes on. The route's data chooses the
 * source and the way back, and RoutedRecord does the loading and keeps the record. Changes go
 * through show, which renews the record, while showStatus also dispatches to the store.
 */
import { Injectable, computed, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { Store } from '@ngrx/store';
import { Receipt } from '../../core/documents';
import { ReceiptActions, Requests } from '../../store';
import { RoutedRecord } from '../../widgets/page-parts';

/** The receipt that the view's address names: from this computer beside today's list, from the cloud otherwise. */
@Injectable()
export class ViewedReceipt {
  private readonly requests = inject(Requests);
  private readonly store = inject(Store);
  private readonly data: { backPath?: string; isLocalReceipt?: boolean } = inject(ActivatedRoute).snapshot.data;
  private readonly routed = new RoutedRecord<Receipt, { receipt: Receipt }>(
    id =>
      this.data.isLocalReceipt
        ? this.requests.ask(ReceiptActions.requestLocalReceipt({ id }), ReceiptActions.requestedLocalReceipt)
        : this.requests.ask(ReceiptActions.requestReceiptByOnline({ id }), ReceiptActions.requestedReceiptByOnline),
    ({ receipt }) => receipt,
  );

  readonly backPath = this.data.backPath ?? '/database/receipt';
  readonly failure = this.routed.failure.asReadonly();
  /**
   * A record counts as gone when its id differs from the route's or it is marked deleted. No
   * record at all isn't gone, so loading can be told apart from a missing receipt.
   */
  readonly isGone = computed(() => {
    const record = this.routed.record();
    return !!record && (record._id !== this.routed.id || ('_deleted' in record && !!record._deleted));
  });
  readonly receipt = computed(() => (this.isGone() ? undefined : this.routed.record()));

  load(): Promise<void> {
    return this.routed.load();
  }

  /** Shows fields that have been stored. */
  show(fields: object): void {
    // A new object is needed for the signal to notify its readers, and building a Receipt keeps
    // the class's methods. Given fields win over the old ones; without a record nothing happens.
    this.routed.record.update(receipt => receipt && Object.assign(new Receipt(receipt.itemType), receipt, fields));
  }

  /** The row in the list follows. */
  showStatus({ status = 'paid', canceledAt }: { status?: string; canceledAt?: string | null }): void {
    // A stored receipt without a status counts as paid.
    this.show({ status, canceledAt });
    const receipt = { _id: this.routed.id };
    if (status === 'paid') this.store.dispatch(ReceiptActions.restoredReceipt({ receipt }));
    else this.store.dispatch(ReceiptActions.canceledReceipt({ receipt, status, canceledAt: canceledAt ?? '' }));
  }
}
