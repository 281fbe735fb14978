import { Directive, inject, input } from '@angular/core';
import { TextField } from '../../widgets/text-fields';

/** One character for each position: "#" takes a digit, any other stands for itself. */
export type Mask = string;

/** The digits of the text in the mask's places. A fixed character comes with the digit after it, so it can be deleted. */
export function conform(text: string, mask: Mask): string {
  const digits = [...text.replace(/\D/g, '')];
  let masked = '';
  for (const position of mask) {
    if (!digits.length) break;
    masked += position === '#' ? digits.shift() : position;
  }
  return masked;
}

/** Holds what is typed or pasted into a field to its mask. */
@Directive({ selector: 'sv-text-field[svInputMask]', host: { '(input)': 'onInput($event)' } })
export class InputMask {
  readonly svInputMask = input.required<Mask>();
  private readonly field = inject(TextField);

  protected onInput({ target }: Event): void {
    const element = target as HTMLInputElement;
    const { value, selectionStart } = element;
    const caret = conform(value.slice(0, selectionStart ?? value.length), this.svInputMask()).length;
    this.field.control().setValue(conform(value, this.svInputMask()));
    element.setSelectionRange(caret, caret);
  }
}
