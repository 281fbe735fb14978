import { InjectionToken, type Signal, type Type } from '@angular/core';
import type { TradeDocument } from '../../core/documents';
import type { DocumentKind } from '../../services/documents';
import type { DocumentListRequest } from '../../store';
import type { RowContent } from './row-content';

/** What an edit may not touch, because of the documents before and after it in its chain. */
export interface DocumentLocks {
  lines?: boolean;
  recipient?: boolean;
  deletion?: boolean;
}

/** A card of the landing page. Its texts are `<texts>_title` and `<texts>_name` in the kind's group `nothing`. */
export interface TaskCard {
  texts: string;
  path: string;
  /** The name stands as the heading, and the title below it. */
  isNameFirst?: boolean;
}

/** A page beside the list that works on several documents. While it is open, rows are ticked instead of opened. */
export interface DocumentSelection<Model> extends TaskCard {
  page: Type<unknown>;
  isSelectable(document: Model): boolean;
  /** What is said when a row that can't be ticked is pressed: a text, or its key. */
  refusal(document: Model): { message: string; tone: 'danger' | 'warning' } | undefined;
}

/** Choices of the user that narrow a list down or change its rows. */
export interface ListOptions<Model> {
  readonly haveOptions: Signal<boolean>;
  /** Takes up those that were chosen last. Never fails. */
  load(): Promise<void>;
  /** Lets the user choose, at the pressed button. False when he backed out. */
  choose(event: Event): Promise<boolean>;
  filter(): DocumentListRequest['options'];
  row(document: Model): RowContent;
}

/** What one kind of trade document has of its own. List, landing page, form, create and edit page are the same for all. */
export interface DocumentDescription<Model extends TradeDocument = TradeDocument> {
  kind: DocumentKind;
  /** Its address below the hub, and its group of texts. */
  path: string;
  /** What `AppServices.view` says while its list is shown. */
  viewName: string;
  view: Type<unknown>;

  row(document: Model): RowContent;
  listOptions?: Type<ListOptions<Model>>;
  /** An empty list of one day names that day once. */
  namesSingleDay?: boolean;
  selection?: DocumentSelection<Model>;
  isCreateNameFirst?: boolean;

  /** What stands for the shop in the document: the branch as its issuer or recipient, or the user as its issuer. */
  ownParty: 'branchIssues' | 'branchReceives' | 'userIssues';
  /** Its head asks where to and by whom the goods are sent, when, and on how many days of credit. */
  isDelivery?: boolean;
  locks?(document: Model): DocumentLocks;
  /** Why it can't be deleted any more, in words. */
  deleteRefusal?(document: Model): string | undefined;

  /** Its name within the messages. */
  noun: string;
  /** How the question begins that is asked before it is saved without lines. */
  noLines: string;
  /** That question speaks of adding, even of a stored document. */
  alwaysAsksToAdd?: boolean;
  /** Keys that take the place of the usual messages. The question is given the number as `value`. */
  toasts?: Record<DocumentNews, string>;
  deleteQuestion?(document: Model): { message: string; button: string } | undefined;
}

export type DocumentNews = 'created' | 'updated' | 'deleted';

/** The kind whose pages are shown; its routes provide it. */
export const DOCUMENT_DESCRIPTION = new InjectionToken<DocumentDescription>('document description');

export const addressOf = ({ path }: Pick<DocumentDescription, 'path'>): string => `/database/${path}`;

/** The shop sells: the other party is a customer, and a new document charges VAT as the shop does. */
export const isSale = ({ ownParty }: Pick<DocumentDescription, 'ownParty'>): boolean => ownParty !== 'branchReceives';
