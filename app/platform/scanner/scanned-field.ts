/** Takes back what a scanner has typed; gets the code that the keys stood for. */
export type ScanUndo = (code: string) => void;

export const isField = (element: unknown): element is HTMLInputElement | HTMLTextAreaElement =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement && !['checkbox', 'radio', 'button', 'submit', 'file'].includes(element.type));

/**
 * Remembers the field that has the cursor. After a scan it holds what it held before, or, when it or an element
 * around it is marked `data-scans`, the code alone: in Latin letters, whatever the keyboard's language.
 */
export function rememberField(): ScanUndo | undefined {
  const field = document.activeElement;
  if (!isField(field) || field.readOnly) return undefined;
  const { value, selectionStart, selectionEnd } = field;
  return code => {
    const takesScans = field.closest('[data-scans]') !== null;
    const wanted = takesScans ? code : value;
    if (field.value === wanted) return;
    field.value = wanted;
    if (!takesScans && selectionStart !== null) field.setSelectionRange(selectionStart, selectionEnd);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  };
}
