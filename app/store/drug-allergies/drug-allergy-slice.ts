/*
 * Keeps the medicines last found for the drug field, and whether a search is still awaited.
 */
import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import type { ItemRow } from '../../services/products';
import { sliceReducer } from '../frame';
import { DrugAllergyActions } from './drug-allergy-actions';

export interface DrugAllergyState {
  drugAllergies: ItemRow[];
  isLoading: boolean;
}

const initial: DrugAllergyState = { drugAllergies: [], isLoading: false };

/**
 * An answer without rows empties the list. The reset must also clear `isLoading`, because a read
 * that it cuts short sends no answer to do so.
 */
export const drugAllergyReducer = sliceReducer(
  initial,
  [[DrugAllergyActions.requestDrugAllergies, DrugAllergyActions.requestedDrugAllergies, 'isLoading']],
  on(DrugAllergyActions.requestedDrugAllergies, (state, { drugAllergies = [] }) => ({ ...state, drugAllergies })),
  on(DrugAllergyActions.resetDrugAllergies, () => initial),
);

const slice = createFeatureSelector<DrugAllergyState>('drugAllergy');
export const selectFoundMedicines = createSelector(slice, ({ drugAllergies }) => drugAllergies);
