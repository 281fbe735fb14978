import { Injectable, inject } from '@angular/core';
import type { FieldMap } from '../../../contracts/cloud';
import { toSatang, toNumber, type DocumentLink, type Party } from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import type { BillingNote, DeliveryNote, Quotation, Receipt, TradeDocument } from '../../core/documents';
import { Logger } from '../../core/logger';
import { randomCode } from '../../core/utils';
import {
  DocumentRefusal,
  TradeDocumentServices,
  documentModel,
  isLocked,
  linkTo,
  type DocumentDeed,
  type DocumentModels,
} from '../documents';
import { ReceiptServices, type SoldLot } from '../sale';
import { newCloudRecord, report, statusOf } from '../shared';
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
  private readonly stock = inject(DeliveredStock);

  /** No goods move yet. */
  issueDeliveryNote(seen: Quotation, date: string, user?: Party) {
    return this.documents.perform(async deed => {
      const source = await requireOpen(deed, 'quotation', seen);
      const draft = createDeliveryNoteInstance(source, date, user);
      draft.quotation = linkTo(source, deed.now);
      const deliveryNote = deed.create('deliveryNote', draft);
      const quotation = change(deed, 'quotation', source, { deliveryNote: linkTo(deliveryNote, deed.now) });
      return { quotation, deliveryNote };
    });
  }

  /** Bills a delivery note. Its goods leave the stock the first time only; nobody waits for their settlement. */
  async deliver(seen: DeliveryNote, header: BillingHeader, issuer: Issuer): Promise<Delivery> {
    let lots: SoldLot[] = [];
    try {
      const delivery = await this.documents.perform(async deed => {
        const source = await requireOpen(deed, 'deliveryNote', seen);
        const sentDate = source.sentDate || header.date;
        const draft = createBillingNoteInstance(source, header, issuer);
        draft.deliveryNote = billedLink(source, sentDate, deed.now);
        draft.quotation = nameOf(source.quotation);
        const billingNote = deed.create('billingNote', draft);
        const deliveryNote = change(deed, 'deliveryNote', source, {
          billingNote: linkTo(billingNote, deed.now),
          sentDate,
          deliveredAt: source.deliveredAt || deed.now,
        });
        lots = source.deliveredAt ? [] : await this.stock.take(deed, deliveryNote, issuer.user);
        const history = !source.deliveredAt && createCustomerHistory(deliveryNote, billingNote, deed.now);
        if (history) deed.add([newCloudRecord('customer_histories', history)]);
        return { deliveryNote, billingNote };
      });
      void this.stock.settle(lots);
      return delivery;
    } catch (error) {
      if (error instanceof DocumentRefusal && error.reason === 'unconfirmed') void this.stock.settleIfTaken(lots);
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
        outcome.list.push(await this.deliver(deliveryNote, header, issuer));
      } catch (error) {
        const refusal = error instanceof DocumentRefusal ? error : undefined;
        outcome.failed.push({ deliveryNote, refusal });
        // Each of the others would wait its full time for the same silence.
        isLineDown = refusal ? refusal.reason === 'unconfirmed' : statusOf(error) === 0;
        if (!refusal && !isLineDown) report('[136.001]', error, { _id: deliveryNote._id });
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
      const canceled = { status: 'canceled', canceledAt: deed.now, $updatedAt: deed.now };
      return { billingNote, sources: open.map(source => change(deed, 'billingNote', source, canceled)) };
    });
  }

  /** A receipt over the whole note, paid in cash. It moves no goods: they left with the delivery. */
  async issueReceipt(
    seen: BillingNote,
    date: Date,
    user?: Party,
  ): Promise<{ billingNote: BillingNote; receipt: Receipt }> {
    const { record, ...issued } = await this.documents.perform(async deed => {
      const source = await requireOpen(deed, 'billingNote', seen);
      const mode = source.itemType === 'document' ? 'document' : 'item';
      const receipt = this.receipts.createReceiptInstance(source, mode, user, undefined, { date });
      receipt._id = `${receipt._id}:${randomCode(4)}`;
      receipt.billingNote = linkTo(source, deed.now);
      receipt.quotation = nameOf(source.quotation);
      receipt.deliveryNote = nameOf(source.deliveryNote);
      const cash = toNumber(receipt.grandTotal);
      receipt.pay(cash, { cash }, false, { paidAt: date });
      const record = { ...(await receipt.archive(receipt._id)), $createdAt: deed.now, $updatedAt: deed.now };
      deed.insert(record._id, record);
      const billingNote = change(deed, 'billingNote', source, { receipt: linkTo(receipt, deed.now) });
      return { billingNote, receipt, record };
    });
    // Like a sale, it also lies on the till that made it. The cloud has it either way.
    await this.dbCloud.pull('receipts', [record]).catch((error: unknown) => Logger.warn('receipt not copied', error));
    return issued;
  }

  /** Frees its quotation. Answers the note as it was; one that is gone already is no failure. */
  deleteDeliveryNote(id: string): Promise<DeliveryNote | undefined> {
    return this.documents.perform(async deed => {
      const note = await deed.read('deliveryNote', id);
      if (!note) return undefined;
      if (note.status !== 'canceled' && isLocked('deliveryNote', note)) throw new DocumentRefusal('locked', note);
      const quotation = await deed.read('quotation', note.quotation?._id ?? '');
      if (quotation?.deliveryNote?._id === id) deed.change(quotation._id, { deliveryNote: null });
      deed.remove(id);
      return note;
    });
  }

  /** Frees its delivery note, or brings back those of the notes merged into it that still exist. */
  deleteBillingNote(id: string): Promise<BillingNote | undefined> {
    return this.documents.perform(async deed => {
      const note = await deed.read('billingNote', id);
      if (!note) return undefined;
      if (isLocked('billingNote', note)) throw new DocumentRefusal('locked', note);
      const delivered = await deed.read('deliveryNote', note.deliveryNote?._id ?? '');
      if (delivered?.billingNote?._id === id) {
        const deliveredAt = delivered.deliveredAt || delivered.billingNote.createdAt || deed.now;
        deed.change(delivered._id, { billingNote: null, deliveredAt });
      }
      const lines = note.itemType === 'document' ? note.documents : [];
      for (const source of await Promise.all(lines.map(line => deed.read('billingNote', line._id ?? ''))))
        if (source) deed.change(source._id, { status: 'pending', canceledAt: null, $updatedAt: deed.now });
      deed.remove(id);
      return note;
    });
  }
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
function billedLink(note: DeliveryNote, sentDate: string, createdAt: string) {
  const { refNo, refNo2, subtotal, grandTotal } = note;
  const billPrices = note.getBillPriceData();
  return { ...linkTo(note, createdAt), sentDate, refNo, refNo2, subtotal, billPrices, grandTotal };
}
