/*
 * Two dialogs around the unit form, one that adds a unit and one that changes or deletes it.
 * Submitting goes through the form's checks, then a question if the sale price is below the cost,
 * then the `write` of the subclass. Every write ends in `finish`, which tells the store and closes
 * the dialog. Submitting and deleting both run through `change`, so known refusals of the services
 * are answered alike.
 */
import { formatNumber } from '@angular/common';
import { ChangeDetectionStrategy, Component, Directive, inject, input, viewChild } from '@angular/core';
import { Store } from '@ngrx/store';
import { MAIN_BRANCH, toNumber, type ItemRecord, type UnitRecord } from '../../../contracts/rules';
import { AlertServices } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { whenShown } from '../../platform/keyboard';
import { I18nService } from '../../platform/texts';
import { InventoryServices, type UnitData } from '../../services/products';
import { isServiceFailure } from '../../services/shared';
import { StockOperations } from '../../services/stock';
import { InventoryActions } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import { PageBar } from '../../widgets/page-parts';
import { EditorDialog } from '../shared';
import { ItemUnitForm } from './item-unit-form';
import { isBelowCost, walkInPrice } from './unit-rules';

/**
 * Each code is also the last part of a text key, so a new one needs its text under
 * `inventory.item_unit.toast`.
 */
const REFUSALS = ['already_exist_unit_name', 'already_exist_unit_contains', 'unsettled_unit'];

/** What adding and changing a unit have in common: the checks, the question about its cost, and who is told. */
@Directive()
abstract class ItemUnitModal extends EditorDialog {
  readonly item = input.required<ItemRecord>();

  protected readonly form = viewChild.required(ItemUnitForm);
  protected readonly items = inject(InventoryServices);
  protected readonly alerts = inject(AlertServices);
  protected readonly i18n = inject(I18nService);
  private readonly store = inject(Store);

  /**
   * The price that the cost is compared with. It is asked for before anything is written.
   */
  protected abstract salePrice(data: UnitData): Promise<unknown>;
  protected abstract write(data: UnitData): Promise<void>;

  protected submit(): Promise<void> {
    return this.change(async () => {
      const refusal = this.form().refusal();
      // Ends the run before the data is used; the dialog stays open with what was entered.
      if (refusal) return this.saving.refuse(refusal);
      const data = this.form().getData();
      // A no to the question returns without writing. The price is fetched inside `change`, so a
      // failure to read it is handled like one of the write.
      if (!(await this.acceptsCost(await this.salePrice(data), data.costPerUnit))) return;
      await this.write(data);
    });
  }

  protected change(write: () => Promise<void>): Promise<void> {
    return this.saving.run('changeProducts', () =>
      write().catch((error: unknown) => {
        // Anything that isn't a listed refusal is thrown on to `saving.run`. Listed ones end here:
        // `unsettled_unit` is shown with the text `inventory.item_unit.toast.unsettled_unit`.
        if (!isServiceFailure(error) || !REFUSALS.includes(error.code)) throw error;
        this.saving.refuse(`inventory.item_unit.toast.${error.code}`);
      }),
    );
  }

  /**
   * `unit` is what the service gave back after adding or changing, and the removed unit itself
   * after a deletion. The dialog closes last, as its result is what the opener waits for.
   */
  protected async finish(key: string, unit: UnitRecord, deleted = false): Promise<void> {
    this.store.dispatch(InventoryActions.updatedUnitItem({ item: this.item(), unit, _deleted: deleted }));
    await this.saving.succeed(key);
    await this.modals.modalSubmit({ deleted });
  }

  /** `group` holds the question's `message` and the `submit` of its button. */
  protected confirms(group: string, values?: Record<string, unknown>): Promise<boolean> {
    const [message, submit] = [this.i18n.text(`${group}.message`, values), this.i18n.text(`${group}.submit`)];
    return this.alerts.ask({ message, submit, danger: true });
  }

