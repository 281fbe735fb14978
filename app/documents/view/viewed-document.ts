import { DestroyRef, computed, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import {
  DocumentRefusal,
  TradeDocumentServices,
  type DocumentKind,
  type DocumentModels,
} from '../../services/documents';
import { Requests, familyOf } from '../../store';
import { RoutedRecord } from '../../widgets/page-parts';
import { DocumentPrinting } from '../paper';
import { DocumentDeeds } from './document-deeds';
import type { ViewDescription } from './view-description';

/** The document that a view's address names, and the way of the deeds that are done with it. */
export class ViewedDocument<Kind extends DocumentKind> {
  private readonly store = inject(Store);
  private readonly requests = inject(Requests);
  private readonly deeds = inject(DocumentDeeds);
  private readonly documents = inject(TradeDocumentServices);
  private readonly printing = inject(DocumentPrinting);
  private readonly page = inject(DestroyRef);
  private readonly actions;
  private readonly routed;

  /** None while it is read, when that has failed, and when it doesn't exist. */
  readonly document = computed(() => (this.isGone() ? undefined : this.routed.record()));
  readonly isGone = computed(() => this.routed.record()?._id === '');
  readonly failure = computed(() => this.routed.failure());

  constructor(readonly description: ViewDescription<Kind>) {
    const actions = (this.actions = familyOf(description.kind).actions);
    this.store.dispatch(actions.reset());
    this.routed = new RoutedRecord(
      id => this.requests.ask(actions.request({ id }), actions.requested),
      ({ document }) => document as DocumentModels[Kind],
    );
  }

  /** Reads it anew; its row in the list follows. */
  async load(): Promise<void> {
    await this.routed.load();
    const document = this.document();
    if (document) this.show(document);
  }

  /** Shows what a deed has made of it, here and in the list. */
  show(document: DocumentModels[Kind]): void {
    this.routed.record.set(document);
    this.store.dispatch(this.actions.changed({ documents: [document] }));
  }

  mayAct(): boolean {
    return this.deeds.mayAct();
  }

  /** As `DocumentDeeds.perform`. After a refusal the page shows what another till has made of the document. */
  perform<Result>(work: () => Promise<Result>, failureText?: string): Promise<Result | undefined> {
    return this.deeds.perform(async () => {
      try {
        return await work();
      } catch (error) {
        if (error instanceof DocumentRefusal && !this.page.destroyed) void this.load();
        throw error;
      }
    }, failureText);
  }

  /** Shows another document of its chain as a PDF, as that is stored now. */
  async preview(kind: DocumentKind, id: string, title?: string): Promise<void> {
    const document = await this.perform(async () => {
      const stored = await this.documents.get(kind, id);
      if (!stored._id) throw new DocumentRefusal('gone');
      return stored;
    });
    if (document && !this.page.destroyed) await this.printing.preview(kind, document, { title });
  }

  /** The list page hears of it, says so and leads away. */
  async delete(): Promise<void> {
    const document = this.document();
    if (document) await this.perform(() => this.deeds.delete(this.description.kind, document));
  }
}
