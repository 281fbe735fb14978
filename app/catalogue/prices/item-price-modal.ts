/*
 * Two dialogs around the price form, one that adds a price and one that changes or deletes it. The
 * shared base class checks the form, collects its data and calls the `write` of the subclass,
 * which saves and then goes through `finish`. Only `finish` closes the dialog with a result; a
 * refused or failed write never gets there, so the entries stay for another try.
 */
import { ChangeDetectionStrategy, Component, Directive, inject, input, viewChild } from '@angular/core';
import { Store } from '@ngrx/store';
import type { BranchLink, ItemRecord, PriceRecord, UnitRecord } from '../../../contracts/rules';
import { AlertServices } from '../../platform/alerts';
import { whenShown } from '../../platform/keyboard';
import { I18nService } from '../../platform/texts';
import { InventoryServices, type PriceData } from '../../services/products';
import { isServiceFailure } from '../../services/shared';
import { InventoryActions } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import { PageBar } from '../../widgets/page-parts';
import { EditorDialog } from '../shared';
import { isBasePrice } from '../units/unit-rules';
import { ItemPriceForm } from './item-price-form';

/** What adding and changing a price have in common. After any write the counter is told, a deletion included. */
@Directive()
abstract class ItemPriceModal extends EditorDialog {
  readonly item = input.required<ItemRecord>();
  readonly unit = input.required<UnitRecord>();
  readonly branch = input.required<BranchLink>();

  /**
   * Required, but there only once the view has been rendered: reading it in a constructor or a
   * field initialiser throws.
   */
  protected readonly form = viewChild.required(ItemPriceForm);
  protected readonly items = inject(InventoryServices);
  protected readonly i18n = inject(I18nService);
  private readonly store = inject(Store);

  protected abstract write(data: PriceData): Promise<void>;

  protected submit(): Promise<void> {
    return this.saving.run('changePrices', async () => {
      if (this.form().invalid()) return this.saving.refuse('inventory.item_price.toast.invalid');
      // Read once and kept, since the message about a duplicate has to name the customer type that
      // was sent.
      const data = this.form().getData();
      try {
        await this.write(data);
      } catch (error) {
        // Just this one refusal is explained to the user here. Any other error goes on to
        // `saving.run`, so don't let the catch swallow it.
        if (!isServiceFailure(error) || error.code !== 'already_exist_customer_type') throw error;
        // The data carries a text key, which has to be translated before it can stand inside the
        // message.
        const value = this.i18n.text(data.customerTypeText ?? '');
        this.saving.refuse('inventory.item_price.toast.already_exists', { value });
      }
    });
  }

  /**
   * The store hears of the change first, then success is reported, and the dialog's result comes
   * last, because the opener waits for it. Call this only after the write has succeeded.
   */
  protected async finish(key: string, deleted = false): Promise<void> {
    this.store.dispatch(InventoryActions.updatedPriceItem());
    await this.saving.succeed(key);
    await this.modals.modalSubmit({ deleted });
  }
}

@Component({
  selector: 'sv-item-price-create-modal',
  imports: [SharedCommonModule, PageBar, ItemPriceForm],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-page-bar
      saveText="inventory.item_price.create.button.submit"
      [isSaving]="saving.isBusy()"
      (closed)="close()"
      (save)="submit()"
    >
      <h1 class="sv-cut">{{ 'inventory.item_price.create.title' | translate }}</h1>
    </sv-page-bar>
    <div class="sv-scroll sv-body"><sv-item-price-form [unit]="unit()" (onSubmit)="submit()" /></div>
  `,
})
export class ItemPriceCreateModal extends ItemPriceModal {
  constructor() {
    super();
    // The form doesn't exist yet while the constructor runs, so it is looked up inside the
    // callback.
    whenShown(() => this.form().focus());
  }

  protected async write(data: PriceData): Promise<void> {
    // If this rejects, `finish` is skipped and the error lands in the catch of `submit`.
    await this.items.addPrice(this.item(), this.unit(), data, this.branch());
    await this.finish('inventory.item_price.toast.created_success');
  }
}

@Component({
  selector: 'sv-item-price-edit-modal',
  imports: [SharedCommonModule, PageBar, ItemPriceForm],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-page-bar
      saveText="inventory.item_price.edit.button.submit"
      [isSaving]="saving.isBusy()"
      (closed)="close()"
      (save)="submit()"
    >
      <h1 class="sv-cut">{{ 'inventory.item_price.edit.title' | translate }}</h1>
    </sv-page-bar>
    <div class="sv-scroll sv-body">
      <sv-item-price-form [unit]="unit()" [price]="price()" (onSubmit)="submit()" (onDelete)="delete()" />
    </div>
  `,
})
export class ItemPriceEditModal extends ItemPriceModal {
  /**
   * Handing it on to the form also brings up the delete button, which the dialog for a new price
   * therefore lacks.
   */
  readonly price = input.required<PriceRecord>();

  private readonly alerts = inject(AlertServices);

  protected async write(data: PriceData): Promise<void> {
    await this.items.updatePrice(this.item(), this.unit(), data, this.branch());
    await this.finish('inventory.item_price.toast.updated_success');
  }

  protected delete(): Promise<void> {
    // Turned down before anything is asked or saved; the same test locks the customer type in the
    // form.
    if (isBasePrice(this.price()))
      return this.alerts.tell(this.i18n.text('inventory.item_price.form.alert.remove_default_item_price_warning'));
    return this.saving.run('changePrices', async () => {
      const message = this.i18n.text('inventory.item_price.form.confirm.message');
      const submit = this.i18n.text('inventory.item_price.form.confirm.submit');
      // A no ends the run without `finish`: nothing is deleted and the dialog stays open.
      if (!(await this.alerts.ask({ message, submit, danger: true }))) return;
      await this.items.deletePrice(this.item(), this.price(), this.unit());
      // The flag reaches the opener as `deleted` in the dialog's result.
      await this.finish('inventory.item_price.toast.cancelled_success', true);
    });
  }
}
