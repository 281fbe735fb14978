import { toNumber } from '../../../contracts/rules';
import { PriceType, type BillPrice, type TradeDocument } from '../../core/documents';
import type { DocumentKind, DocumentModels } from '../../services/documents';

/** One thing that a view tells of its document: a text or a date. */
export interface ViewRow {
  /** The end of its key in the kind's group of texts. */
  label: string;
  value?: string | null;
  date?: string | null;
  isBold?: boolean;
  /** The classes of a tag, for a value that is a state. */
  tag?: string;
}

/** What the view of one kind has of its own. Totals, remarks, author and lines are the same for all. */
export interface ViewDescription<Kind extends DocumentKind> {
  kind: Kind;
  /** Its address below the hub, and its group of texts. */
  path: string;
  /** The groups above the totals. */
  groups(document: DocumentModels[Kind]): ViewRow[][];
  /** Otherwise a subtotal of 0 counts as missing, like every other amount. */
  showsZeroSubtotal?: boolean;
  /** Which percentages stand beside a bill price's name; `none` leaves out the whole mark. */
  rateMark: 'aboveZero' | 'fromZero' | 'none';
  hidesEdit?(document: DocumentModels[Kind]): boolean;
  editRefusal?(document: DocumentModels[Kind]): { message: string; as: 'toast' | 'alert' } | undefined;
}

/** How every view begins. */
export const headRows = ({ documentNo, refNo, refNo2, date }: TradeDocument): ViewRow[] => [
  { label: 'document_no', value: documentNo, isBold: true },
  { label: 'ref_no', value: refNo },
  { label: 'ref_no2', value: refNo2 },
  { label: 'date', date },
];

const STANDARD_NAMES: Record<string, string> = { vat7: 'receipt.price.vat', discount: 'receipt.price.discount' };

/** A bill price's name, which may be a translation key, and the mark behind it: "(10%)", "(%)" or "(฿)". */
export function billPriceLabel(
  { name, slug = '', priceType, value }: Pick<BillPrice, 'name' | 'slug' | 'priceType' | 'value'>,
  rateMark: ViewDescription<DocumentKind>['rateMark'],
): { name: string; mark: string } {
  const rate = Math.round(toNumber(value) * 100) / 100;
  const isShown = rate > 0 || (rate === 0 && rateMark === 'fromZero');
  const mark = priceType === PriceType.PERCENTAGE ? `(${isShown ? rate : ''}%)` : '(฿)';
  return { name: name || STANDARD_NAMES[slug] || '', mark: rateMark === 'none' ? '' : mark };
}
