/*
 * Shows a purchase return order in the shared document view. It only configures ViewedDocument and
 * adds no button or action of its own.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { DocumentView, ViewedDocument, headRows } from '../../documents';
import { partyRows } from './party-rows';

/** A return order is paper only: it takes nothing out of the stock. */
@Component({
  selector: 'sv-purchase-return-order-view',
  imports: [DocumentView],
  template: '<sv-document-view [viewed]="viewed" />',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PurchaseReturnOrderView {
  protected readonly viewed = new ViewedDocument({
    kind: 'purchaseReturnOrder',
    path: 'purchase_return_order',
    // partyRows brings two groups, so three are shown: the head, the supplier's side and the
    // shop's.
    groups: order => [headRows(order), ...partyRows(order)],
    showsZeroSubtotal: true,
    rateMark: 'aboveZero',
  });
}
