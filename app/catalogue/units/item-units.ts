/*
 * Shows the units of one product and opens the dialogs that add or change one. The list and its
 * smallest unit are derived from the item input, so no copy is kept here and a change shows once
 * the parent hands in a new item. An edit that was submitted is announced to the parent; adding a
 * unit ends without that output.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { addIcons } from 'ionicons';
import { scaleOutline } from 'ionicons/icons';
import type { ItemRecord, UnitRecord } from '../../../contracts/rules';
import { isNumeric } from '../../core/utils';
import { AlertServices } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { I18nService } from '../../platform/texts';
import { HeldCost } from '../../widgets/held-cost';
import { SharedCommonModule } from '../../widgets/shared';
import { UNIT_CREATE_DIALOG, UNIT_EDIT_DIALOG } from './item-unit-form';
import { ItemUnitCreateModal, ItemUnitEditModal } from './item-unit-modal';
import { MOST_UNITS, findSmallestUnit } from './unit-rules';

addIcons({ scaleOutline });

/** A product's units, each against the smallest one. */
@Component({
  selector: 'sv-item-units',
  imports: [SharedCommonModule, HeldCost],
  templateUrl: './item-units.html',
  styleUrl: '../shared/tab.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemUnits {
  readonly item = input.required<ItemRecord>();
  readonly canWrite = input(false);
  readonly displayCost = input(false);
  readonly toggleCost = input(false);
  /** A unit that the product had already was changed or deleted. */
  readonly onFormSubmit = output();

  /**
   * A product without units gives an empty list, so the limit and the search for the smallest unit
   * need no check of their own.
   */
  protected readonly units = computed(() => this.item().units ?? []);
  protected readonly smallestUnit = computed(() => findSmallestUnit(this.units()));

  private readonly modals = inject(ModalService);
  private readonly alerts = inject(AlertServices);
  private readonly i18n = inject(I18nService);

  async gotoCreateItemUnit(): Promise<void> {
    // With six units the alert takes the place of the dialog; with five the dialog still opens for
    // the sixth.
    if (this.units().length >= MOST_UNITS) return this.alerts.tell(this.i18n.text('inventory.item_unit.too_many'));
    const options = { component: ItemUnitCreateModal, componentProps: { item: this.item() } };
    await this.modals.create({ ...options, cssClass: 'dialog-form' }, UNIT_CREATE_DIALOG);
  }

  protected async edit(itemUnit: UnitRecord): Promise<void> {
    const options = { component: ItemUnitEditModal, componentProps: { item: this.item(), itemUnit } };
    const { submit } = await this.modals.create({ ...options, cssClass: 'dialog-form' }, UNIT_EDIT_DIALOG);
    // A dialog that ends without submit changes nothing, so the parent isn't asked to act.
    if (submit) this.onFormSubmit.emit();
  }

  /**
   * A numeric value is raised to at least 0, so -3 becomes 0. Anything else becomes null, which
   * keeps "no number" apart from a real zero.
   */
  protected count(value: unknown): number | null {
    return isNumeric(value) ? Math.max(Number(value), 0) : null;
  }
}
