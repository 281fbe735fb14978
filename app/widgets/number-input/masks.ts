/** What is left of a text as a number with thousands separators: digits and the first point. */
export function groupedNumber(text: string): string {
  const [whole, ...fraction] = text.replace(/[^\d.]/g, '').split('.');
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ',');
  return fraction.length ? `${grouped}.${fraction.join('')}` : grouped;
}

/** The number in a field; the empty text when there is none. */
export function fieldNumber(text: string): number | '' {
  const value = Number.parseFloat(text.replaceAll(',', ''));
  return Number.isFinite(value) ? value : '';
}

/** A stored value as a field shows it; nothing for what is no number of 0 or more. */
export function numberText(value: unknown): string {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  if (typeof number !== 'number' || !Number.isFinite(number) || number < 0) return '';
  return Math.abs(number).toLocaleString('en-US', { maximumFractionDigits: 10 });
}

/** Puts a field's text into its mask. The caret stays behind the character that it stood behind. */
export function applyMask(field: HTMLInputElement, mask: (text: string) => string, separator: string): string {
  const masked = mask(field.value);
  if (masked === field.value) return masked;
  let ahead = mask(field.value.slice(0, field.selectionStart ?? undefined)).replaceAll(separator, '').length;
  let caret = 0;
  while (ahead > 0 && caret < masked.length) if (masked[caret++] !== separator) ahead--;
  field.value = masked;
  field.setSelectionRange(caret, caret);
  return masked;
}
