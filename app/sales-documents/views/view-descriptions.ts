/*
 * Describes, as plain data and small functions, how the quotation, delivery note and billing note
 * views present their documents. Each constant is passed to a ViewedDocument by its view. The
 * groups functions turn a document into labelled rows, and the refusal functions share
 * cancelFirst, so a document with a successor gives the same kind of answer throughout the chain.
 */
import type { DocumentLink } from '../../../contracts/rules';
import type { TradeDocument } from '../../core/documents';
import { headRows, type ViewDescription } from '../../documents';

const isCanceled = ({ status }: TradeDocument): boolean => status === 'canceled';

/**
 * Gives undefined, meaning no refusal, unless the link has an id. A quotation linked to delivery
 * note "D7" yields a toast text that names "D7" as the document to cancel before editing.
 */
const cancelFirst = (link: DocumentLink | null | undefined, issued: string, source: string) =>
  link?._id
    ? {
        message: `โปรดยกเลิก${issued} "${link.documentNo}" ที่ออกโดย${source}นี้ ก่อนดำเนินการแก้ไข`,
        as: 'toast' as const,
      }
    : undefined;

export const QUOTATION_VIEW: ViewDescription<'quotation'> = {
  kind: 'quotation',
  path: 'quotation',
  groups: quotation => [
    headRows(quotation),
    [
      { label: 'to_name', value: quotation.to?.name },
      { label: 'contact_name', value: quotation.toContact?.name },
    ],
  ],
  rateMark: 'fromZero',
  // Only the linked delivery note matters here; the quotation's own status plays no part.
  editRefusal: ({ deliveryNote }) => cancelFirst(deliveryNote, 'ใบส่งสินค้า', 'ใบเสนอราคา'),
};

export const DELIVERY_NOTE_VIEW: ViewDescription<'deliveryNote'> = {
  kind: 'deliveryNote',
  path: 'delivery_note',
  // The credit row gets its unit only for a real number of days: 30 gives "30 วัน", while 0 or a
  // missing value gives an empty text.
  groups: note => [
    [
      ...headRows(note),
      { label: 'credit_sale', value: note.creditSaleDays ? `${note.creditSaleDays} วัน` : '' },
      { label: 'due_date', date: note.dueDate },
      { label: 'sent_date', date: note.sentDate },
    ],
    [{ label: 'from_contact_name', value: note.fromContact?.name }],
    [
      { label: 'to_name', value: note.to?.name },
      { label: 'to_contact_name', value: note.toContact?.name },
    ],
    [
      { label: 'ship_to_name', value: note.shipTo?.name },
      { label: 'ship_by_name', value: note.shipBy?.name },
    ],
  ],
  showsZeroSubtotal: true,
  rateMark: 'aboveZero',
  hidesEdit: isCanceled,
  // Independent of hidesEdit: that one looks at the note's status, this one at the billing note
  // made from it.
  editRefusal: ({ billingNote }) => cancelFirst(billingNote, 'ใบวางบิล', 'ใบส่งสินค้า'),
};

export const BILLING_NOTE_VIEW: ViewDescription<'billingNote'> = {
  kind: 'billingNote',
  path: 'billing_note',
  groups: note => [
    [
      ...headRows(note),
      { label: 'from_name', value: note.fromContact?.name },
      { label: 'to_name', value: note.to?.name },
    ],
  ],
  rateMark: 'none',
  hidesEdit: isCanceled,
  // The receipt is the last link of the chain, so it is what blocks editing here.
  editRefusal: ({ receipt }) => cancelFirst(receipt, 'ใบเสร็จรับเงิน', 'ใบวางบิล'),
};
