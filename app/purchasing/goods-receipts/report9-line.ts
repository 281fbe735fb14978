import { ChangeDetectionStrategy, Component, ElementRef, input, viewChild, viewChildren } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonCheckbox } from '@ionic/angular';
import { DatepickerInput } from '../../widgets/dates';
import { SharedCommonModule } from '../../widgets/shared';
import type { Report9Row } from './report9-draft';

/** One line's lot, as the dialog before the adding asks for it. */
@Component({
  selector: 'tr[svReport9Line]',
  imports: [DatepickerInput, IonCheckbox, ReactiveFormsModule, SharedCommonModule],
  templateUrl: './report9-line.html',
  styles: `
    td {
      padding-block: 6px;
      overflow-wrap: anywhere;
    }

    ion-checkbox {
      z-index: 0;
      padding: 11px;
      vertical-align: middle;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Report9Line {
  readonly row = input.required<Report9Row>();
  /** Goods were made before it, and expire after it. */
  readonly now = input.required<Date>();

  readonly lotNo = viewChild.required<ElementRef<HTMLInputElement>>('lotNo');
  readonly dates = viewChildren(DatepickerInput);
}
