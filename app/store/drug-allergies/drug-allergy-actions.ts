import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { ItemRow } from '../../services/products';

/** The medicines that the drug field of an allergy suggests. */
export const DrugAllergyActions = createActionGroup({
  source: 'DrugAllergy API',
  events: {
    requestDrugAllergies: props<{ find?: string | null }>(),
    requestedDrugAllergies: props<{ drugAllergies?: ItemRow[] }>(),
    resetDrugAllergies: emptyProps(),
  },
});
