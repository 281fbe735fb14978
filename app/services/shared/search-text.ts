const SEPARATORS = /[`~!@#$^&*()_|+=?;:'",<>{}[\]\\/]/;

/** What a product search looks for: the words of the text, without the marks between them. */
export function normalizedSearch(text: unknown): string {
  if (typeof text !== 'string') return '';
  return text
    .split(SEPARATORS)
    .map(piece => piece.trim())
    .filter(Boolean)
    .join(' ')
    .toLowerCase();
}
