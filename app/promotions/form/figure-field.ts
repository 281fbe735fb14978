/*
 * Shows a Figure in a text input and reports what is typed. It never writes to the figure itself:
 * the parent handles the typed event, as the offer fields do to work on the offer, and the
 * figure's changed signal then flows back into the input.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { applyMask } from '../../widgets/number-input';
import type { Figure } from './figure';

/** Digits and the first point. */
function plainNumber(text: string): string {
  // Later points are dropped and their digits joined: 1.2.3 becomes 1.23. A closing point stays,
  // as in 12., so that decimals can follow.
  const [whole, ...fraction] = text.replace(/[^\d.]/g, '').split('.');
  return fraction.length ? `${whole}.${fraction.join('')}` : whole;
}

/** A number that is typed on the keyboard, with its unit behind it. */
@Component({
  selector: 'sv-figure-field',
  template: `
    <input
      #field
      class="sv-amount"
      type="text"
      inputmode="decimal"
      autocomplete="off"
      [name]="name()"
      [value]="figure().text()"
      [disabled]="disabled()"
      [tabIndex]="tabOrder()"
      [attr.aria-label]="label() + ' ' + suffix()"
      [attr.aria-invalid]="!disabled() && figure().showsFault()"
      (focus)="field.select()"
      (input)="edited(field)"
    />
    <span class="sv-quiet" aria-hidden="true">{{ suffix() }}</span>
  `,
  styles: `
    :host {
      flex: none;
      gap: 4px;
      width: 112px;
      padding-inline: 8px;
    }

    :host(.off) {
      color: var(--sv-text-quiet);
      background: var(--sv-ground);
    }
  `,
  host: { class: 'sv-box', '[class.off]': 'disabled()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FigureField {
  readonly figure = input.required<Figure>();
  readonly name = input.required<string>();
  readonly label = input.required<string>();
  readonly suffix = input.required<string>();
  readonly disabled = input(false);
  readonly tabOrder = input(0);
  readonly typed = output<string>();

  protected edited(field: HTMLInputElement): void {
    const text = applyMask(field, plainNumber, ',');
    // Input that leaves the figure's text unchanged is not reported, so it does not count as an
    // edit.
    if (text !== this.figure().text()) this.typed.emit(text);
  }
}
