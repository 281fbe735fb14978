import { Injectable, inject } from '@angular/core';
import type { FieldMap } from '../../../contracts/cloud';
import { keyOf, toSatang, toNumber, type DocumentLink, type Party } from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import type {
  BillingNote,
  DeliverableDocument,
  DeliveryNote,
  Quotation,
  Receipt,
  TradeDocument,
} from '../../core/documents';
import { Logger } from '../../core/logger';
import { randomCode } from '../../core/utils';
import {
  DocumentRefusal,
  TradeDocumentServices,
  documentModel,
  isLocked,
  linkTo,
  reportDeedFault,
  type DocumentDeed,
  type DocumentModels,
} from '../documents';
import { ReceiptReport, ReceiptServices, type SoldLot } from '../sale';
import { statusOf } from '../shared';
import { DeliveredStock } from './delivered-stock';
import { createCustomerHistory } from './delivery-records';
import {
  createBillingNoteInstance,
  createDeliveryNoteInstance,
  createMergedNoteInstance,
  type BillingHeader,
  type Issuer,
  type MergeHeader,
} from './issued-documents';

type SalesKind = 'quotation' | 'deliveryNote' | 'billingNote';

/** Both as they are stored now. */
export interface Delivery {
  deliveryNote: DeliveryNote;
  billingNote: BillingNote;
}

export interface BatchOutcome {
  list: Delivery[];
  /** `refusal` is missing where something unexpected went wrong. */
  failed: { deliveryNote: DeliveryNote; refusal?: DocumentRefusal }[];
}

export interface Merge {
  billingNote: BillingNote;
  /** The merged notes, cancelled. */
  sources: BillingNote[];
}

/**
 * The way from a quotation to its receipt, and back. Each step is one deed. It is given the documents as the user saw
 * them, works on those that are stored, and rejects with a `DocumentRefusal` when another till was faster.
 */
@Injectable({ providedIn: 'root' })
export class SalesDocumentServices {
  private readonly dbCloud = inject(CloudDatabase);
  private readonly documents = inject(TradeDocumentServices);
  private readonly receipts = inject(ReceiptServices);
  private readonly receiptReport = inject(ReceiptReport);
  private readonly stock = inject(DeliveredStock);

  /** No goods move yet. */
  issueDeliveryNote(seen: Quotation, date: string, user?: Party) {
    return this.documents.perform(async deed => {
      const source = await requireOpen(deed, 'quotation', seen);
      const draft = createDeliveryNoteInstance(source, date, user);
      draft.quotation = linkTo(source, deed.now);
      const deliveryNote = deed.create('deliveryNote', draft, departureOf(source));
      const quotation = change(deed, 'quotation', source, { deliveryNote: linkTo(deliveryNote, deed.now) });
      return { quotation, deliveryNote };
    });
  }

  /** Bills a delivery note. Its goods leave the stock the first time only; nobody waits for their settlement. */
  async deliver(seen: DeliveryNote, header: BillingHeader, issuer: Issuer, faultCode = '[160.001]'): Promise<Delivery> {
    let lots: SoldLot[] = [];
    try {
      const delivery = await this.documents.perform(async deed => {
        const source = await requireOpen(deed, 'deliveryNote', seen);
        const sentDate = source.sentDate || header.date;
        const isFirst = !source.deliveredAt;
        const sent = documentModel('deliveryNote', { ...source.toJSON(), sentDate });
        lots = isFirst ? await this.stock.take(deed, sent, issuer.user) : [];
        if (isFirst) Object.assign(sent, { deliveredAt: deed.now, lotIds: lots.map(({ _id }) => _id) });
        const draft = createBillingNoteInstance(source, header, issuer);
        draft.deliveryNote = billedLink(sent, deed.now);
        draft.quotation = nameOf(source.quotation);
        const billingNote = deed.create('billingNote', draft);
        const deliveryNote = change(deed, 'deliveryNote', source, {
          billingNote: linkTo(billingNote, deed.now),
          sentDate,
          ...departureOf(sent),
        });
        const history = createCustomerHistory(deliveryNote, billingNote);
        if (history) deed[isFirst ? 'insert' : 'set'](history._id, history);
        return { deliveryNote, billingNote };
      });
      void this.stock.settle(lots);
      return delivery;
    } catch (error) {
      if (error instanceof DocumentRefusal && error.reason === 'unconfirmed') void this.stock.settleIfTaken(lots);
      reportDeedFault(faultCode, error, { _id: seen._id });
      throw error;
    }
  }

