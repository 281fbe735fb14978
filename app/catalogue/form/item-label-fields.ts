/*
 * Draws the label and remark fields on a group of controls handed in from outside. It makes no
 * controls of its own, so what is typed here is at once part of that group's values and is checked
 * by its rules.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonCheckbox, IonToggle } from '@ionic/angular';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { FormField } from '../shared';
import { UnitSelector } from '../units/unit-selector';
import { MEAL_TIMINGS, type ProductControls } from './product-controls';

/** The part of the product form that ends up on the drug label, and the remarks. */
@Component({
  selector: 'sv-item-label-fields',
  imports: [SharedCommonModule, SharedFormsModule, IonCheckbox, IonToggle, FormField, UnitSelector],
  templateUrl: './item-label-fields.html',
  styleUrl: '../shared/forms.css',
  styles: `
    .four {
      --columns: 4;
    }

    .caption {
      margin-bottom: -20px;
      font-weight: 600;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemLabelFields {
  readonly controls = input.required<ProductControls>();

  /**
   * The names lack the prefix of their controls: before_meals belongs to content_before_meals.
   */
  protected readonly timings = MEAL_TIMINGS;
  /**
   * Each `control` has to match a key of ProductValues. They are plain strings here, so a renamed
   * field must be changed by hand.
   */
  protected readonly remarks = [
    { control: 'remarkCustomer', key: 'remark_customer' },
    { control: 'remarkSeller', key: 'remark_seller' },
    { control: 'remarkDistributor', key: 'remark_distributor' },
  ];
}
