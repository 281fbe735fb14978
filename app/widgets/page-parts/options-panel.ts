/*
 * Lays out a popover for narrowing down a list and draws groups of chips for it. Neither component
 * keeps any state: the panel emits that the user wants to clear or submit, a chip emits its value,
 * and the owner has to pass in a new selection before the screen changes.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { SharedCommonModule } from '../shared';

/** The popover in which a list is narrowed down: its bar, and its groups of chips. */
@Component({
  selector: 'sv-options-panel',
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <header class="sv-bar">
      <ion-button fill="clear" color="danger" (click)="cleared.emit()">
        {{ 'inventory.inventory_options.button.clear' | translate }}
      </ion-button>
      <h1 class="sv-centre">{{ 'inventory.inventory_options.title' | translate }}</h1>
      <ion-button (click)="submitted.emit()">{{ 'inventory.inventory_options.button.submit' | translate }}</ion-button>
    </header>
    <div class="sv-scroll"><ng-content /></div>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      max-height: calc(100vh - 128px);
    }

    .sv-scroll {
      display: grid;
      flex-basis: auto;
      gap: var(--sv-gap);
      padding: var(--sv-gap) var(--sv-gutter) var(--sv-gutter);
    }
  `,
})
export class OptionsPanel {
  readonly cleared = output();
  readonly submitted = output();
}

/**
 * A press emits the value whether or not it is chosen already, so the owner decides if that adds,
 * removes or replaces it.
 */
@Component({
  selector: 'sv-option-chips',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'sv-field' },
  template: `
    <span>{{ label() }}</span>
    <div class="sv-chips">
      @for (choice of choices(); track choice.value) {
        <button
          type="button"
          class="sv-chip"
          [attr.aria-pressed]="chosen().includes(choice.value)"
          (click)="pressed.emit(choice.value)"
        >
          {{ choice.name }}
        </button>
      }
    </div>
  `,
  styles: `
    .sv-chips {
      flex-wrap: wrap;
    }
  `,
})
export class OptionChips<Value> {
  readonly label = input.required<string>();
  /**
   * The loop tracks chips by value, so a value should occur only once in a group.
   */
  readonly choices = input.required<readonly { value: Value; name: string }[]>();
  /**
   * Matched with includes, so an object value must be the same instance as in the choices. Pass a
   * new array for each change: one altered in place doesn't notify the input.
   */
  readonly chosen = input.required<readonly Value[]>();
  readonly pressed = output<Value>();
}
