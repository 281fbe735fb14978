/*
 * Lets one measure of a fixed list be ticked and hands it back through the popover service. The
 * ticked name starts from the input and then follows the checkboxes; closing looks it up in the
 * list and dismisses with the entry found, or with an empty object.
 */
import { ChangeDetectionStrategy, Component, inject, input, linkedSignal } from '@angular/core';
import { IonCheckbox } from '@ionic/angular';
import { PopoverServices } from '../../platform/dialogs';
import { SharedCommonModule } from '../../widgets/shared';

/**
 * The name is what is compared and handed back; the description is only shown beside it.
 */
const WEIGHT_UNITS = [
  { name: 'ml', description: 'มิลลิลิตร' },
  { name: 'l', description: 'ลิตร' },
  { name: 'cc', description: 'ซีซี' },
  { name: 'mg', description: 'มิลลิกรัม' },
  { name: 'g', description: 'กรัม' },
];

/**
 * Closing sets both fields or neither, so a caller may test either one.
 */
export interface WeightUnitChoice {
  submit?: true;
  selectedItem?: (typeof WEIGHT_UNITS)[number];
}

/**
 * The checkboxes exclude each other because each compares its name with the single ticked one:
 * ticking g after ml unticks ml, and unticking g leaves none.
 */
@Component({
  selector: 'sv-weight-unit-popover',
  imports: [SharedCommonModule, IonCheckbox],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <header class="sv-heading sv-spread">
      <h2>{{ 'weight_unit.title' | translate }}</h2>
      <button type="button" class="sv-plain" (click)="close()">
        {{ (ticked() ? 'weight_unit.confirm' : 'button.close') | translate }}
      </button>
    </header>
    @for (unit of units; track unit.name) {
      <ion-checkbox
        labelPlacement="end"
        justify="start"
        [checked]="unit.name === ticked()"
        (ionChange)="ticked.set($event.detail.checked ? unit.name : undefined)"
      >
        {{ unit.description }} <b>{{ unit.name }}</b>
      </ion-checkbox>
    }
  `,
  styles: `
    ion-checkbox {
      display: flex;
      min-height: var(--sv-touch);
      padding: 0 var(--sv-gutter);
      border-top: var(--sv-hairline);
    }

    ion-checkbox::part(label) {
      overflow: visible;
    }
  `,
})
export class WeightUnitPopover {
  readonly weightUnit = input<string>();

  protected readonly units = WEIGHT_UNITS;
  /**
   * The checkboxes can write to it, and a new value of the input replaces what was ticked.
   */
  protected readonly ticked = linkedSignal(() => this.weightUnit());

  private readonly popovers = inject(PopoverServices);

  protected close(): void {
    // No tick, or a name that isn't in the list, finds nothing and so leaves the caller's measure
    // as it was.
    const selectedItem = WEIGHT_UNITS.find(({ name }) => name === this.ticked());
    void this.popovers.dismiss(selectedItem ? { submit: true, selectedItem } : {});
  }
}
