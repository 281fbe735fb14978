/*
 * Wraps the lot form in a dialog that adds a new lot. The base class checks the input and calls
 * save inside its guarded run; a refusal comes back to failed, which picks the message by the type
 * of the error.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import type { LotData } from '../../services/stock';
import { ItemStockForm } from './item-stock-form';
import { LotDialogFrame } from './lot-dialog-frame';
import { LotFormDialog } from './lot-form-dialog';

const REFUSALS: Record<string, string> = {
  quantity_required: 'ไม่พบจำนวนสต๊อกที่ระบุ โปรดลองใหม่อีกครั้ง',
  date_required: 'ไม่พบวันที่เข้าสต๊อก โปรดลองใหม่อีกครั้ง',
};

/** Adds a lot to one unit in the shown branch. */
@Component({
  selector: 'sv-item-stock-create-modal',
  imports: [ItemStockForm, LotDialogFrame],
  template: `
    <sv-lot-dialog-frame
      heading="inventory.item_stock.create.button.submit"
      action="inventory.item_stock.create.button.submit"
      [isBusy]="isBusy()"
      (submitted)="submit()"
    >
      <sv-item-stock-form
        [isNew]="true"
        [item]="item()"
        [unit]="unit()"
        [branch]="branch()"
        [pricePerUnitPlaceholder]="pricePerUnitPlaceholder()"
        [costPerUnitPlaceholder]="costPerUnitPlaceholder()"
        (onSubmit)="submit()"
      />
    </sv-lot-dialog-frame>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemStockCreateModal extends LotFormDialog {
  ionViewDidEnter(): void {
    // The form is a required view child, so it is focused only after the dialog has entered.
    this.form().focus();
  }

  protected save(data: LotData): Promise<unknown> {
    return this.operations.add(this.item(), this.unit(), this.branch(), data);
  }

  protected override async failed(error: unknown): Promise<void> {
    // Anything can be thrown, even null or a value without a type; those end at the general
    // message. By now run has released the busy state, and the dialog stays open with what was
    // typed.
    const { type = '' } = (error ?? {}) as { type?: string };
    await this.alerts.danger(REFUSALS[type] ?? 'เกิดข้อผิดพลาด โปรดลองใหม่อีกครั้ง');
  }
}
