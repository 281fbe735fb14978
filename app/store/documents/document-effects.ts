/*
 * Answers the requests of the document slices by asking the services and turning what they give
 * into actions. Each kind gets a read of its list, a read of one document and a deletion; the item
 * picker's lists get a read alone. The list read takes its place in the list from the store, so
 * the reducer and this code must agree on the page size. A refused deletion travels as a value,
 * while other errors are left to the request server.
 */
import { Injectable, inject } from '@angular/core';
import { createEffect } from '@ngrx/effects';
import { Store, type Action } from '@ngrx/store';
import { merge, type Observable } from 'rxjs';
import type { TradeDocument } from '../../core/documents';
import { DOCUMENT_KINDS, DocumentRefusal, TradeDocumentServices, type DocumentKind } from '../../services/documents';
import { GoodsReceiptServices } from '../../services/purchasing';
import { SalesDocumentServices } from '../../services/sales-documents';
import { requestServer } from '../frame';
import { DOCUMENT_SOURCES, familyOf, type DocumentSourceKind } from './document-families';
import { DOCUMENTS_PER_PAGE, type DocumentList } from './document-list';

/**
 * The codes are reported when the work of a request fails. The keys also decide for which kinds
 * `families$` makes effects, and the Record type demands an entry for each kind.
 */
const CODES: Record<DocumentKind, [deletion: string, one: string, list: string]> = {
  quotation: ['[139.001]', '[139.002]', '[139.003]'],
  deliveryNote: ['[136.002]', '[136.003]', '[136.004]'],
  billingNote: ['[138.002]', '[138.003]', '[138.004]'],
  purchaseOrder: ['[141.001]', '[141.002]', '[141.003]'],
  goodsReceipt: ['[135.001]', '[135.003]', '[135.004]'],
  purchaseReturnOrder: ['[140.001]', '[140.002]', '[140.003]'],
};

const SOURCE_CODES: Record<DocumentSourceKind, string> = {
  quotation: '[144.001]',
  deliveryNote: '[150.001]',
  goodsReceipt: '[149.001]',
  purchaseOrder: '[145.001]',
};

/** Lists, reads and deletes the documents of every kind. */
@Injectable()
export class DocumentEffects {
  /**
   * `serve` and `store` must stand above the effects, since building those uses both at once. The
   * services are touched only when a request runs.
   */
  private readonly serve = requestServer();
  private readonly store = inject(Store);
  private readonly documents = inject(TradeDocumentServices);
  private readonly goodsReceipts = inject(GoodsReceiptServices);
  private readonly sales = inject(SalesDocumentServices);

  /** Kinds whose deletion also frees the documents that they were issued from. */
  private readonly deletions: Partial<Record<DocumentKind, (id: string) => Promise<TradeDocument | undefined>>> = {
    deliveryNote: id => this.sales.deleteDeliveryNote(id),
    billingNote: id => this.sales.deleteBillingNote(id),
    goodsReceipt: id => this.goodsReceipts.deleteGoodsReceipt(id),
  };

  /**
   * NgRx subscribes to the properties that `createEffect` made, so the streams of `family` reach
   * the store only by being merged here.
   */
  readonly families$ = createEffect(() =>
    merge(...(Object.keys(CODES) as DocumentKind[]).flatMap(kind => this.family(kind))),
  );

  /**
   * The picker's lists run on action types of their own, so a request here doesn't overtake that
   * of an open list page. Their search text goes to the service as it is.
   */
  readonly sources$ = createEffect(() =>
    merge(
      ...(Object.keys(SOURCE_CODES) as DocumentSourceKind[]).map(kind =>
        this.list(kind, DOCUMENT_SOURCES[kind], SOURCE_CODES[kind], text => Promise.resolve(text)),
      ),
    ),
  );

  private family(kind: DocumentKind): Observable<Action>[] {
    const family = familyOf(kind);
    const { actions } = family;
    const [deletion, one, list] = CODES[kind];
    return [
      this.list(kind, family, list, text => this.documents.searchFor(DOCUMENT_KINDS[kind].parties, text)),
      this.serve.read(actions.request, {
        code: one,
        endedBy: [actions.reset],
        work: ({ id }) => this.documents.get(kind, id),
        answer: document => actions.requested({ document }),
      }),
      this.serve.write(actions.delete, {
        code: deletion,
        work: ({ document }) => this.delete(kind, document),
        answer: outcome =>
          outcome instanceof DocumentRefusal
            ? actions.notDeleted({ refusal: outcome })
            : actions.deleted({ document: outcome }),
      }),
    ];
  }

  private list(
    kind: DocumentKind,
    { actions, selectors }: DocumentList,
    code: string,
    searchFor: (text: string) => Promise<string>,
  ): Observable<Action> {
    // The signal is read anew for each request. After a page of 16 it holds the sixteenth
    // document; after one of 15, or a reset, it is undefined and `after` names no starting point.
    const latest = this.store.selectSignal(selectors.latestDocument);
    return this.serve.read(actions.requestList, {
      code,
      endedBy: [actions.resetList],
      // `options` is spread first, so the fields below it win. `latest()` is evaluated before the
      // await on `searchFor`, which fixes the starting point at the moment of the request.
      work: async ({ find, date, branch, options }) =>
        this.documents.list(kind, {
          ...options,
          branchId: branch?._id,
          date,
          after: latest(),
          limit: DOCUMENTS_PER_PAGE,
          find: await searchFor(find ?? ''),
        }),
      answer: documents => actions.requestedList({ documents }),
    });
  }

  private async delete(kind: DocumentKind, document: TradeDocument): Promise<TradeDocument | DocumentRefusal> {
    try {
      const deletion = this.deletions[kind] ?? (id => this.documents.delete(kind, id));
      // A deletion that resolves to nothing is answered with the document that was asked for, so
      // the reducer still has an id to take out of its lists.
      return (await deletion(document._id)) ?? document;
    } catch (error) {
      // Returned instead of thrown, a refusal becomes `notDeleted`. Anything else goes on to the
      // request server, which reports the code and answers `requestFailed`.
      if (error instanceof DocumentRefusal) return error;
      throw error;
    }
  }
}
