/*
 * Wraps the lot form in a dialog for a stored lot, with two ways to a write. Saving goes through
 * the base class and its run; deleting is done by the form itself, which reports its busy state
 * through setBusy, so that the dialog blocks saving and dismissal meanwhile.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { StockLot } from '../../../contracts/rules';
import type { LotData } from '../../services/stock';
import { ItemStockForm } from './item-stock-form';
import { LotDialogFrame } from './lot-dialog-frame';
import { LotFormDialog } from './lot-form-dialog';

/** Changes everything of a lot but its quantity, or deletes it. */
@Component({
  selector: 'sv-item-stock-edit-modal',
  imports: [ItemStockForm, LotDialogFrame],
  template: `
    <sv-lot-dialog-frame
      heading="inventory.item_stock.edit.title"
      action="inventory.item_stock.edit.button.submit"
      [isBusy]="isBusy()"
      (submitted)="submit()"
    >
      <sv-item-stock-form
        [deletable]="true"
        [item]="item()"
        [unit]="unit()"
        [stock]="stock()"
        [branch]="branch()"
        [pricePerUnitPlaceholder]="pricePerUnitPlaceholder()"
        [costPerUnitPlaceholder]="costPerUnitPlaceholder()"
        [isBusy]="isBusy()"
        (isBusyChange)="setBusy($event)"
        (onSubmit)="submit()"
        (onDeleted)="modals.modalSubmit({ deleted: true })"
      />
    </sv-lot-dialog-frame>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemStockEditModal extends LotFormDialog {
  readonly stock = input.required<StockLot>();

  protected save(data: LotData): Promise<unknown> {
    // The stored lot goes along with the new data, which holds only the values of the form.
    return this.operations.edit(this.item(), this.unit(), this.branch(), this.stock(), data);
  }

  /** The lot is gone: the tab shows what there is now. */
  protected override async failed(error: unknown): Promise<void> {
    // Not awaited, so that the dialog closes without waiting for the toast. Unlike the base class,
    // a failure here ends the dialog, with the error as its result.
    void this.toast.danger(this.text('toast.something_wrong'));
    await this.modals.modalSubmit({ error });
  }
}
