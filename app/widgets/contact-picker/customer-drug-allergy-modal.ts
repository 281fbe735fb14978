/*
 * Shows a customer's drug allergies out of the store and keeps no list of its own. Opening it
 * dispatches a request, the three signals follow what the store then holds, and closing it clears
 * that state again. A new `customer` input alone asks for nothing; only `refresh` does.
 */
import { ChangeDetectionStrategy, Component, type OnDestroy, type OnInit, inject, input } from '@angular/core';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { medkitOutline, warning } from 'ionicons/icons';
import {
  CustomerActions,
  selectAreDrugAllergiesUnknown,
  selectDrugAllergies,
  selectIsDrugAllergiesLoading,
} from '../../store';
import { Loading } from '../loading';
import { DialogFrame, type ShownParty, dialogCloser } from '../party-parts';
import { SharedCommonModule } from '../shared';

addIcons({ medkitOutline, warning });

/** The drugs that a customer doesn't tolerate. With its button the pharmacist takes note, and sells all the same. */
@Component({
  selector: 'sv-customer-drug-allergy-modal',
  imports: [DialogFrame, Loading, SharedCommonModule],
  templateUrl: './customer-drug-allergy-modal.html',
  styleUrl: './customer-dialogs.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerDrugAllergyModal implements OnInit, OnDestroy {
  readonly customer = input.required<ShownParty>();
  readonly hideSubmit = input(false);

  private readonly store = inject(Store);
  protected readonly allergies = this.store.selectSignal(selectDrugAllergies);
  protected readonly areUnknown = this.store.selectSignal(selectAreDrugAllergiesUnknown);
  protected readonly isLoading = this.store.selectSignal(selectIsDrugAllergiesLoading);
  protected readonly close = dialogCloser();

  ngOnInit(): void {
    // A required input can't be read in the constructor yet, so the first request waits for this
    // hook.
    this.refresh();
  }

  ngOnDestroy(): void {
    // The store outlives the dialog: left there, these allergies could stand under the next
    // customer's name until his own arrive.
    this.store.dispatch(CustomerActions.resetDrugAllergies());
  }

  protected refresh(): void {
    this.store.dispatch(CustomerActions.requestDrugAllergies({ _id: this.customer()._id ?? '' }));
  }
}
