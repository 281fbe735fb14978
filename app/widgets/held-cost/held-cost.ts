/*
 * Renders an amount either openly or behind a button that swaps its words for the amount while a
 * pointer or the space bar is down. Leaving the button or losing the focus hides it too, because
 * the release may then happen elsewhere and never reach the button.
 */
import { ChangeDetectionStrategy, Component, input, signal } from '@angular/core';
import { SharedCommonModule } from '../shared';

/** A cost that customers at the counter are not to read: it shows only while it is held down. */
@Component({
  selector: 'sv-held-cost',
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @let amount = cost() | currency: 'THB' : 'symbol-narrow' : '1.2-4';
    @if (isAlwaysShown()) {
      {{ amount }}
    } @else {
      <button
        type="button"
        class="sv-plain sv-link"
        (pointerdown)="isHeld.set(true)"
        (pointerup)="isHeld.set(false)"
        (pointerleave)="isHeld.set(false)"
        (keydown.space)="isHeld.set(true)"
        (keyup.space)="isHeld.set(false)"
        (blur)="isHeld.set(false)"
      >
        {{ isHeld() ? amount : '(แสดงต้นทุน)' }}
      </button>
    }
  `,
  styles: `
    /* As wide with the amount as with the words, or the pointer would slip off it. */
    button {
      justify-content: inherit;
      min-width: 6.5em;
    }

    :host-context(.sv-amount) button {
      justify-content: flex-end;
    }
  `,
})
export class HeldCost {
  /**
   * Shown with two to four decimals: 12.5 as 12.50, 1.23456 as 1.2346. A text must be numeric, or
   * the currency pipe throws.
   */
  readonly cost = input.required<number | string>();
  readonly isAlwaysShown = input(false);

  protected readonly isHeld = signal(false);
}
