import { createAction, props } from '@ngrx/store';
import type { DocumentRefusal } from '../../services/documents';
import type { BatchOutcome, BillingHeader, Issuer, Merge, MergeHeader } from '../../services/sales-documents';

/** The deeds that are done with what is selected in a list. */
export const SalesDocumentActions = {
  delivery: createAction('[DeliveryNote API] delivery', props<Issuer & { documentRef: BillingHeader }>()),
  delivered: createAction('[DeliveryNote API] delivered', props<BatchOutcome>()),
  mergeBillingNotes: createAction('[BillingNote API] mergeBillingNotes', props<Issuer & MergeHeader>()),
  mergedBillingNotes: createAction('[BillingNote API] mergedBillingNotes', props<Merge>()),
  notMergedBillingNotes: createAction('[BillingNote API] notMergedBillingNotes', props<{ refusal: DocumentRefusal }>()),
};
