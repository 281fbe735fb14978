/*
 * Holds the loyalty cards and the one card last answered, each replaced as a whole by its answer.
 * The pairs given to sliceReducer name the loading flag of each request, so list and card load
 * independently.
 */
import { on } from '@ngrx/store';
import type { LoyaltyCard } from '../../services/people';
import { sliceReducer } from '../frame';
import { LoyaltyCardActions } from './loyalty-card-actions';

export interface LoyaltyCardState {
  loyaltyCards: LoyaltyCard[];
  loyaltyCard?: LoyaltyCard | never[];
  isLoading: boolean;
  isListLoading: boolean;
}

/**
 * The flags start as true, which tells a list not yet loaded from an answer without cards.
 */
const initial: LoyaltyCardState = { loyaltyCards: [], isLoading: true, isListLoading: true };

export const loyaltyCardReducer = sliceReducer(
  initial,
  [
    [LoyaltyCardActions.requestLoyaltyCards, LoyaltyCardActions.requestedLoyaltyCards, 'isListLoading'],
    [LoyaltyCardActions.requestLoyaltyCard, LoyaltyCardActions.requestedLoyaltyCard, 'isLoading'],
  ],
  on(LoyaltyCardActions.requestedLoyaltyCards, (state, { loyaltyCards }) => ({ ...state, loyaltyCards })),
  on(LoyaltyCardActions.requestedLoyaltyCard, (state, { loyaltyCard }) => ({ ...state, loyaltyCard })),
);
