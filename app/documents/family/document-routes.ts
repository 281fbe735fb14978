/*
 * Turns a document description into the Angular routes for its pages. The list is the parent route
 * and provides the description, so the list and the pages beside it inject the same object.
 */
import type { Routes } from '@angular/router';
import type { TradeDocument } from '../../core/documents';
import { LeavePageGuard } from '../../core/ui';
import { DOCUMENT_DESCRIPTION, type DocumentDescription } from './document-description';
import { DocumentCreatePage, DocumentEditPage } from './document-editor';
import { DocumentLanding } from './document-landing';
import { DocumentListPage } from './document-list-page';

/** All pages of one kind of document: its list, and what is shown beside that. */
export function documentRoutes<Model extends TradeDocument>(description: DocumentDescription<Model>): Routes {
  // The selection route exists only for kinds that have a selection, and the list recognises
  // select mode by this same path. Of the children, create and edit carry the guard against
  // leaving.
  const { view, selection } = description;
  return [
    {
      path: '',
      component: DocumentListPage,
      providers: [{ provide: DOCUMENT_DESCRIPTION, useValue: description }],
      children: [
        { path: '', pathMatch: 'full', component: DocumentLanding },
        { path: 'create', component: DocumentCreatePage, canDeactivate: [LeavePageGuard] },
        { path: 'edit/:_id', component: DocumentEditPage, canDeactivate: [LeavePageGuard] },
        { path: 'view/:_id', component: view },
        ...(selection ? [{ path: selection.path, component: selection.page }] : []),
      ],
    },
  ];
}
