/*
 * Turns quotations, delivery notes and billing notes into the contents of list rows. `salesRow`
 * gives what they share, judged by the document that follows in the chain: quotation, delivery
 * note, billing note, receipt. Each row function then adds its own date, decimals and tags, or
 * overrides the shared part.
 */
import type { DocumentLink } from '../../../contracts/rules';
import type { BillingNote, DeliveryNote, Quotation, TradeDocument } from '../../core/documents';
import { dateInWords } from '../../core/utils';
import { partyTag, successorTag, type RowContent, type RowTag } from '../../documents';

const NO_CUSTOMER = 'ยังไม่ระบุลูกค้า';

export const isCanceled = ({ status }: TradeDocument): boolean => status === 'canceled';

const day = (date: unknown): string => dateInWords(date, 'd/M/yy', '');

/**
 * A row counts as completed once its successor has a number, unless the document is canceled.
 * Cancellation also takes the place of the successor's status tag.
 */
function salesRow(path: string, document: TradeDocument, successor: DocumentLink | null | undefined) {
  const canceled: RowTag = { key: `database.${path}.item.canceled`, tone: 'bad' };
  return {
    heading: document.documentNo,
    isCompleted: !isCanceled(document) && !!successor?.documentNo,
    status: isCanceled(document) ? canceled : successorTag(successor),
    tooltip: document.to?.name || NO_CUSTOMER,
  };
}

export const quotationRow = (quotation: Quotation): RowContent => ({
  ...salesRow('quotation', quotation, quotation.deliveryNote),
  maxDecimals: 4,
  date: quotation.date,
  tags: [partyTag(quotation.to?.name)],
});

export function deliveryNoteRow(note: DeliveryNote): RowContent {
  // The quotation's number is only a stand-by: it shows when the customer's name yields no tag.
  const [sent, source] = [day(note.sentDate), note.quotation?.documentNo];
  return {
    ...salesRow('delivery_note', note, note.billingNote),
    maxDecimals: 2,
    tags: [
      sent ? { text: sent, tone: 'warn', icon: 'car' } : undefined,
      partyTag(note.to?.name) ?? (source ? { text: source, tone: 'warn', icon: 'pricetag' } : undefined),
    ],
  };
}

/** `display` says whose number heads the row; the other one stands in a tag. */
export function billingNoteRow(note: BillingNote, display: 'billingNote' | 'deliveryNote' = 'billingNote'): RowContent {
  const row = salesRow('billing_note', note, note.receipt);
  // `numItems` counts merged documents only when the items are documents; for other notes it must
  // not show as a merge.
  const merged = note.itemType === 'document' ? note.numItems : 0;
  const delivery = note.deliveryNote?.documentNo;
  const sent = day(note.deliveryNote?.sentDate);
  // Adds the day of delivery if there is one, so 5 March 2026 gives the number followed by
  // (5/3/26).
  const withDay = (text: string): string => (sent ? `${text} (${sent})` : text);
  const other: RowTag | undefined =
    display === 'deliveryNote'
      ? { text: note.documentNo, tone: 'warn', icon: 'document-text' }
      : delivery
        ? { text: withDay(delivery), tone: 'warn', icon: 'car' }
        : undefined;
  // The order matters: the spread heading replaces the one from `row`, and spreading `false` adds
  // nothing. A cancellation or a receipt goes before the count of merged documents. The party tag
  // is made from the tooltip, so a note without a customer says so in its tag.
  return {
    ...row,
    ...(display === 'deliveryNote' && { heading: withDay(delivery || 'ไม่พบเลขที่ใบส่งสินค้า') }),
    status: row.status ?? (merged ? { text: `รวม ${merged} เอกสาร`, tone: 'info' } : undefined),
    maxDecimals: 2,
    tags: [partyTag(row.tooltip), other],
  };
}
