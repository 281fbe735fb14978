import type { DocumentLink } from '../../../contracts/rules';

export interface RowTag {
  /** Shown as it stands. */
  text?: string;
  /** A translation key, in the place of a text. */
  key?: string;
  /** A document's number: where room is short it loses its day, not the end that tells it from the others. */
  isNumber?: boolean;
  tone: 'good' | 'bad' | 'warn' | 'info';
  icon?: 'checkmark' | 'person' | 'car' | 'pricetag' | 'document-text' | 'cloud-done';
}

/** What a row of the list says of its document, beside the total. */
export interface RowContent {
  heading: string | undefined;
  /** The next document of its chain has been issued. */
  isCompleted?: boolean;
  /** Stands beside the heading. */
  status?: RowTag;
  /** A translation key that stands before the total. */
  totalLabel?: string;
  maxDecimals: 2 | 4;
  date?: string;
  tags: (RowTag | undefined)[];
  tooltip: string;
}

export const partyTag = (name: string | null | undefined): RowTag | undefined =>
  name ? { text: name, tone: 'info', icon: 'person' } : undefined;

/** Names the document that was issued from this one. */
export const successorTag = (link: DocumentLink | null | undefined): RowTag | undefined =>
  link?.documentNo ? { text: link.documentNo, isNumber: true, tone: 'good', icon: 'checkmark' } : undefined;
