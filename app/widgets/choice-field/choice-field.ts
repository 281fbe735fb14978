/*
 * Draws a labelled Ionic select whose state lives in the parent. Choices and present value come in
 * as inputs, a pick goes out through `chosen`, and the parent is expected to pass the new value
 * back in. Label, placeholder and fault are translation keys, while the choices' texts are shown
 * as they come.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonSelect, IonSelectOption } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

export interface Choice<Value> {
  /**
   * Also the key by which the options are tracked, so it should be unique within a list.
   */
  value: Value;
  /** As it is shown. */
  text: string;
}

/** One of a list, chosen in a dialog. Content, such as a note, follows the label. */
@Component({
  selector: 'sv-choice-field',
  imports: [IonSelect, IonSelectOption, TranslatePipe],
  template: `
    <div class="sv-field">
      <span>{{ label() | translate }} <ng-content /></span>
      <ion-select
        [attr.aria-label]="label() | translate"
        [value]="value()"
        [disabled]="disabled() || !choices().length"
        [placeholder]="placeholder() | translate"
        [interfaceOptions]="{ header: label() | translate }"
        [okText]="'button.ok' | translate"
        [cancelText]="'button.close' | translate"
        (ionChange)="chosen.emit($event.detail.value)"
      >
        @for (choice of choices(); track choice.value) {
          <ion-select-option [value]="choice.value">{{ choice.text }}</ion-select-option>
        }
      </ion-select>
      @if (fault(); as fault) {
        <small class="sv-fault">{{ fault | translate }}</small>
      }
    </div>
  `,
  styleUrl: './choice-field.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ChoiceField<Value extends string | number> {
  readonly label = input.required<string>();
  /**
   * An empty list disables the select, whatever `disabled` says.
   */
  readonly choices = input.required<readonly Choice<Value>[]>();
  /**
   * Must be bound, but may be undefined while nothing is chosen.
   */
  readonly value = input.required<Value | undefined>();
  readonly placeholder = input('app.required_placeholder');
  readonly disabled = input(false);
  readonly fault = input('');
  readonly chosen = output<Value>();
}
