/*
 * Edits two form controls side by side: the number is bound directly, the measure stands on a
 * button and is chosen in a popover. The measure is held in a signal as well, because a control's
 * value isn't one and the template wouldn't notice its change. A choice is therefore written to
 * both.
 */
import { ChangeDetectionStrategy, Component, inject, input, linkedSignal } from '@angular/core';
import { ReactiveFormsModule, type FormControl } from '@angular/forms';
import { PopoverServices } from '../../platform/dialogs';
import { InputNumber } from '../../widgets/number-input';
import { FormField } from '../shared';
import { WeightUnitPopover, type WeightUnitChoice } from './weight-unit-popover';

/** How much one smallest unit holds or weighs: a number, and the button that chooses its measure. */
@Component({
  selector: 'sv-weight-input',
  imports: [ReactiveFormsModule, InputNumber, FormField],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-form-field
      label="inventory.item_unit.form.weight"
      note="inventory.item_unit.form.weight_note"
      [faults]="['inventory.item_unit.form.invalid_form', 'weight']"
    >
      <div class="sv-inline">
        <sv-input-number [formControl]="formControlWeight()" [numpad]="false" />
        <button type="button" class="sv-chip" (click)="choose($event)">{{ weightUnit() }}</button>
      </div>
    </sv-form-field>
  `,
})
export class WeightInput {
  readonly formControlWeight = input.required<FormControl<number | ''>>();
  readonly formControlWeightUnit = input.required<FormControl<string>>();

  /**
   * Reading the control's value isn't tracked, so this starts anew only when another control is
   * passed in; between times choose keeps the two equal.
   */
  protected readonly weightUnit = linkedSignal(() => this.formControlWeightUnit().value);

  private readonly popovers = inject(PopoverServices);

  protected async choose(event: Event): Promise<void> {
    // The present measure goes along so that the popover opens with it ticked.
    const componentProps = { weightUnit: this.weightUnit() };
    const options = { component: WeightUnitPopover, componentProps, event, showBackdrop: false };
    const name = (await this.popovers.create<WeightUnitChoice>(options, 'weight-unit-popover'))?.selectedItem?.name;
    // Without a selected item both the signal and the control keep their measure, so it can be
    // replaced here but not cleared.
    if (!name) return;
    this.weightUnit.set(name);
    this.formControlWeightUnit().setValue(name);
  }
}
