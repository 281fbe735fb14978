/**
 * Puts the cursor into a field of a page or dialog that has just come, unless somebody types there already: a late
 * focus must never take letters away from the field they are meant for.
 */
export function focusFirst(field: HTMLElement | null | undefined, within: string): void {
  if (field && !document.activeElement?.matches(`${within} input, ${within} textarea`)) field.focus();
}
