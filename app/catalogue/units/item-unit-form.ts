/*
 * Edits one unit of measure, new or existing, and turns the fields into the data that is saved. An
 * existing unit fills the form at the start; then the parent asks `refusal` for a reason not to
 * save and, if there is none, takes `getData`. Barcodes scanned while one of the two unit dialogs
 * is concerned go straight into their field. The default unit follows rules of its own for its
 * quantity, its weight and the path of the Enter key.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  viewChild,
  type ElementRef,
  type OnInit,
} from '@angular/core';
import { NonNullableFormBuilder, Validators } from '@angular/forms';
import { IonToggle } from '@ionic/angular';
import { amountOrNull, type UnitRecord } from '../../../contracts/rules';
import { focusFirst } from '../../platform/keyboard';
import type { UnitData } from '../../services/products';
import { InputNumber } from '../../widgets/number-input';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { Capitals, FormEnter, scansIn } from '../../widgets/page-parts';
import { AMOUNT, FormField, hasSignsInUnitName, notBlank, showsFaults, within } from '../shared';
import { isPrintableBarcode } from './unit-rules';
import { UnitSelector } from './unit-selector';
import { WeightInput } from './weight-input';

/**
 * Both names go to `scansIn`, so the one form takes scans in either dialog.
 */
export const UNIT_CREATE_DIALOG = 'item-unit-create-modal';
export const UNIT_EDIT_DIALOG = 'item-unit-edit-modal';

/**
 * The cast lets a control hold a number as well as nothing; from a bare '' its type would be
 * inferred as string.
 */
const EMPTY = '' as number | '';
const SHORT_TEXT = Validators.maxLength(24);

/** One unit of measure. A new one is entered with its walk-in price; later that is changed among the prices. */
@Component({
  selector: 'sv-item-unit-form',
  imports: [
    SharedCommonModule,
    SharedFormsModule,
    IonToggle,
    InputNumber,
    Capitals,
    FormEnter,
    FormField,
    UnitSelector,
    WeightInput,
  ],
  templateUrl: './item-unit-form.html',
  styleUrl: '../shared/forms.css',
  styles: `
    .two {
      grid-column: span 2;
    }

    ion-toggle {
      align-self: end;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemUnitForm implements OnInit {
  /** None for a new unit. */
  readonly unit = input<UnitRecord>();
  readonly onSubmit = output<Event>();
  readonly onDelete = output();

  protected readonly isDefault = computed(() => this.unit()?.isDefault === true);
  protected readonly formGroup = inject(NonNullableFormBuilder).group({
    unitName: ['', [notBlank, Validators.maxLength(12)]],
    contains: [EMPTY, [Validators.required, ...within(1, 1000)]],
    pricePerUnit: [EMPTY, [Validators.required, ...AMOUNT]],
    costPerUnit: [EMPTY, AMOUNT],
    min: [EMPTY, within(0, 1000)],
    weight: [EMPTY, within(0, 10_000)],
    weightUnit: '',
    shelf: ['', SHORT_TEXT],
    rows: [EMPTY, within(0, 24)],
    unitPOSDisplay: true,
    barcode: ['', SHORT_TEXT],
    sku: ['', SHORT_TEXT],
  });

  private readonly name = viewChild.required(UnitSelector);
  private readonly contains = viewChild.required<InputNumber>('contains');
  private readonly cost = viewChild.required<InputNumber>('cost');
  private readonly barcode = viewChild.required<ElementRef<HTMLInputElement>>('barcode');
  /**
   * Stays true after the first scan, for as long as the form lives.
   */
  private hasScanned = false;

  constructor() {
    // The field is looked up when a code arrives, not in the constructor, where the view doesn't
    // exist yet.
    scansIn(UNIT_CREATE_DIALOG, UNIT_EDIT_DIALOG).subscribe(code => {
      this.hasScanned = true;
      this.formGroup.controls.barcode.setValue(code);
      this.barcode().nativeElement.focus();
    });
  }

  /**
   * A new unit keeps the defaults and all validators. For an existing one the price is no longer
   * required, since it stays empty here.
   */
  ngOnInit(): void {
    const unit = this.unit();
    if (!unit) return;
    const { pricePerUnit, contains, weight } = this.formGroup.controls;
    // What can't be typed here can't be corrected here either.
    for (const control of [pricePerUnit, this.isDefault() ? contains : weight]) control.clearValidators();
    // Has to follow the loop: `setValue` validates anew, which `clearValidators` doesn't do by
    // itself. It also demands a value for every control. `??` keeps a cost or minimum of 0,
    // whereas `||` shows a weight or row count of 0 as an empty field. A default unit without a
    // quantity gets 1.
    this.formGroup.setValue({
      unitName: unit.name ?? '',
      contains: amountOrNull(unit.contains) ?? (this.isDefault() ? 1 : ''),
      pricePerUnit: '',
      costPerUnit: amountOrNull(unit.costPerUnit) ?? '',
      min: amountOrNull(unit.min) ?? '',
      weight: amountOrNull(unit.weight) || '',
      weightUnit: unit.weightUnit || (this.isDefault() ? 'ml' : ''),
      shelf: unit.shelf ?? '',
      rows: amountOrNull(unit.rows) || '',
      unitPOSDisplay: unit.unitPOSDisplay !== false,
      barcode: unit.barcode ?? '',
      sku: unit.sku ?? '',
    });
  }

  focus(): void {
    focusFirst(this.name().target, 'sv-item-unit-form');
  }

  /** The key of the words for what keeps the unit from being saved, if anything does. */
  refusal(): string | undefined {
    // The barcode is tested as it would be saved, trimmed and in capitals: " ab1 " is judged as
    // "AB1".
    const { name, barcode } = this.getData();
    // The order decides which reason is given: faults of the fields come before signs in the name,
    // and those before the barcode.
    if (showsFaults(this.formGroup)) return 'inventory.item_unit.toast.invalid';
    if (hasSignsInUnitName(name ?? '')) return 'inventory.item_unit.toast.invalid_special_chars';
    return isPrintableBarcode(barcode ?? '') ? undefined : 'inventory.item_unit.toast.invalid_barcode';
  }

  /**
   * Also called on unchecked input by `refusal`, so it must cope with empty fields: an empty
   * quantity becomes 0, an empty weight or one of 0 becomes null. The price is included only for a
   * new unit; for an existing one the key is missing altogether, because sending the empty field
   * as 0 would look like a real price.
   */
  getData(): UnitData {
    const values = this.formGroup.getRawValue();
    return {
      _id: this.unit()?._id ?? '',
      unitPOSDisplay: values.unitPOSDisplay,
      name: values.unitName.trim(),
      barcode: values.barcode.trim().toUpperCase(),
      sku: values.sku.trim().toUpperCase(),
      contains: Number(values.contains),
      min: amountOrNull(values.min),
      costPerUnit: values.costPerUnit,
      weight: values.weight || null,
      weightUnit: values.weightUnit,
      shelf: values.shelf.trim(),
      rows: values.rows || '',
      ...(!this.unit() && { pricePerUnit: values.pricePerUnit || 0 }),
    };
  }

  protected enter(event: Event): void {
    // Enter in the name moves on instead of saving: to the quantity, or for the default unit
    // straight to the cost.
    if (event.target === this.name().target) return (this.isDefault() ? this.cost() : this.contains()).focus();
    // Once something was scanned, Enter in the barcode field does nothing. Scanners commonly end a
    // code with Enter, which would otherwise submit a half-filled form.
    if (this.hasScanned && event.target === this.barcode().nativeElement) return;
    this.onSubmit.emit(event);
  }
}
