/*
 * Looks up medicines by the beginning of the typed text and hands the rows found to the slice.
 */
import { Injectable, inject } from '@angular/core';
import { InventoryServices } from '../../services/products';
import { normalizedSearch, requestServer } from '../frame';
import { DrugAllergyActions } from './drug-allergy-actions';

@Injectable()
export class DrugAllergyEffects {
  private readonly services = inject(InventoryServices);
  private readonly serve = requestServer();

  readonly search = this.serve.read(DrugAllergyActions.requestDrugAllergies, {
    code: '[153.001]',
    endedBy: [DrugAllergyActions.resetDrugAllergies],
    work: ({ find }) => {
      const startkey = `item:${normalizedSearch(find)}`;
      const range = { startkey, endkey: `${startkey}\uffff` };
      return this.services.getItems([], null, null, 'commonName', ['medicine'], null, range, false, true);
    },
    answer: ({ items }) => DrugAllergyActions.requestedDrugAllergies({ drugAllergies: items }),
  });
}
