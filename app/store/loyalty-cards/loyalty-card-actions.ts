/*
 * Pairs the requests for loyalty cards, as a list or by id, with the actions that bring the
 * answers to the slice.
 */
import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { LoyaltyCard } from '../../services/people';

export const LoyaltyCardActions = createActionGroup({
  source: 'CRM API',
  events: {
    requestLoyaltyCards: emptyProps(),
    requestedLoyaltyCards: props<{ loyaltyCards: LoyaltyCard[] }>(),
    requestLoyaltyCard: props<{ id: string }>(),
    /** An empty list when there is no such card. */
    requestedLoyaltyCard: props<{ loyaltyCard: LoyaltyCard | never[] }>(),
  },
});
