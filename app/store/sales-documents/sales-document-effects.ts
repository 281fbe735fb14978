/*
 * Bills the selected delivery notes and merges the selected billing notes, then brings the lists
 * up to date. A request takes its notes from the selection in the store, the sales service does
 * the work, and the answering action sets off a second effect that sends changed rows and removals
 * from the selection to the document families.
 */
import { Injectable, inject } from '@angular/core';
import { Actions, createEffect, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { mergeMap } from 'rxjs';
import { BillingNote, DeliveryNote } from '../../core/documents';
import { DocumentRefusal } from '../../services/documents';
import { SalesDocumentServices } from '../../services/sales-documents';
import { DOCUMENT_FAMILIES } from '../documents';
import { requestServer } from '../frame';
import { SalesDocumentActions } from './sales-document-actions';

const { deliveryNote: deliveries, billingNote: billings } = DOCUMENT_FAMILIES;

/** The batch delivery and the merge. The rows follow them, also those that another till had changed before. */
@Injectable()
export class SalesDocumentEffects {
  private readonly serve = requestServer();
  private readonly actions = inject(Actions);
  private readonly sales = inject(SalesDocumentServices);
  private readonly deliveryNotes = inject(Store).selectSignal(deliveries.selectors.selected);
  private readonly billingNotes = inject(Store).selectSignal(billings.selectors.selected);

  readonly delivery$ = this.serve.write(SalesDocumentActions.delivery, {
    code: '[136.001]',
    // The selection is read when the work starts; the action itself carries none of the notes.
    work: ({ documentRef, user, branch }) => this.sales.deliverAll(this.deliveryNotes(), documentRef, { user, branch }),
    answer: outcome => SalesDocumentActions.delivered(outcome),
  });

  /** Notes that failed stay selected for another try, unless they can't be billed any more. */
  readonly delivered$ = createEffect(() =>
    this.actions.pipe(
      ofType(SalesDocumentActions.delivered),
      mergeMap(({ list, failed }) => {
        // One outcome can hold successes and failures together, so both are handled in the same
        // pass.
        const billed = list.map(({ deliveryNote }) => deliveryNote);
        // A refusal may bring the note as it is now stored. The empty array makes `flatMap` drop
        // failures that bring none.
        const stored = failed.flatMap(({ refusal }) =>
          refusal?.document instanceof DeliveryNote ? refusal.document : [],
        );
        // A failure without a refusal, such as a broken line, isn't final, so its note stays
        // selected.
        const over = failed.filter(({ refusal }) => isFinal(refusal)).map(({ deliveryNote }) => deliveryNote);
        // With three notes, one billed, one refused as 'locked' and one failed without a refusal,
        // the first two leave the selection and the third can be tried again.
        return [
          deliveries.actions.changed({ documents: [...billed, ...stored] }),
          ...[...billed, ...over].map(document => deliveries.actions.removeSelected({ document })),
        ];
      }),
    ),
  );

  readonly merge$ = this.serve.write(SalesDocumentActions.mergeBillingNotes, {
    code: '[138.001]',
    // `type` and the issuer are taken out so that `header` holds just the fields of the merge.
    work: ({ type: _, user, branch, ...header }) =>
      this.sales.merge(this.billingNotes(), header, { user, branch }).catch((error: unknown) => {
        // Returned as a value, the refusal reaches `answer` and becomes `notMergedBillingNotes`
        // with its document; thrown on, it would be an ordinary failed request.
        if (error instanceof DocumentRefusal) return error;
        throw error;
      }),
    answer: outcome =>
      outcome instanceof DocumentRefusal
        ? SalesDocumentActions.notMergedBillingNotes({ refusal: outcome })
        : SalesDocumentActions.mergedBillingNotes(outcome),
  });

  readonly merged$ = createEffect(() =>
    this.actions.pipe(
      ofType(SalesDocumentActions.mergedBillingNotes),
      mergeMap(({ sources }) => [billings.actions.changed({ documents: sources }), billings.actions.outdated()]),
    ),
  );

  readonly notMerged$ = createEffect(() =>
    this.actions.pipe(
      ofType(SalesDocumentActions.notMergedBillingNotes),
      mergeMap(({ refusal }) => {
        const { document } = refusal;
        // Without a billing note in the refusal there is no row to change, and the empty array
        // emits nothing.
        if (!(document instanceof BillingNote)) return [];
        const changed = billings.actions.changed({ documents: [document] });
        // The row is updated in either case, but a note refused for a reason that can pass stays
        // selected.
        return isFinal(refusal) ? [changed, billings.actions.removeSelected({ document })] : [changed];
      }),
    ),
  );
}

/** Its row has no tick box any more, so nobody could take it out of the selection by hand. */
const isFinal = (refusal?: DocumentRefusal): boolean => ['gone', 'locked', 'canceled'].includes(refusal?.reason ?? '');
