/*
 * Holds the listed promotions and the one that is open in the view or the form. List and single
 * promotion have their own loading flags, tied to their request and answer pairs.
 */
import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import type { Promotion } from '../../core/records';
import { sliceReducer, without } from '../frame';
import { PromotionActions } from './promotion-actions';

interface PromotionState {
  promotions: Promotion[];
  /** Of the view or the form. */
  promotion?: Promotion | null;
  isListLoading: boolean;
  isLoading: boolean;
}

const initial: PromotionState = { promotions: [], isListLoading: true, isLoading: true };

const A = PromotionActions;

/**
 * An open promotion is undefined after a reset and null after an answer of false, so the two cases
 * can be told apart. A created promotion goes to the front of the list without a new request,
 * whatever filters the list was asked with.
 */
export const promotionReducer = sliceReducer(
  initial,
  [
    [A.requestPromotions, A.requestedPromotions, 'isListLoading'],
    [A.requestPromotion, A.requestedPromotion, 'isLoading'],
  ],
  on(A.requestedPromotion, (state, { promotion }) => ({ ...state, promotion: promotion || null })),
  on(A.requestedPromotions, (state, { promotions }) => ({ ...state, promotions: promotions ?? [] })),
  on(A.resetPromotions, state => ({ ...state, promotions: [] })),
  on(A.resetPromotion, state => ({ ...state, promotion: undefined })),
  on(A.createdPromotion, (state, { promotion }) => ({ ...state, promotions: [promotion, ...state.promotions] })),
  on(A.deletedPromotion, (state, { promotion }) => ({
    ...state,
    promotions: promotion ? without(state.promotions, promotion) : state.promotions,
  })),
);

const slice = createFeatureSelector<PromotionState>('promotion');
export const selectPromotions = createSelector(slice, ({ promotions }) => promotions);
