import { ChangeDetectionStrategy, Component, inject, input, signal, type OnDestroy, type OnInit } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { medkitOutline, warning } from 'ionicons/icons';
import { ModalService } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { PartySync, type StoredAllergy } from '../../services/people';
import { CustomerActions, Requests } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { SharedCommonModule } from '../../widgets/shared';
import type { Person } from '../party-kinds';
import { DrugAllergyModal } from './drug-allergy-modal';

addIcons({ medkitOutline, warning });

/** The drugs that one customer doesn't tolerate. It shows the answer to its own request, never another customer's. */
@Component({
  selector: 'sv-customer-drug-allergy',
  imports: [SharedCommonModule, LoadState],
  templateUrl: './customer-drug-allergy.html',
  styleUrl: '../view/tab.css',
  styles: `
    .sv-heading h2 {
      flex: 1;
      overflow-wrap: anywhere;
      white-space: normal;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerDrugAllergy implements OnInit, OnDestroy {
  readonly customer = input.required<Person>();
  /** Whether an entry may be changed or deleted. Everybody may add one. */
  readonly canWrite = input(false);

  protected readonly allergies = signal<StoredAllergy[] | undefined>(undefined);
  protected readonly areUnknown = signal(false);

  private readonly modals = inject(ModalService);
  private readonly requests = inject(Requests);
  private readonly store = inject(Store);
  private reads = 0;

  constructor() {
    const sync = inject(PartySync);
    sync.allergiesChanged.pipe(takeUntilDestroyed()).subscribe(() => void this.refresh());
    // The list beside this tab may have been open for hours.
    if (inject(AppServices).appStage.stage === 'online') void sync.syncAllergies();
  }

  ngOnInit(): void {
    void this.refresh();
  }

  ngOnDestroy(): void {
    this.store.dispatch(CustomerActions.resetDrugAllergies());
  }

  /** For a new allergy unless one is given. */
  async openDrugAllergyModal(drugAllergy?: StoredAllergy): Promise<void> {
    const componentProps = { customer: this.customer(), drugAllergy };
    const dialog = { component: DrugAllergyModal, componentProps, cssClass: 'dialog-small', escapeKey: 'F8' };
    await this.modals.create(dialog, 'drug-allergy-modal');
    // Also after Escape: it may have come while the allergy was being stored.
    await this.refresh();
  }

  protected async refresh(): Promise<void> {
    const read = ++this.reads;
    const request = CustomerActions.requestDrugAllergies({ _id: this.customer()._id });
    const found = await this.requests.ask(request, CustomerActions.requestedDrugAllergies);
    if (read !== this.reads) return;
    this.areUnknown.set(!found.ok);
    this.allergies.set(found.ok ? found.answer.drugAllergies : undefined);
  }
}
