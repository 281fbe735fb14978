/*
 * Moves a quantity of a lot to another branch. The user picks the target from a list that the
 * store supplies, and the quantity comes from the base class. submit then checks the transfer,
 * asks for confirmation and hands the write to the inherited run, which closes the dialog only if
 * the transfer has succeeded.
 */
import { formatNumber } from '@angular/common';
import { ChangeDetectionStrategy, Component, LOCALE_ID, inject, signal } from '@angular/core';
import { Store } from '@ngrx/store';
import type { BranchLink } from '../../../contracts/rules';
import { selectBranches, ShopActions } from '../../store';
import { ItemQuantity } from '../../widgets/number-input';
import { SharedCommonModule } from '../../widgets/shared';
import { transferFault } from '../lot-rules';
import { LotDialogFrame } from './lot-dialog-frame';
import { LotQuantityDialog } from './lot-quantity-dialog';

/** Moves goods of a lot into a new lot of another branch. */
@Component({
  selector: 'sv-transfer-stock',
  imports: [SharedCommonModule, ItemQuantity, LotDialogFrame],
  templateUrl: './transfer-stock-modal.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TransferStockModal extends LotQuantityDialog {
  protected readonly toBranch = signal<BranchLink | undefined>(undefined);
  private readonly store = inject(Store);
  private readonly branches = this.store.selectSignal(selectBranches);
  private readonly locale = inject(LOCALE_ID);

  constructor() {
    super('transfer-stock-modal');
    // Asks for the branches as soon as the dialog is made, since the list is read from the store
    // and may not be there yet.
    this.store.dispatch(ShopActions.requestBranches());
  }

  protected async chooseBranch(): Promise<void> {
    // Read once for the whole alert, so that choose looks the answer up in the same list that the
    // buttons were made from. Before the branches have arrived the list is empty.
    const branches = (this.branches() ?? []) as BranchLink[];
    const choose = (id: unknown) => this.toBranch.set(branches.find(({ _id }) => _id === id));
    await this.alerts.present({
      header: this.text('transfer.branch'),
      inputs: branches.map(({ _id, name, branchName }) => {
        // The lot's own branch stays in the list with a mark; submit passes both ids to
        // transferFault, which judges the pair.
        const mark = _id === this.branch()._id ? ` ${this.text('transfer.current_branch')}` : '';
        const label = `${name}${branchName ? `, ${branchName}` : ''}${mark}`;
        return { type: 'radio', label, value: _id, checked: _id === this.toBranch()?._id };
      }),
      buttons: [
        { text: this.i18n.text('button.ok'), handler: choose },
        { text: this.i18n.text('button.close'), role: 'cancel' },
      ],
    });
  }

  protected async submit(): Promise<void> {
    if (this.isBusy()) return;
    const { quantity } = this;
    // Without a chosen branch the empty object stands in, so that to._id is undefined and
    // transferFault can still be asked.
    const [from, to, unit, lot] = [this.branch(), this.toBranch() ?? {}, this.itemUnit(), this.stock()];
    const fault = transferFault(lot, quantity, from._id, to._id);
    // The fault is itself the last part of the text key, so each value that transferFault can
    // return needs a text under transfer.toast.
    if (fault) return void this.toast.danger(this.text(`transfer.toast.${fault}`));
    const value3 = `${formatNumber(quantity, this.locale)} ${unit.name}`;
    if (!(await this.ask('transfer.confirm', { value: from.name, value2: to.name, value3 }))) return;
    await this.run(async () => {
      // A transfer can also fail by returning a falsy result. Thrown as an error, it takes run's
      // failure path; otherwise the dialog would close as if the goods had moved.
      if (!(await this.operations.transfer(this.item(), unit, from, lot, quantity, to)))
        throw new Error('The lot no longer holds enough, or could not be written.');
    });
  }

  protected async askAboutNothing(): Promise<void> {
    // Agreeing leaves the dialog without a transfer. Declining puts the quantity back to 1, so
    // that the badge doesn't remain at nothing.
    if (await this.ask('transfer.cancel_confirm')) await this.modals.modalEscape();
    else this.keepOne();
  }

  private ask(question: string, values?: Record<string, unknown>): Promise<boolean> {
    const message = this.text(`${question}.message`, values);
    return this.alerts.ask({ message, submit: this.text(`${question}.submit`), danger: true });
  }
}
