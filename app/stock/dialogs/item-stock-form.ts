/*
 * Holds and checks the typed values of one stock lot for the dialog around it. On init it fills
 * the fields from the given lot, or with the present time as the date of a new one, and sets the
 * date limits. The dialog asks for refused dates first, then for other faults, then for the data,
 * and does the saving; the form itself writes only when it deletes. Where the dialog binds isBusy
 * both ways, a save and a deletion keep each other out.
 */
import { formatCurrency } from '@angular/common';
import {
  ChangeDetectionStrategy,
  ChangeDetectorRef,
  Component,
  LOCALE_ID,
  type OnInit,
  inject,
  input,
  model,
  output,
  viewChild,
  viewChildren,
} from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { addYears, max, min, startOfDay } from 'date-fns';
import {
  amountOrNull,
  toNumber,
  type BranchLink,
  type ItemRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { readDate } from '../../core/utils';
import { AlertServices, ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { StockOperations, type LotData } from '../../services/stock';
import { DatepickerInput } from '../../widgets/dates';
import { InputNumber } from '../../widgets/number-input';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { askToDelete, STOCK_TEXTS } from './lot-dialog';

const MOST = 1_000_000;
const EARLIEST = new Date(2022, 0, 1);
const SHELF_YEARS = 5;

/**
 * The order matters: dateFormatInvalid pairs these names by position with the date inputs of the
 * template, so a date input added or moved there has to be moved here too.
 */
const DATES = ['date', 'manufacturedDate', 'expiredDate'] as const;
export type DateField = (typeof DATES)[number];

/** What the texts of its faults call each field that can have one. */
const FAULT_NAMES = {
  addedQuantity: 'quantity',
  date: 'date',
  pricePerUnit: 'price_per_unit',
  costPerUnit: 'cost_per_unit',
  lotNo: 'lot_no',
};

/**
 * Makes a new control at each call, since price and cost can't share one. An empty amount is
 * valid, because the min and max validators skip empty values.
 */
const amount = () => new FormControl<number | string | null>('', [Validators.min(0), Validators.max(MOST)]);

/** The fields of one lot. Of a stored lot it also offers the deletion. */
@Component({
  selector: 'sv-item-stock-form',
  imports: [SharedCommonModule, SharedFormsModule, DatepickerInput, InputNumber],
  templateUrl: './item-stock-form.html',
  styleUrl: './item-stock-form.css',
  host: { '(keydown.enter)': 'onEnter($event)' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemStockForm implements OnInit {
  readonly item = input.required<ItemRecord>();
  readonly unit = input.required<UnitRecord>();
  readonly branch = input.required<BranchLink>();
  readonly stock = input<StockLot>();
  readonly isNew = input(false);
  readonly deletable = input(false);
  readonly pricePerUnitPlaceholder = input<number | null>();
  readonly costPerUnitPlaceholder = input<number | null>();
  /** The lot is being written or deleted. */
  readonly isBusy = model(false);
  readonly onSubmit = output();
  readonly onDeleted = output<true>();

  readonly formGroup = new FormGroup({
    addedQuantity: new FormControl<number | string | null>('', [
      Validators.required,
      Validators.pattern(/^\d+$/),
      Validators.min(1),
      Validators.max(MOST),
    ]),
    date: new FormControl<string | null>('', Validators.required),
    pricePerUnit: amount(),
    costPerUnit: amount(),
    lotNo: new FormControl('', [Validators.minLength(2), Validators.maxLength(16)]),
    manufacturedDate: new FormControl<string | null>(''),
    expiredDate: new FormControl<string | null>(''),
  });

  /**
   * Unset until ngOnInit, since the limits depend on the lot, and inputs can't be read while the
   * class is being constructed.
   */
  protected limits!: Record<DateField, { min: Date; max: Date }>;

  private readonly quantityInput = viewChild.required(InputNumber);
  private readonly dateInputs = viewChildren(DatepickerInput);
  private readonly operations = inject(StockOperations);
  private readonly alerts = inject(AlertServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly locale = inject(LOCALE_ID);
  private readonly view = inject(ChangeDetectorRef);

  ngOnInit(): void {
    // One moment serves the limits and the default date, so a new lot's date can't lie past its
    // own maximum.
    const now = new Date();
    const lot = this.stock() ?? {};
    this.limits = {
      date: reaching(lot.date, EARLIEST, now),
      manufacturedDate: reaching(lot.manufacturedDate, EARLIEST, now),
      expiredDate: reaching(lot.expiredDate, now, addYears(now, SHELF_YEARS)),
    };
    // setValue throws if a control is left out, so a field added to the group needs a value here
    // as well. A stored price of 0 appears as an empty field, but a stored cost of 0 appears as 0.
    this.formGroup.setValue({
      addedQuantity: lot.addedQuantity ?? '',
      date: isoText(lot.date) || now.toISOString(),
      pricePerUnit: lot.pricePerUnit || '',
      costPerUnit: lot.costPerUnit ?? '',
      lotNo: lot.lotNo ?? '',
      manufacturedDate: isoText(lot.manufacturedDate),
      expiredDate: isoText(lot.expiredDate),
    });
    // With it go its rules: a transfer may have made a lot of 6.5.
    if (!this.isNew()) this.formGroup.controls.addedQuantity.disable();
  }

  focus(): void {
    this.quantityInput().focus();
  }

  getData(): LotData {
    // The raw value includes disabled controls. Plain value would drop addedQuantity for a stored
    // lot, where that control is disabled.
    const values = this.formGroup.getRawValue();
    return {
      _id: this.stock()?._id ?? '',
      addedQuantity: toNumber(values.addedQuantity),
      date: values.date ?? '',
      pricePerUnit: amountOrNull(values.pricePerUnit) ?? '',
      costPerUnit: amountOrNull(values.costPerUnit) ?? '',
      lotNo: values.lotNo?.trim() ?? '',
      manufacturedDate: values.manufacturedDate ?? '',
      expiredDate: values.expiredDate ?? '',
    };
  }

  /** The first field whose typed date is refused. */
  dateFormatInvalid(): DateField | false {
    // Looks at the inputs and not at the controls, because it is the input that knows whether its
    // typed text was refused. With only the second input invalid, the result is manufacturedDate.
    return DATES.find((_, place) => this.dateInputs()[place]?.invalid) ?? false;
  }

  /** Also shows every fault. */
  invalid(): boolean {
    // fault stays silent for a field that is neither touched nor changed, so untouched required
    // fields would otherwise show nothing after a submit.
    this.formGroup.markAllAsTouched();
    // Touching the controls changes no input or signal of this OnPush component, so the view has
    // to be marked by hand.
    this.view.markForCheck();
    return this.formGroup.invalid;
  }

  protected async delete(): Promise<void> {
    const lot = this.stock();
    // Busy is checked after the answer, because a save may have begun while the question was open.
    if (!lot || !(await askToDelete(this.alerts, this.i18n)) || this.isBusy()) return;
    this.isBusy.set(true);
    try {
      await this.operations.delete(this.item(), this.unit(), this.branch(), lot);
      // Busy stays on after a successful deletion, so that nothing else can be started on a lot
      // that no longer exists. Only a failure releases it.
      this.onDeleted.emit(true);
    } catch (error) {
      Logger.warn('The stock lot could not be deleted', error);
      this.isBusy.set(false);
      void this.toast.danger(this.i18n.text(`${STOCK_TEXTS}.toast.unknown`));
    }
  }

  /** One fault at a time: there is room for one line. */
  protected fault(field: keyof typeof FAULT_NAMES): string {
    const { errors, touched, dirty } = this.formGroup.controls[field];
    // Errors keep the order of the validators: for a quantity of -1 both pattern and min fail, and
    // pattern is the one shown.
    const [first] = Object.entries<{ min?: number; max?: number; requiredLength?: number }>(errors ?? {});
    if (!first || !(touched || dirty)) return '';
    const [rule, limit] = first;
    // The number for the text comes from whichever limit the rule carries. A lotNo of one
    // character fails minlength with a requiredLength of 2, which gives the key minlength_lot_no
    // and the value 2; required has no number.
    const value = limit.min ?? limit.max ?? limit.requiredLength;
    return this.i18n.text(`${STOCK_TEXTS}.form.invalid_form.${rule}_${FAULT_NAMES[field]}`, { value });
  }

  protected hint(amount: number | null | undefined): string {
    // An amount of 0 gives no hint, just like a missing one. Others get two to four decimals, so
    // 12.5 ends in .50.
    return amount ? `${formatCurrency(amount, this.locale, '฿', 'THB', '1.2-4')} จากหน่วยนับ` : '';
  }

  /** In a date Enter opens the calendar, on a button it presses that. */
  protected onEnter({ target }: Event): void {
    if (!(target as Element).closest('sv-datepicker-input, ion-button')) this.onSubmit.emit();
  }
}

/**
 * A missing date becomes an empty text, the value that an empty date field has in this form.
 */
const isoText = (date: unknown): string => readDate(date)?.toISOString() ?? '';

/** Limits that leave room for the date a lot already has: one that has expired must still be correctable. */
function reaching(stored: unknown, from: Date, to: Date): { min: Date; max: Date } {
  // With a lot that expired on 10 March 2024 and a form opened on 1 June 2025, the minimum moves
  // back to the start of 10 March 2024, and the maximum stays five years ahead. The start of the
  // day is taken so that the whole stored day stays within the limits.
  const date = readDate(stored);
  return date ? { min: min([from, startOfDay(date)]), max: max([to, date]) } : { min: from, max: to };
}
