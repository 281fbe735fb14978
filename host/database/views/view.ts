import type { StoredDocument } from '../../../contracts/database';

/** A named list of the documents in the order of its keys. Its rows are written with the document. */
export interface View {
  /** Raise it whenever `keys` changes: the rows are then made anew when the database opens. */
  version: number;
  /** The keys under which a document is listed; none leaves it out. */
  keys(doc: StoredDocument): string[];
  /** What a row tells when the documents aren't asked for; the whole document when it is "document". */
  value?: 'document' | ((doc: StoredDocument) => unknown);
}

/** A document's field as text, for keys and search. */
export function text(value: unknown): string {
  return typeof value === 'string' ? value : typeof value === 'number' ? String(value) : '';
}

export function record(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Record<string, unknown>) : {};
}

export function list(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** Names are listed without regard to capitals and surrounding blanks. */
export function nameKey(value: unknown): string {
  return text(value).toLowerCase().trim();
}
