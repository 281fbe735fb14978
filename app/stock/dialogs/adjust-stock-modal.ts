/*
 * Takes the counted quantity of a lot and either writes it or deletes the lot. The base class
 * holds the quantity, listens for Enter and guards the running operation; submit sorts the
 * quantity into too much, nothing, or a value to write.
 */
import { ChangeDetectionStrategy, Component, computed, viewChild } from '@angular/core';
import { ItemQuantity } from '../../widgets/number-input';
import { SharedCommonModule } from '../../widgets/shared';
import { mostRemaining } from '../lot-rules';
import { askToDelete } from './lot-dialog';
import { LotDialogFrame } from './lot-dialog-frame';
import { LotQuantityDialog } from './lot-quantity-dialog';

/** Sets what is left in a lot, after a count. Nothing left means that the lot goes. */
@Component({
  selector: 'sv-adjust-stock',
  imports: [SharedCommonModule, ItemQuantity, LotDialogFrame],
  templateUrl: './adjust-stock-modal.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AdjustStockModal extends LotQuantityDialog {
  protected readonly most = computed(() => mostRemaining(this.stock()));
  private readonly badge = viewChild.required(ItemQuantity);

  constructor() {
    super('adjust-stock-modal');
  }

  ionViewDidEnter(): void {
    // The required view child can be read only once the view exists, so this waits for the dialog
    // to have entered.
    this.badge().triggerClickEvent();
  }

  protected async submit(): Promise<void> {
    const { quantity } = this;
    const unit = this.itemUnit();
    if (quantity > this.most())
      return void this.toast.danger(
        `${this.text('adjust.toast.more_than_added_quantity')} ${this.most()} ${unit.name}`,
      );
    if (quantity <= 0) return this.askAboutNothing();
    await this.run(() => this.operations.adjust(this.item(), unit, this.branch(), this.stock(), quantity));
  }

  protected async askAboutNothing(): Promise<void> {
    // Without this check the question could appear while a write is still running; run would then
    // ignore the answer.
    if (this.isBusy()) return;
    if (!(await askToDelete(this.alerts, this.i18n))) return this.keepOne();
    const remove = () => this.operations.delete(this.item(), this.itemUnit(), this.branch(), this.stock(), true);
    // The flag tells whoever opened the dialog that the lot is gone and not merely adjusted.
    await this.run(remove, { deleted: true });
  }
}
