/*
 * Draws one checkbox for each known class name and keeps the ticked names in a two-way bound list.
 * A click goes to `tick`, which builds a new list for the parent.
 */
import { ChangeDetectionStrategy, Component, model } from '@angular/core';
import { IonCheckbox } from '@ionic/angular';
import { TREATMENT_CLASSES } from '../../core/records';

const NAMES = TREATMENT_CLASSES.map(({ name }) => name);

/** The therapeutic classes to tick. A product stores their names. */
@Component({
  selector: 'sv-treatment-class-selector',
  imports: [IonCheckbox],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: '../shared/forms.css',
  template: `
    <div class="sv-fields three ticks">
      @for (name of names; track name) {
        <ion-checkbox
          labelPlacement="end"
          justify="start"
          [checked]="selectedTreatmentClasses().includes(name)"
          (ionChange)="tick(name, $event.detail.checked)"
        >
          {{ name }}
        </ion-checkbox>
      }
    </div>
  `,
})
export class TreatmentClassSelector {
  readonly selectedTreatmentClasses = model.required<string[]>();

  protected readonly names = NAMES;

  protected tick(ticked: string, isOn: boolean): void {
    // Filtering the full list keeps its order whatever the order of ticking. With A, B and C known
    // and C chosen, ticking A gives A, C. A stored name that is no longer known drops out here.
    this.selectedTreatmentClasses.update(before =>
      NAMES.filter(name => (name === ticked ? isOn : before.includes(name))),
    );
  }
}
