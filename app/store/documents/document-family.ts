import { createAction, createFeatureSelector, createSelector, on, props } from '@ngrx/store';
import type { TradeDocument } from '../../core/documents';
import { documentModel, type DocumentKind, type DocumentRefusal } from '../../services/documents';
import { picked, sliceReducer, without } from '../frame';
import { EMPTY_LIST, documentList, listCases, listWaiting, type DocumentListState } from './document-list';

export interface DocumentState<Model = TradeDocument> extends DocumentListState<Model> {
  /** The one that was read last. A page shows the answer to its own request instead. */
  document: Model | null;
  /** Picked in the list's select mode, in that order. */
  selected: Model[];
}

const capital = (kind: DocumentKind): string => kind[0].toUpperCase() + kind.slice(1);

function documentActions<Model extends TradeDocument>(name: string) {
  const type = (event: string) => `[${name} API] ${event}`;
  const about = (event: string) => createAction(type(event), (news: { document: Model }) => news);
  return {
    request: createAction(type(`request${name}ByOnline`), props<{ id: string }>()),
    /** A document that doesn't exist comes without an id. */
    requested: about(`requested${name}ByOnline`),
    reset: createAction(type(`reset${name}`)),
    /** Told by the page that has stored it, as is the next. The list page reloads and opens the view. */
    created: about(`created${name}`),
    updated: about(`updated${name}`),
    /** The rows follow what a deed has made of their documents; nobody is led anywhere. */
    changed: createAction(type(`changed${name}s`), (news: { documents: Model[] }) => news),
    /** A deed has added a document: the list page reloads, and nobody is led anywhere. */
    outdated: createAction(type(`outdated${name}s`)),
    delete: about(`delete${name}`),
    deleted: about(`deleted${name}`),
    notDeleted: createAction(type(`notDeleted${name}`), props<{ refusal: DocumentRefusal }>()),
    addSelected: createAction(type(`addSelected${name}s`), (pick: { document: Model; reset?: boolean }) => pick),
    removeSelected: about(`removeSelected${name}s`),
    resetSelected: createAction(type(`resetSelected${name}s`)),
  };
}

/** The actions and selectors of one kind's slice, which bears the kind's name. */
export function documentFamily<Model extends TradeDocument>(kind: DocumentKind) {
  const name = capital(kind);
  const list = documentList<Model>(kind, {
    request: `[${name} API] request${name}sByOnline`,
    answer: `[${name} API] requested${name}sByOnline`,
    reset: `[${name} API] reset${name}s`,
  });
  const state = createFeatureSelector<DocumentState<Model>>(kind);
  return {
    actions: { ...list.actions, ...documentActions<Model>(name) },
    selectors: {
      ...list.selectors,
      document: createSelector(state, ({ document }) => document),
      selected: createSelector(state, ({ selected }) => selected),
    },
  };
}

export type DocumentFamily<Model extends TradeDocument = TradeDocument> = ReturnType<typeof documentFamily<Model>>;

export function documentReducer(kind: DocumentKind) {
  const { actions } = documentFamily(kind);
  const overlaid = (held: TradeDocument[], news: TradeDocument[]): TradeDocument[] =>
    held.map(document => {
      const changed = news.find(({ _id }) => _id === document._id);
      return changed ? documentModel(kind, { ...document.toJSON(), ...changed.toJSON() }) : document;
    });
  const following = (state: DocumentState, news: TradeDocument[]): DocumentState => ({
    ...state,
    documents: overlaid(state.documents, news),
    selected: overlaid(state.selected, news),
  });
  return sliceReducer<DocumentState>(
    { ...EMPTY_LIST, document: null, selected: [] },
    listWaiting(actions),
    ...listCases<DocumentState>(actions),
    on(actions.requested, (state, { document }) => ({ ...state, document })),
    on(actions.reset, state => ({ ...state, document: null })),
    on(actions.updated, (state, { document }) => following(state, [document])),
    on(actions.changed, (state, { documents }) => following(state, documents)),
    on(actions.deleted, (state, { document }) => ({
      ...state,
      documents: without(state.documents, document),
      selected: without(state.selected, document),
    })),
    on(actions.addSelected, (state, { document, reset }) => ({
      ...state,
      selected: picked(state.selected, document, reset),
    })),
    on(actions.removeSelected, (state, { document }) => ({ ...state, selected: without(state.selected, document) })),
    on(actions.resetSelected, state => ({ ...state, selected: [] })),
  );
}

/** The list from which the item picker takes lines: a slice apart, since a page of the same kind may be open. */
export function documentSource(kind: DocumentKind) {
  const name = capital(kind);
  const type = (event: string) => `[${name}Selector API] ${event}`;
  const { actions, selectors } = documentList(`${kind}Selector`, {
    request: type(`request${name}s`),
    answer: type(`requested${name}s`),
    reset: type(`reset${name}s`),
  });
  const resetState = createAction(type(`reset${name}SelectorState`));
  const reducer = sliceReducer<DocumentListState<TradeDocument>>(
    EMPTY_LIST,
    listWaiting(actions),
    ...listCases(actions),
    on(resetState, () => EMPTY_LIST),
  );
  return { actions: { ...actions, resetState }, selectors, reducer };
}
