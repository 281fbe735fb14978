/*
 * Describes the three kinds of sales documents to the shared list and form pages. Each description
 * ties a kind to its view and row function and gives the rules for locking; delivery and billing
 * notes also say which notes can be ticked for a joint action. The rules look at links to
 * neighbouring documents, so what is allowed changes as a document moves along the chain.
 */
import type { BillingNote, DeliveryNote, Quotation } from '../core/documents';
import type { DocumentDescription } from '../documents';
import { BillingNoteOptions } from './list/billing-note-options';
import { billingNoteRow, deliveryNoteRow, isCanceled, quotationRow } from './list/sales-rows';
import { BatchDelivery } from './selection/batch-delivery';
import { BillingNoteMerge } from './selection/billing-note-merge';
import { BillingNoteView } from './views/billing-note-view';
import { DeliveryNoteView } from './views/delivery-note-view';
import { QuotationView } from './views/quotation-view';

export const QUOTATIONS: DocumentDescription<Quotation> = {
  kind: 'quotation',
  path: 'quotation',
  viewName: 'quotation',
  view: QuotationView,
  row: quotationRow,
  ownParty: 'branchIssues',
  // The lines stay open even after delivery; only the recipient is fixed.
  locks: ({ deliveredAt }) => ({ recipient: !!deliveredAt }),
  noun: 'ใบเสนอราคา',
  noLines: 'ยังไม่พบรายการสินค้าที่ต้องการเสนอราคา',
};

export const DELIVERY_NOTES: DocumentDescription<DeliveryNote> = {
  kind: 'deliveryNote',
  path: 'delivery_note',
  viewName: 'delivery_note',
  view: DeliveryNoteView,
  row: deliveryNoteRow,
  selection: {
    path: 'delivery',
    texts: 'delivery',
    page: BatchDelivery,
    // A note that already has a billing note must not be billed twice.
    isSelectable: note => !isCanceled(note) && !note.billingNote?._id,
    // Mirrors the two conditions above: a refused note without a billing note can only be a
    // canceled one. A third condition there would need its own message here.
    refusal: ({ billingNote, documentNo }) => ({
      message: billingNote?._id ? `ใบส่งสินค้า "${documentNo}" ได้ออกใบวางบิลเรียบร้อยแล้ว` : 'ใบส่งสินค้าถูกยกเลิกเรียบร้อยแล้ว',
      tone: 'danger',
    }),
  },
  ownParty: 'branchIssues',
  isDelivery: true,
  // A quotation, a billing note or a delivery fixes lines and recipient, but only a billing note
  // prevents deletion. A delivered note that is not yet billed can thus still be deleted, after
  // the question below.
  locks: ({ quotation, billingNote, deliveredAt }) => {
    const isBound = !!(quotation?._id || billingNote?._id || deliveredAt);
    return { lines: isBound, recipient: isBound, deletion: !!billingNote?._id };
  },
  noun: 'ใบส่งสินค้า',
  noLines: 'ยังไม่พบรายการสินค้าที่ต้องการส่ง',
  // Only a delivered note needs its own question; the others answer undefined.
  deleteQuestion: ({ deliveredAt }) =>
    deliveredAt
      ? { message: 'document.remove_delivered.message', button: 'document.remove_delivered.button' }
      : undefined,
};

const BILLING = 'database.billing_note.';

export const BILLING_NOTES: DocumentDescription<BillingNote> = {
  kind: 'billingNote',
  path: 'billing_note',
  viewName: 'billingNote',
  view: BillingNoteView,
  row: billingNoteRow,
  listOptions: BillingNoteOptions,
  selection: {
    path: 'merge',
    texts: 'merge_billing_note',
    page: BillingNoteMerge,
    // Notes with a receipt are left out, and so are those that are themselves merged from
    // documents, which keeps merges one level deep.
    isSelectable: note => !isCanceled(note) && !note.receipt?.documentNo && note.itemType !== 'document',
    // Only a canceled note gets a message; for the other reasons the answer is undefined.
    refusal: note => (isCanceled(note) ? { message: `${BILLING}toast.already_cancelled`, tone: 'warning' } : undefined),
  },
  isCreateNameFirst: true,
  ownParty: 'userIssues',
  // A merged note is bound even without a delivery note or receipt of its own, as its lines stand
  // for other documents. Deletion is barred only once there is a receipt.
  locks: ({ deliveryNote, receipt, itemType }) => {
    const isBound = !!(deliveryNote?._id || receipt?._id) || itemType === 'document';
    return { lines: isBound, recipient: isBound, deletion: !!receipt?._id };
  },
  noun: 'ใบวางบิล',
  noLines: 'ยังไม่พบรายการที่ต้องการวางบิล',
  toasts: {
    created: `${BILLING}toast.created_success`,
    updated: `${BILLING}toast.updated_success`,
    deleted: `${BILLING}toast.cancelled_success`,
  },
  // Asks in both cases, with a message of its own for a merged note.
  deleteQuestion: ({ itemType }) => ({
    message: `${BILLING}form.alert.${itemType === 'document' ? 'document_remove_message' : 'remove_message'}`,
    button: `${BILLING}form.button.remove`,
  }),
};
