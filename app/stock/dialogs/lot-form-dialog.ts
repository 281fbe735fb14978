/*
 * Takes a lot from the form to the subclass's save, through checks that each can stop it. Refused
 * dates come first, then the other faults, then a question about a price that is too low; only
 * then does the inherited run set the busy state and call save.
 */
import { formatNumber } from '@angular/common';
import { Directive, LOCALE_ID, inject, input, viewChild } from '@angular/core';
import { toNumber, type UnitRecord } from '../../../contracts/rules';
import type { LotData } from '../../services/stock';
import { isPriceTooLow } from '../lot-rules';
import { ItemStockForm, type DateField } from './item-stock-form';
import { LotDialog } from './lot-dialog';

const REFUSED_DATE: Record<DateField, string> = {
  date: 'toast.invalid_date',
  manufacturedDate: 'toast.invalid_mfd',
  expiredDate: 'toast.invalid_exp',
};

/** A dialog around the lot form: checks what was typed, and asks before a price that earns nothing. */
@Directive()
export abstract class LotFormDialog extends LotDialog {
  readonly unit = input.required<UnitRecord>();
  readonly pricePerUnitPlaceholder = input<number | null>();
  readonly costPerUnitPlaceholder = input<number | null>();

  protected readonly form = viewChild.required(ItemStockForm);
  private readonly locale = inject(LOCALE_ID);

  protected abstract save(data: LotData): Promise<unknown>;

  protected async submit(): Promise<void> {
    if (this.isBusy()) return;
    const form = this.form();
    const refused = form.dateFormatInvalid();
    // Named before the general faults, so that the user learns which date is wrong.
    if (refused) return void this.toast.danger(this.text(REFUSED_DATE[refused]));
    if (form.invalid()) return void this.toast.danger(this.text('toast.invalid'));
    const data = form.getData();
    // The question is asked before run, so the dialog isn't busy while it is open; run checks the
    // busy state again after the answer.
    if (await this.isPriceMeant(data)) await this.run(() => this.save(data));
  }

  private async isPriceMeant({ pricePerUnit, costPerUnit }: LotData): Promise<boolean> {
    // An empty cost or one of 0 falls back to that of the unit: with no cost typed and 40 on the
    // unit, the price is judged against 40.
    const cost = costPerUnit || this.unit().costPerUnit;
    if (!isPriceTooLow(pricePerUnit, cost)) return true;
    const [value1, value2] = [pricePerUnit, cost].map(amount => formatNumber(toNumber(amount), this.locale, '1.2-3'));
    const message = this.text('confirm.message', { value1, value2 });
    return this.alerts.ask({ message, submit: this.text('confirm.submit'), danger: true });
  }
}
