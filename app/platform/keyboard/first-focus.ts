import { openAlert } from '../alerts';

/**
 * Puts the cursor into a field of a page or dialog that has just come, unless somebody types there already or answers
 * a question: a late focus must never take keys away from where they are meant for.
 */
export function focusFirst(field: HTMLElement | null | undefined, within: string): void {
  if (!field || openAlert() || document.activeElement?.matches(`${within} input, ${within} textarea`)) return;
  field.focus();
}
