/**
 * A typed phone number with its country code; numbers without one are Thai. Nothing when it can't be a number:
 * Thai ones have nine digits after the leading 0 for mobiles (06, 08, 09) and eight for lines (02 to 07).
 */
export function internationalPhoneNumber(typed: string): string | undefined {
  const text = typed.replace(/[\s().-]/g, '');
  const national = /^(?:\+66|0066|66(?=\d{8,9}$)|0)0?(\d+)$/.exec(text)?.[1];
  if (national) return /^(?:[689]\d{8}|[2-7]\d{7})$/.test(national) ? `+66${national}` : undefined;
  return /^\+[1-9]\d{7,14}$/.test(text) ? text : undefined;
}
