/*
 * Holds the controls of one product and turns them into a record on request. The controls are
 * built once from the product; signals derived from their values feed the template, and a scanned
 * code is written into the barcode control. An editor page around it calls the public methods to
 * focus, check, compare and read the form, and hears of a wish to save or delete through the
 * outputs.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  untracked,
  viewChild,
  ElementRef,
} from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { IonCheckbox, IonSelect, IonSelectOption } from '@ionic/angular';
import { Store } from '@ngrx/store';
import { switchMap } from 'rxjs';
import type { ItemRecord } from '../../../contracts/rules';
import { ITEM_TYPES } from '../../core/records';
import { focusFirst } from '../../platform/keyboard';
import type { ItemData } from '../../services/products';
import { CategoryActions, selectCategories } from '../../store';
import { AvatarUploader } from '../../widgets/avatar-uploader';
import { ProductSelector } from '../../widgets/common-names';
import { InputNumber } from '../../widgets/number-input';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { Capitals, FormEnter, scansIn } from '../../widgets/page-parts';
import { FormField, hasSignsInUnitName, showsFaults } from '../shared';
import { UnitSelector } from '../units/unit-selector';
import { ItemLabelFields } from './item-label-fields';
import { productControls } from './product-controls';
import { COST_GOODS, NOTICE_DAYS, REGISTERS, formValues, productRecord, toggledNotice } from './product-values';
import { TreatmentClassSelector } from './treatment-class-selector';

/** One product as it is entered or changed; a new one together with its first unit and price. */
@Component({
  selector: 'sv-item-form',
  imports: [
    SharedCommonModule,
    SharedFormsModule,
    IonCheckbox,
    IonSelect,
    IonSelectOption,
    AvatarUploader,
    InputNumber,
    ProductSelector,
    Capitals,
    FormEnter,
    FormField,
    ItemLabelFields,
    TreatmentClassSelector,
    UnitSelector,
  ],
  templateUrl: './item-form.html',
  styleUrl: '../shared/forms.css',
  styles: `
    .picture {
      grid-row: span 2;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemForm {
  /** None for a new product. */
  readonly item = input<ItemRecord>();
  readonly deletable = input(false);
  readonly onSubmit = output<Event>();
  readonly onDelete = output();

  private readonly store = inject(Store);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected readonly itemTypes = ITEM_TYPES;
  protected readonly noticeDays = NOTICE_DAYS;
  protected readonly registers = REGISTERS;
  protected readonly categories = this.store.selectSignal(selectCategories);
  /** Made once: what has been typed stays, whatever becomes of the stored product. */
  protected readonly formGroup = computed(() => untracked(() => productControls(this.item())));
  /**
   * Serves only as a signal that something changed; what it holds is not used.
   */
  private readonly lastChange = toSignal(toObservable(this.formGroup).pipe(switchMap(group => group.valueChanges)));
  /**
   * getRawValue is no signal, so lastChange is read first to have this computed again after each
   * change. Without that line the values would stay as they were at the first reading.
   */
  protected readonly values = computed(() => {
    this.lastChange();
    return this.formGroup().getRawValue();
  });
  protected readonly isCostGoods = computed(() => this.values().itemType === COST_GOODS);

  private readonly name = viewChild.required<ElementRef<HTMLInputElement>>('name');
  /**
   * Unlike the name, these three may be missing from the view, so each use checks for undefined.
   */
  private readonly unitName = viewChild<UnitSelector>('unitName');
  private readonly price = viewChild<InputNumber>('price');
  private readonly barcode = viewChild<ElementRef<HTMLInputElement>>('barcode');
  /**
   * Stays set for the life of the form: after one scan, Enter in the barcode field no longer
   * submits.
   */
  private hasScanned = false;

  constructor() {
    // Asks for the categories that the `categories` signal then takes from the store.
    this.store.dispatch(CategoryActions.requestCategories({}));
    scansIn('inventory').subscribe(code => this.takeScan(code));
  }

  focus(): void {
    focusFirst(this.name().nativeElement, 'sv-item-form');
  }

  /**
   * More than a test: if there are faults, it also scrolls the first faulty field in document
   * order to the middle of the screen.
   */
  invalid(): boolean {
    if (!showsFaults(this.formGroup())) return false;
    // The form is several screens long.
    this.element.querySelector('sv-form-field:has(.ng-invalid)')?.scrollIntoView({ block: 'center' });
    return true;
  }

  /**
   * Looks at the trimmed unit name as it would be saved. The record has a unit name only for a new
   * product that is sold, so in the other cases an empty string is checked.
   */
  invalidSpecialChars(): boolean {
    return hasSignsInUnitName(this.prepareData().defaultUnitName ?? '');
  }

  /**
   * Both sides pass through productRecord, so what it evens out is no change: blanks typed after a
   * name are trimmed away before the comparison.
   */
  isChanged(): boolean {
    return JSON.stringify(this.prepareData()) !== JSON.stringify(productRecord(formValues(this.item()), this.item()));
  }

  /**
   * What the form has no field for comes from the product as it is now, not as it was when the
   * controls were made.
   */
  prepareData(): ItemData {
    return productRecord(this.formGroup().getRawValue(), this.item());
  }

  protected addNoticeExpireBeforeDays(days: number): void {
    const control = this.formGroup().controls.noticeExpireBeforeDays;
    control.setValue(toggledNotice(control.value, days));
  }

  /**
   * Enter in the unit name goes on to the price, Enter in a scanned barcode does nothing, and
   * Enter elsewhere submits.
   */
  protected enter(event: Event): void {
    if (event.target === this.unitName()?.target) return this.price()?.focus();
    if (this.hasScanned && event.target === this.barcode()?.nativeElement) return;
    this.onSubmit.emit(event);
  }

  private takeScan(code: string): void {
    const field = this.barcode()?.nativeElement;
    // A scan into the search beside the form looks for a product.
    if (!field || document.activeElement?.matches('[data-scans]')) return;
    // Set before the focus moves: if the scanner ends its code with Enter, that key lands in the
    // barcode field and must not submit a half-filled form.
    this.hasScanned = true;
    this.formGroup().controls.barcode.setValue(code);
    field.focus();
  }
}
