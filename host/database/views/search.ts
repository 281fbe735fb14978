import type { StoredDocument } from '../../../contracts/database';
import { list, text } from './view';

const PERSON = ['name', 'phoneNumber', 'email', 'taxId', 'keywords'];

/**
 * The fields of each collection that are kept as one line of search text, so that a search reads these lines and
 * not the documents. Raise the version with any change.
 */
export const SEARCH_VERSION = 1;
export const searchFields: Record<string, readonly string[]> = {
  items: ['name', 'commonName', 'shortName', 'displayName', 'barcodes', 'keywords'],
  customers: PERSON,
  contacts: PERSON,
  receipts: ['documentNo', 'refNo', 'grandTotal', 'keywords'],
  categories: ['name', 'keywords'],
  promotions: ['name', 'keywords'],
};

/** Search and text are brought to one form: capitals, and the several ways to type one Thai vowel, don't count. */
function searchForm(value: string): string {
  return value.normalize('NFKC').toLowerCase();
}

export function searchWords(value: string): string[] {
  return searchForm(value).split(/\s+/).filter(Boolean);
}

export function searchLine(doc: StoredDocument, fields: readonly string[]): string {
  const values = fields.flatMap(field => (Array.isArray(doc[field]) ? list(doc[field]) : [doc[field]]).map(text));
  return [...new Set(values.filter(Boolean).map(searchForm))].join('\n');
}
