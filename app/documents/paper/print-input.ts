/*
 * Shapes a stored document for printing and holds the text and number helpers that the templates
 * share. `printInputOf` makes the input, with the parties exchanged on a purchase, and the
 * templates then read it through the helpers. These accept missing parts and answer with an empty
 * string, a zero or another plain fallback, so their results can be joined or tested without
 * checks for null.
 */
import type { DocumentLink, Party } from '../../../contracts/rules';
import type { DocumentLine, PrintedLot, TradeDocument } from '../../core/documents';
import { dateInWords } from '../../core/utils';

type Amount = number | null;
type Text = string | null;

export type PrintParty = Party & { faxNumber?: string };

export interface PrintBillPrice {
  slug?: Text;
  name?: Text;
  priceType?: unknown;
  value?: Amount | string;
  price?: Amount;
}

/** A line of goods or, in a document over other documents, the summary of one of them. */
export interface PrintLine
  extends PrintedLot, Pick<DocumentLine, 'name' | 'displayName' | 'barcode' | 'unit' | 'selectorType'> {
  product?: { name?: string } | null;
  useStocks?: PrintedLot[] | null;
  stocks?: PrintedLot[] | null;
  stock?: PrintedLot | null;
  quantity?: Amount;
  pricePerUnit?: Amount;
  discountPrice?: Amount;
  subtotal?: Amount;
  total?: Amount;

  /**
   * The fields from here on serve lines that stand for another document; the functions in
   * `source-lines` read them.
   */
  documentNo?: string;
  refNo?: Text;
  refNo2?: Text;
  sentDate?: string;
  deliveryNote?: (DocumentLink & { sentDate?: string }) | null;
  billPrices?: PrintBillPrice[];
  vat?: Amount;
  grandTotal?: Amount;
  items?: unknown[];
}

export interface DocumentPrintInput {
  /** "ต้นฉบับ" or "สำเนา". */
  prefixTitle?: string;
  /** The issuer. */
  branch?: PrintParty;
  /** The other side: the customer or the supplier. */
  to?: PrintParty;
  toContact?: PrintParty;
  fromContact?: PrintParty;
  shipTo?: PrintParty;
  shipBy?: PrintParty;
  documentNo?: string;
  refNo?: Text;
  refNo2?: Text;
  documentRemark?: Text;
  /**
   * An empty string on a receipt that is to be printed on A4 without its date.
   */
  date?: string;
  dueDate?: string;
  sentDate?: string;
  creditSaleDays?: number;
  purchaseOrder?: DocumentLink | null;
  deliveryNote?: DocumentLink | null;
  itemType?: string;
  items?: PrintLine[];
  /** Wins over `billPrices` when it has entries. */
  prices?: PrintBillPrice[];
  billPrices?: PrintBillPrice[];
  /**
   * Chooses the title of a delivery note or receipt. The fanfold form goes by a `vat7` bill price
   * instead.
   */
  hasVAT?: boolean;
  subtotal?: Amount;
  grandTotal?: Amount;
  totalBeforeDiscount?: Amount;
  totalAfterDiscount?: Amount;
  taxableValue?: Amount;
  nonTaxableValue?: Amount;
}

/** A stored document as it is printed. On a purchase the supplier stands in `from`, so the parties cross over. */
export function printInputOf(document: TradeDocument, isPurchase = false): DocumentPrintInput {
  // Read by name because a spread copies only an object's own properties: a sum that came from a
  // getter on a class would be left out.
  const { subtotal, grandTotal, from, fromContact, toContact } = document;
  // False on a sale, and spreading false adds nothing. On a purchase it must be spread last to win
  // over the document's own contacts. The copy is shallow, so `items` is still the document's
  // array.
  const crossed = isPurchase && { to: from, toContact: fromContact, fromContact: toContact };
  return { ...document, subtotal, grandTotal, ...crossed };
}

export const CONTINUED = 'มีรายการต่อในหน้าถัดไป . . .';

/**
 * Drops whatever is falsy, a numeric 0 included: 'A', '' and 'B' give "A B".
 */
export const joined = (parts: unknown[], between = ' '): string => parts.filter(Boolean).join(between);

/**
 * Callers follow this with `||` or `&&`, so a date that cannot be shown has to come out empty.
 */
export const day = (date: unknown): string => dateInWords(date, 'dd/MM/yyyy', '');

/**
 * Null, undefined, NaN and negative amounts all become 0, so -5 gives 0.
 */
export const aboveZero = (amount: Amount | undefined): number => (amount && amount > 0 ? amount : 0);

/** The first that is 0 or more. */
export const firstAmount = (...amounts: (Amount | undefined)[]): number | undefined =>
  amounts.find((amount): amount is number => typeof amount === 'number' && amount >= 0);

/**
 * Gives an empty array when both lists are missing, so callers can search or map it at once.
 */
export const billPricesOf = ({ prices, billPrices }: DocumentPrintInput): PrintBillPrice[] =>
  prices?.length ? prices : (billPrices ?? []);

export const nameLine = (party?: PrintParty): string =>
  party?.name ? joined([party.name, party.branchName && `(${party.branchName})`]) : '';

export const taxIdLine = (party?: PrintParty): string => (party?.taxId ? `เลขประจำตัวผู้เสียภาษี ${party.taxId}` : '');

/**
 * Without a name the tax number is left out too.
 */
export const nameWithTaxId = (party?: PrintParty, between = ' '): string =>
  party?.name ? joined([nameLine(party), taxIdLine(party)], between) : '';

export const addressLine = (party?: PrintParty): string =>
  party?.fullAddress || joined([party?.address, party?.province, party?.postalCode]);

export const contactLine = (party?: PrintParty): string =>
  joined([
    party?.phoneNumber && `Tel: ${party.phoneNumber}`,
    party?.email && `E-mail: ${party.email}`,
    party?.faxNumber && `Fax: ${party.faxNumber}`,
  ]);

/**
 * An empty name counts as missing and passes the choice on to the next one.
 */
export const itemName = (line: PrintLine): string => line.name || line.displayName || line.product?.name || 'UNKNOWN';

export const lotDates = ({ manufacturedDate: made, expiredDate: expires }: PrintedLot): string =>
  joined([day(made) && `MFD: ${day(made)}`, day(expires) && `EXP: ${day(expires)}`]);
