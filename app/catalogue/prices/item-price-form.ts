/*
 * Edits a customer type and a price per unit, for a new price or an existing one. The inputs fill
 * the form once, at the start; after that the parent checks `invalid` and fetches the result with
 * `getData`. Nothing is written here: submitting and deleting are only passed on as events, and
 * the delete button appears only when a price was given.
 */
import { ChangeDetectionStrategy, Component, inject, input, output, viewChild, type OnInit } from '@angular/core';
import { NonNullableFormBuilder, Validators } from '@angular/forms';
import { IonSelect, IonSelectOption } from '@ionic/angular';
import { amountOrNull, type PriceRecord, type UnitRecord } from '../../../contracts/rules';
import { CUSTOMER_TYPES, WALK_IN } from '../../core/records';
import type { PriceData } from '../../services/products';
import { InputNumber } from '../../widgets/number-input';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { FormEnter } from '../../widgets/page-parts';
import { AMOUNT, FormField, showsFaults } from '../shared';
import { isBasePrice } from '../units/unit-rules';

/**
 * Undefined for a type that isn't in the list, so each caller brings its own fallback.
 */
const typeOf = (customerType: string | undefined) => CUSTOMER_TYPES.find(({ value }) => value === customerType);

/** What one kind of customer pays for one unit. */
@Component({
  selector: 'sv-item-price-form',
  imports: [SharedCommonModule, SharedFormsModule, IonSelect, IonSelectOption, InputNumber, FormEnter, FormField],
  styleUrl: '../shared/forms.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @let named = { value: unit().name ? '"' + unit().name + '"' : '' };
    <form [formGroup]="formGroup" (svEnter)="onSubmit.emit($event)">
      <section class="sv-section">
        <header class="sv-heading">
          <h2>{{ 'inventory.item_price.form.title' | translate: named }}</h2>
          <p>{{ 'inventory.item_price.form.subtitle' | translate: named }}</p>
        </header>
        <div class="sv-fields">
          <sv-form-field label="inventory.item_price.form.customer_type">
            <ion-select
              class="sv-input"
              formControlName="customerType"
              [attr.aria-label]="'inventory.item_price.form.customer_type' | translate"
              [interfaceOptions]="{ header: ('inventory.item_price.form.customer_type' | translate) }"
              [cancelText]="'button.close' | translate"
              [okText]="'button.ok' | translate"
            >
              @for (type of customerTypes; track type.value) {
                <ion-select-option [value]="type.value">{{ type.name | translate }}</ion-select-option>
              }
            </ion-select>
          </sv-form-field>
          <sv-form-field
            label="inventory.item_price.form.price_per_unit"
            [faults]="['inventory.item_price.form.invalid_form', 'price_per_unit']"
          >
            <sv-input-number formControlName="pricePerUnit" [numpad]="false" />
          </sv-form-field>
        </div>
      </section>
    </form>
    @if (price()) {
      <ion-button class="delete" fill="clear" color="danger" (click)="onDelete.emit()">
        {{ 'inventory.item_price.form.delete_item_price' | translate }}
      </ion-button>
    }
  `,
})
export class ItemPriceForm implements OnInit {
  readonly unit = input.required<UnitRecord>();
  /** None for a new price. */
  readonly price = input<PriceRecord>();
  readonly onSubmit = output<Event>();
  readonly onDelete = output();

  protected readonly customerTypes = CUSTOMER_TYPES;
  /**
   * The price is a number or an empty string, so that a new price starts with an empty field
   * instead of a 0 that would pass as entered.
   */
  protected readonly formGroup = inject(NonNullableFormBuilder).group({
    customerType: [WALK_IN, Validators.required],
    pricePerUnit: ['' as number | '', [Validators.required, ...AMOUNT]],
  });
  private readonly amount = viewChild.required(InputNumber);

  /**
   * The inputs aren't set yet while the fields are being initialised, so the form gets its values
   * only here.
   */
  ngOnInit(): void {
    const price = this.price() ?? {};
    const { customerType, pricePerUnit } = price;
    // A missing or unlisted type becomes the walk-in customer. For the amount, `??` replaces only
    // null or undefined: an amount of 0 remains 0 and isn't shown as empty.
    this.formGroup.setValue({
      customerType: typeOf(customerType)?.value ?? WALK_IN,
      pricePerUnit: amountOrNull(pricePerUnit) ?? '',
    });
    // The customer type of a base price is fixed. A disabled control is left out of the form's
    // `value`, which is why `getData` reads the raw value.
    if (isBasePrice(price)) this.formGroup.controls.customerType.disable();
  }

  focus(): void {
    this.amount().focus();
  }

  /**
   * To be asked before `getData`, which hands over whatever is in the fields without checking it.
   */
  invalid(): boolean {
    return showsFaults(this.formGroup);
  }

  /**
   * `getRawValue` includes the disabled customer type; with `value` a base price would lose it.
   * `_id` is empty for a new price. `customerTypeText` is a text key, not finished wording: the
   * template translates the same `name` for its options.
   */
  getData(): PriceData {
    const { customerType, pricePerUnit } = this.formGroup.getRawValue();
    return {
      _id: this.price()?._id ?? '',
      customerType,
      customerTypeText: typeOf(customerType)?.name ?? '',
      pricePerUnit: amountOrNull(pricePerUnit),
    };
  }
}
