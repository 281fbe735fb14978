import { DecimalPipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { type FormControl, ReactiveFormsModule } from '@angular/forms';
import { IonCheckbox } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

export interface Checkbox {
  control: FormControl<boolean>;
  name: string;
  count?: number;
  /** A quiet line below the name. */
  note?: string;
  /** For the entry that stands for "none": the key of its text. Its description has the same key with a suffix. */
  noneText?: string;
}

/** Checkboxes two to a line, led by a wide one for "none". */
@Component({
  selector: 'sv-checkbox-grid',
  imports: [DecimalPipe, IonCheckbox, ReactiveFormsModule, TranslatePipe],
  template: `
    @for (box of boxes(); track box.control) {
      <ion-checkbox labelPlacement="end" justify="start" [class.wide]="box.noneText" [formControl]="box.control">
        @if (box.noneText; as key) {
          <i>{{ key | translate }}</i>
          <div class="sv-note">{{ key + '_description' | translate }}</div>
        } @else {
          <span>{{ box.name }}</span>
          @if (box.count) {
            <span class="sv-quiet">&nbsp;({{ box.count | number }})</span>
          }
          @if (box.note) {
            <div class="sv-note">{{ box.note }}</div>
          }
        }
      </ion-checkbox>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(2, minmax(0, 1fr));
      column-gap: var(--sv-gutter);
    }

    ion-checkbox {
      min-height: var(--sv-touch);
    }

    ion-checkbox::part(label) {
      margin-inline-start: var(--sv-gap);
      padding-block: 10px;
      white-space: normal;
    }

    .wide {
      grid-column: 1 / -1;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CheckboxGrid {
  readonly boxes = input.required<readonly Checkbox[]>();
}
