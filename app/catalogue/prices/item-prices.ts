/*
 * Lists the prices of a product in one branch, a section for each named unit, and opens the
 * dialogs that change them. All prices are read at once into a signal of this component, and the
 * sections are worked out from it, the item and the branch. After a dialog was submitted the
 * parent is told and the prices are read again.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  type OnInit,
  type Type,
} from '@angular/core';
import { addIcons } from 'ionicons';
import { add, logoUsd } from 'ionicons/icons';
import type { BranchLink, ItemRecord, PriceRecord, UnitRecord } from '../../../contracts/rules';
import { isDefaultPrice } from '../../core/documents';
import { ModalService } from '../../platform/dialogs';
import { InventoryActions, Requests, selectItemPricesInUnit } from '../../store';
import { HeldCost } from '../../widgets/held-cost';
import { LoadState } from '../../widgets/load-state';
import { SharedCommonModule } from '../../widgets/shared';
import { isBelowCost } from '../units/unit-rules';
import { ItemPriceCreateModal, ItemPriceEditModal } from './item-price-modal';

addIcons({ add, logoUsd });

/** What a branch asks for each unit of a product, from each kind of customer. */
@Component({
  selector: 'sv-item-prices',
  imports: [SharedCommonModule, HeldCost, LoadState],
  templateUrl: './item-prices.html',
  styleUrl: '../shared/tab.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemPrices implements OnInit {
  readonly item = input.required<ItemRecord>();
  readonly branch = input.required<BranchLink>();
  readonly canWrite = input(false);
  readonly displayCost = input(false);
  readonly toggleCost = input(false);
  readonly onFormSubmit = output();

  /** Of every unit and branch. */
  protected readonly prices = signal<PriceRecord[] | undefined>(undefined);
  protected readonly failure = signal<string | undefined>(undefined);
  /**
   * Units without a name get no section: of the units "piece", "" and "box", two are shown. Until
   * the prices are there, each section is built from an empty list.
   */
  protected readonly sections = computed(() =>
    (this.item().units ?? [])
      .filter(({ name }) => name)
      .map(unit => {
        const select = selectItemPricesInUnit({ unit, branch: this.branch() });
        // The projector is the selector's bare function. It is called with the prices held here,
        // so nothing is read from the store's state.
        const { pricesInBranch, pricesInMainBranch } = select.projector(this.prices() ?? []);
        // The main branch's default price goes along separately, undefined if it has none, next to
        // the branch's own prices.
        return { unit, pricesInBranch, fallback: pricesInMainBranch.find(isDefaultPrice) };
      }),
  );
  /**
   * A template reaches only members of its class, not imported functions.
   */
  protected readonly isBelowCost = isBelowCost;

  private readonly requests = inject(Requests);
  private readonly modals = inject(ModalService);

  ngOnInit(): void {
    void this.refresh();
  }

  /**
   * The former prices stay in view during the request. A failed read takes them away and leaves
   * the code of the failure instead.
   */
  async refresh(): Promise<void> {
    this.failure.set(undefined);
    const read = await this.requests.ask(InventoryActions.requestItemPrices(), InventoryActions.requestedItemPrices);
    this.prices.set(read.ok ? read.answer.prices : undefined);
    if (!read.ok) this.failure.set(read.code);
  }

  protected gotoCreateItemPrice(unit: UnitRecord): Promise<void> {
    return this.open(ItemPriceCreateModal, 'item-price-create-modal', { unit });
  }

  protected gotoEditPriceModal(unit: UnitRecord, price: PriceRecord): Promise<void> {
    return this.open(ItemPriceEditModal, 'item-price-edit-modal', { unit, price });
  }

  /**
   * The item and the branch go to either dialog; `inputs` adds the unit and, for editing, the
   * price. These names must match the inputs of the modal classes.
   */
  private async open(component: Type<unknown>, name: string, inputs: Record<string, unknown>): Promise<void> {
    const componentProps = { item: this.item(), branch: this.branch(), ...inputs };
    const { submit } = await this.modals.create({ component, componentProps, cssClass: 'dialog-form' }, name);
    // Without a submit nothing was written, so there is neither an event nor a new read.
    if (!submit) return;
    this.onFormSubmit.emit();
    await this.refresh();
  }
}
