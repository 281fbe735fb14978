/*
 * Draws a row of toggle buttons and, below it, the description of the selected one. A click writes
 * the choice's value to the two-way `value` model, which both marks the button and picks the
 * description.
 */
import { ChangeDetectionStrategy, Component, input, model } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

export interface ChipChoice<Value> {
  value: Value;
  /** Keys of its texts. */
  label: string;
  description: string;
}

/** One of a few, with a line that says what the chosen one means. */
@Component({
  selector: 'sv-choice-chips',
  imports: [TranslatePipe],
  template: `
    <div class="sv-chips">
      @for (choice of choices(); track choice.value) {
        <button
          type="button"
          class="sv-chip"
          [attr.aria-pressed]="choice.value === value()"
          (click)="value.set(choice.value)"
        >
          {{ choice.label | translate }}
        </button>
      }
    </div>
    @for (choice of choices(); track choice.value) {
      @if (choice.value === value()) {
        <span class="sv-note">{{ choice.description | translate }}</span>
      }
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--sv-gap);
      padding: var(--sv-gap) var(--sv-gutter);
    }

    .sv-chips {
      flex-wrap: wrap;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ChoiceChips<Value> {
  /**
   * Values are compared with `===` and also track the rows, so they must be unique, and objects
   * must be the same instances. If no choice matches, no button is pressed and no description
   * appears.
   */
  readonly choices = input.required<readonly ChipChoice<Value>[]>();
  readonly value = model.required<Value>();
}