  /** One billing note and one deed for each: a note that fails keeps no other from being billed. Never rejects. */
  async deliverAll(notes: readonly DeliveryNote[], header: BillingHeader, issuer: Issuer): Promise<BatchOutcome> {
    const outcome: BatchOutcome = { list: [], failed: [] };
    let isLineDown = false;
    for (const deliveryNote of notes) {
      if (isLineDown) {
        outcome.failed.push({ deliveryNote });
        continue;
      }
      try {
        outcome.list.push(await this.deliver(deliveryNote, header, issuer, '[136.001]'));
      } catch (error) {
        const refusal = error instanceof DocumentRefusal ? error : undefined;
        outcome.failed.push({ deliveryNote, refusal });
        // Each of the others would wait its full time for the same silence.
        isLineDown = refusal ? refusal.reason === 'unconfirmed' : statusOf(error) === 0;
      }
    }
    return outcome;
  }

  /** One billing note over these, which are cancelled with it. */
  merge(seen: readonly BillingNote[], header: MergeHeader, issuer: Issuer): Promise<Merge> {
    return this.documents.perform(async deed => {
      const open = await Promise.all(seen.map(note => requireOpen(deed, 'billingNote', note)));
      const stranger = open.find(({ itemType, to }) => itemType === 'document' || to?._id !== header.to?._id);
      if (stranger) throw new DocumentRefusal('changed', stranger);
      const billingNote = deed.create('billingNote', createMergedNoteInstance(open, header, issuer));
      const mergedInto = linkTo(billingNote, deed.now);
      const canceled = { status: 'canceled', canceledAt: deed.now, mergedInto, $updatedAt: deed.now };
      return { billingNote, sources: open.map(source => change(deed, 'billingNote', source, canceled)) };
    });
  }

  /** A receipt over the whole note, paid in cash. It moves no goods: they left with the delivery. */
  async issueReceipt(
    seen: BillingNote,
    date: Date,
    user?: Party,
  ): Promise<{ billingNote: BillingNote; receipt: Receipt }> {
    const issued = await this.documents.perform(async deed => {
      const source = await requireOpen(deed, 'billingNote', seen);
      const mode = source.itemType === 'document' ? 'document' : 'item';
      const receipt = this.receipts.createReceiptInstance(source, mode, user, undefined, { date });
      receipt._id = `${receipt._id}:${randomCode(4)}`;
      receipt.billingNote = linkTo(source, deed.now);
      receipt.quotation = nameOf(source.quotation);
      // By the lots the server tells each line where its goods came from.
      receipt.deliveryNote = { ...nameOf(source.deliveryNote), lotIds: source.deliveryNote?.lotIds };
      const cash = toNumber(receipt.grandTotal);
      receipt.pay(cash, { cash }, false, { paidAt: date });
      const record = { ...(await receipt.archive(receipt._id)), $createdAt: deed.now, $updatedAt: deed.now };
      deed.insert(record._id, record);
      const billingNote = change(deed, 'billingNote', source, { receipt: linkTo(receipt, deed.now) });
      return { billingNote, receipt };
    });
    // It may be dated back.
    this.receiptReport.forget();
    await this.copyReceipt(issued.receipt._id).catch((error: unknown) => Logger.warn('receipt not copied', error));
    return issued;
  }

  /**
   * Frees its quotation, which remembers goods that have left. Answers the note as it was; one that is gone already is
   * no failure.
   */
  deleteDeliveryNote(id: string): Promise<DeliveryNote | undefined> {
    return this.documents.perform(async deed => {
      const note = await deed.read('deliveryNote', id);
      if (!note) return undefined;
      if (note.status !== 'canceled' && isLocked('deliveryNote', note)) throw new DocumentRefusal('locked', note);
      const quotation = await deed.read('quotation', note.quotation?._id ?? '');
      if (quotation?.deliveryNote?._id === id) deed.change(quotation._id, { deliveryNote: null, ...departureOf(note) });
      deed.remove(id);
      return note;
    });
  }

