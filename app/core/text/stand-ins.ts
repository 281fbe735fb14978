/** What is written in a PDF for the signs that neither of its typefaces has. */
export const STAND_INS: Record<string, string> = { '≥': '>=', '≤': '<=', '→': '->', '≈': '~' };
