/*
 * Draws one boolean option as a labelled checkbox or toggle. The wording sits once in a template
 * that either control places inside itself, so both kinds look alike and projected content is
 * declared in one spot. The row keeps no value: both kinds bind the caller's form control, and
 * disabling that control disables the row.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { type FormControl, ReactiveFormsModule } from '@angular/forms';
import { IonCheckbox, IonToggle } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/** One option that is on or off. The whole row is the target; content, such as a tag, follows the label. */
@Component({
  selector: 'sv-option-row',
  imports: [NgTemplateOutlet, ReactiveFormsModule, IonCheckbox, IonToggle, TranslatePipe],
  template: `
    <ng-template #words>
      <span class="sv-lines">
        <span>{{ label() | translate }} <ng-content /></span>
        <span class="sv-quiet">{{ description() | translate }}</span>
      </span>
    </ng-template>
    @if (kind() === 'checkbox') {
      <ion-checkbox justify="space-between" [formControl]="control()">
        <ng-container [ngTemplateOutlet]="words" />
      </ion-checkbox>
    } @else {
      <ion-toggle justify="space-between" [formControl]="control()">
        <ng-container [ngTemplateOutlet]="words" />
      </ion-toggle>
    }
  `,
  styleUrl: './option-row.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OptionRow {
  readonly control = input.required<FormControl<boolean>>();
  /**
   * A translation key, as is the description; the template puts both through the translate pipe.
   */
  readonly label = input.required<string>();
  readonly description = input.required<string>();
  readonly kind = input<'toggle' | 'checkbox'>('toggle');
}