  /**
   * Frees its delivery note, unless a merged note still asks for those goods: that one is its billing note from then on.
   * A merged note brings back the notes in it, and frees the delivery notes of those that are gone.
   */
  deleteBillingNote(id: string): Promise<BillingNote | undefined> {
    return this.documents.perform(async deed => {
      const note = await deed.read('billingNote', id);
      if (!note) return undefined;
      if (isLocked('billingNote', note)) throw new DocumentRefusal('locked', note);
      await relink(deed, note.deliveryNote, id, note.mergedInto ?? null);
      const reopened = { status: 'pending', canceledAt: null, mergedInto: null, $updatedAt: deed.now };
      await Promise.all(
        (note.itemType === 'document' ? note.documents : []).map(async line => {
          const source = await deed.read('billingNote', line._id ?? '');
          if (source) deed.change(source._id, reopened);
          else await relink(deed, line.deliveryNote, id, null);
        }),
      );
      deed.remove(id);
      return note;
    });
  }

  /** Like a sale, a receipt also lies on the till that made it: as the server has completed it. */
  private async copyReceipt(id: string): Promise<void> {
    const record = await this.dbCloud.getDataOnCloud('receipts', keyOf(id));
    if (record) await this.dbCloud.pull('receipts', [record]);
  }
}

/** What tells that the goods have left; nothing while they haven't. */
const departureOf = ({ deliveredAt, lotIds = [] }: DeliverableDocument): FieldMap =>
  deliveredAt ? { deliveredAt, lotIds } : {};

/** Gives a delivery note another billing note, or none, in place of one that is deleted. */
async function relink(
  deed: DocumentDeed,
  deliveryNote: DocumentLink | null | undefined,
  deletedId: string,
  billingNote: DocumentLink | null,
): Promise<void> {
  const note = await deed.read('deliveryNote', deliveryNote?._id ?? '');
  if (note?.billingNote?._id !== deletedId) return;
  deed.change(note._id, { billingNote, deliveredAt: note.deliveredAt || note.billingNote.createdAt || deed.now });
}

/** What the user has agreed to: who gets what, and for how much. */
const termsOf = ({ to, grandTotal, items }: TradeDocument): string =>
  JSON.stringify([
    to?._id || '',
    toSatang(toNumber(grandTotal)),
    items.map(({ _id, unit, quantity }) => [_id, unit?.name, quantity]),
  ]);

/** The stored document, while nothing has been issued from it and it says what the user saw. */
async function requireOpen<Kind extends SalesKind>(deed: DocumentDeed, kind: Kind, seen: TradeDocument) {
  const stored = await deed.read(kind, seen._id);
  if (!stored) throw new DocumentRefusal('gone', seen);
  if (stored.status === 'canceled') throw new DocumentRefusal('canceled', stored);
  if (isLocked(kind, stored)) throw new DocumentRefusal('locked', stored);
  if (termsOf(stored) !== termsOf(seen)) throw new DocumentRefusal('changed', stored);
  return stored;
}

/** Answers the document as the deed leaves it. */
function change<Kind extends SalesKind>(
  deed: DocumentDeed,
  kind: Kind,
  stored: DocumentModels[Kind],
  fields: FieldMap,
): DocumentModels[Kind] {
  deed.change(stored._id, fields);
  return documentModel(kind, { ...stored.toJSON(), ...fields });
}

const nameOf = (link?: DocumentLink | null): DocumentLink | undefined =>
  link?._id ? { _id: link._id, documentNo: link.documentNo } : undefined;

/** A billing note keeps the sums of its delivery note: the papers of a merged note list them. */
function billedLink(note: DeliveryNote, createdAt: string) {
  const { sentDate, lotIds, refNo, refNo2, subtotal, grandTotal } = note;
  const billPrices = note.getBillPriceData();
  return { ...linkTo(note, createdAt), sentDate, lotIds, refNo, refNo2, subtotal, billPrices, grandTotal };
}
