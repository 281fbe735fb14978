// Marks belong to the letter before them: Thai vowels and tone marks are such marks.
const CASE_CHANGE = /(\p{Ll}\p{M}*)(?=\p{Lu})/gu;
const LETTER_TO_DIGIT = /(\p{L}\p{M}*)(?=\p{N})/gu;
const DIGIT_TO_LETTER = /(\p{N})(?=\p{L})/gu;

/**
 * The words of a text in lower case, joined by hyphens: "Paracetamol500 mg" gives paracetamol-500-mg.
 * Drug-allergy keywords are stored in this form, so a change here would silence warnings of stored allergies.
 */
export function kebabCase(text: unknown): string {
  if (typeof text !== 'string') return '';
  const spaced = text
    .normalize('NFC')
    .replace(/['’]/g, '')
    .replace(CASE_CHANGE, '$1 ')
    .replace(LETTER_TO_DIGIT, '$1 ')
    .replace(DIGIT_TO_LETTER, '$1 ');
  return (spaced.match(/[\p{L}\p{M}\p{N}]+/gu) ?? []).join('-').toLowerCase();
}