  private async acceptsCost(price: unknown, cost: unknown): Promise<boolean> {
    // The question is put only when the price is below the cost; otherwise saving goes on without
    // a word.
    if (!isBelowCost(price, cost)) return true;
    // At least two decimals and at most three: 12.5 becomes "12.50" and 1234.5678 becomes
    // "1,234.568".
    const [value1, value2] = [price, cost].map(amount => formatNumber(toNumber(amount), 'en-US', '1.2-3'));
    return this.confirms('inventory.item_unit.confirm', { value1, value2 });
  }
}

@Component({
  selector: 'sv-item-unit-create-modal',
  imports: [SharedCommonModule, PageBar, ItemUnitForm],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-page-bar
      saveText="inventory.item_unit.create.button.submit"
      [isSaving]="saving.isBusy()"
      (closed)="close()"
      (save)="submit()"
    >
      <h1 class="sv-cut">{{ 'inventory.item_unit.create.title' | translate }}</h1>
    </sv-page-bar>
    <div class="sv-scroll sv-body"><sv-item-unit-form (onSubmit)="submit()" /></div>
  `,
})
export class ItemUnitCreateModal extends ItemUnitModal {
  constructor() {
    super();
    // Inside the callback, since the form isn't rendered yet when the constructor runs.
    whenShown(() => this.form().focus());
  }

  protected async salePrice({ pricePerUnit }: UnitData): Promise<unknown> {
    // A new unit has no stored price, so the one just typed counts.
    return pricePerUnit;
  }

  protected async write(data: UnitData): Promise<void> {
    // The argument is awaited first: `finish` starts only once the unit has been added, and it
    // isn't called if that fails.
    await this.finish('inventory.item_unit.toast.created_success', await this.items.addUnit(this.item(), data));
  }
}

@Component({
  selector: 'sv-item-unit-edit-modal',
  imports: [SharedCommonModule, PageBar, ItemUnitForm],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-page-bar
      saveText="inventory.item_unit.edit.button.submit"
      [isSaving]="saving.isBusy()"
      (closed)="close()"
      (save)="submit()"
    >
      <h1 class="sv-cut">{{ 'inventory.item_unit.edit.title' | translate }}</h1>
    </sv-page-bar>
    <div class="sv-scroll sv-body">
      <sv-item-unit-form [unit]="itemUnit()" (onSubmit)="submit()" (onDelete)="delete()" />
    </div>
  `,
})
export class ItemUnitEditModal extends ItemUnitModal {
  readonly itemUnit = input.required<UnitRecord>();

  private readonly app = inject(AppServices);
  private readonly stock = inject(StockOperations);

  /**
   * The form leaves out the price of an existing unit, so the stored walk-in price is looked up,
   * for the current branch or else the main one. If none is found, undefined goes into the
   * comparison.
   */
  protected async salePrice(): Promise<unknown> {
    const prices = await this.items.getItemPrices(this.item()._id ?? []);
    return walkInPrice(prices, this.itemUnit(), this.app.branch?._id ?? MAIN_BRANCH)?.pricePerUnit;
  }

  protected async write(data: UnitData): Promise<void> {
    await this.finish('inventory.item_unit.toast.updated_success', await this.items.updateUnit(this.item(), data));
  }

  protected delete(): Promise<void> {
    // Taken once, so that both questions, the deletion and the message to the store concern the
    // same unit, even if the inputs change in between.
    const [item, unit] = [this.item(), this.itemUnit()];
    // The default unit is turned down at once, with no question and no write.
    if (unit.isDefault)
      return this.alerts.tell(this.i18n.text('inventory.item_unit.form.alert.default', { value: unit.name }));
    return this.change(async () => {
      if (!(await this.confirms('inventory.item_unit.form.confirm.delete'))) return;
      const lots = await this.items.getUnitLots(item, unit);
      // The second question comes only if lots of this unit exist: with three lots the user
      // confirms twice, with none once. Either no leaves everything as it was.
      if (lots.length && !(await this.confirms('inventory.item_unit.form.confirm.stock_delete'))) return;
      await this.stock.deleteUnit(item, unit);
      // True marks the unit as deleted, both in the action for the store and in the dialog's
      // result.
      await this.finish('inventory.item_unit.toast.cancelled_success', unit, true);
    });
  }
}
