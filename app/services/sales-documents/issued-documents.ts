import type { DocumentSummary, Party } from '../../../contracts/rules';
import {
  BillingNote,
  DeliveryNote,
  PosItem,
  type BillPrice,
  type Quotation,
  type TradeDocument,
} from '../../core/documents';
import { fillModel, isPresent } from '../../core/records';

/** Who issues a document, and where. */
export interface Issuer {
  user?: Party;
  branch?: Party;
}

/** What a billing note takes from the user; the rest, and whatever is left out here, comes from its delivery note. */
export interface BillingHeader extends Partial<Pick<TradeDocument, 'refNo' | 'refNo2' | 'from' | 'fromContact'>> {
  date: string;
}

export interface MergeHeader extends BillingHeader, Partial<Pick<TradeDocument, 'to' | 'toContact'>> {
  billPrices: BillPrice[];
}

type References = Pick<TradeDocument, 'documentNo' | 'refNo' | 'refNo2'>;

const vatOf = ({ billPrices }: Pick<TradeDocument, 'billPrices'>) => billPrices.find(({ slug }) => slug === 'vat7');

/** A document names its source first, then what that has named. */
function begin(document: TradeDocument, date: string, { documentNo, refNo, refNo2 }: References): void {
  document.generateDocumentNo(date);
  document.date = date;
  document.refNo = documentNo ?? '';
  document.refNo2 = [refNo, refNo2].filter(isPresent).join(', ');
}

function takeFoot(document: TradeDocument, source: Pick<TradeDocument, 'billPrices'>): void {
  const vat = vatOf(source);
  document.setVAT(vat?.enabled, vat?.isInclude);
  document.setBillPrices(source.billPrices);
}

function takeGoods(document: TradeDocument, source: TradeDocument): void {
  takeFoot(document, source);
  document.documentRemark = source.documentRemark;
  document.remark = source.remark;
  // Line for line: two lines of one product may differ in price or lot.
  for (const line of source.items)
    if (line._id) document.addItem(fillModel(new PosItem(), line), line.quantity, line, true);
  document.calculate();
}

/** The delivery note of a quotation's goods, not yet stored. */
export function createDeliveryNoteInstance(quotation: Quotation, date: string, user?: Party): DeliveryNote {
  const note = new DeliveryNote();
  begin(note, date, quotation);
  note.sentDate = date;
  note.setTo(quotation.to);
  note.setFrom(quotation.branch);
  note.setShipTo(quotation.to);
  note.setToContact(quotation.toContact);
  note.setFromContact(quotation.fromContact);
  takeGoods(note, quotation);
  note.setBranch(quotation.branch);
  note.setUser(user);
  return note;
}

function billingNote(head: BillingHeader & Partial<TradeDocument>, { user, branch }: Issuer): BillingNote {
  const note = new BillingNote();
  begin(note, head.date, head);
  note.setFrom(head.from);
  note.setFromContact(head.fromContact);
  note.setTo(head.to);
  note.setToContact(head.toContact);
  note.setBranch(branch);
  note.setUser(user);
  return note;
}

/** The billing note of a delivery note, not yet stored. It asks for what the delivery note says, whoever bills it. */
export function createBillingNoteInstance(source: DeliveryNote, header: BillingHeader, issuer: Issuer): BillingNote {
  const { documentNo, refNo, refNo2, from, fromContact, to, toContact } = source;
  const note = billingNote({ documentNo, refNo, refNo2, from, fromContact, to, toContact, ...header }, issuer);
  note.itemType = 'item';
  takeGoods(note, source);
  return note;
}

/** One billing note whose lines are these, not yet stored. */
export function createMergedNoteInstance(
  sources: readonly BillingNote[],
  header: MergeHeader,
  issuer: Issuer,
): BillingNote {
  const note = billingNote(header, issuer);
  note.itemType = 'document';
  takeFoot(note, header);
  note.documents = sources.map(
    // A stored note tells only by its bill price that its discount holds VAT; the merged foot is one before VAT.
    source =>
      ({ ...source.toJSON(), includeVAT: (source.hasVAT && vatOf(source)?.isInclude) || undefined }) as DocumentSummary,
  );
  note.calculate();
  return note;
}
