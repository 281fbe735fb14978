import {
  createAction,
  createFeatureSelector,
  createSelector,
  on,
  props,
  type ActionCreator,
  type ReducerTypes,
} from '@ngrx/store';
import type { TradeDocument } from '../../core/documents';
import type { DocumentQuery } from '../../services/documents';
import { appendedNew, type Waiting } from '../frame';

export const DOCUMENTS_PER_PAGE = 16;

export interface DocumentListRequest extends Pick<DocumentQuery, 'find' | 'date'> {
  branch?: { _id?: string };
  /** False for a further page: the rows stay. */
  isLoading?: boolean;
  options?: Pick<DocumentQuery, 'receiptStatus'>;
}

export interface DocumentListState<Model> {
  documents: Model[];
  /** The next page begins after it; none when there is no next page. */
  latestDocument?: Model;
  isListLoading: boolean;
}

export const EMPTY_LIST: DocumentListState<never> = { documents: [], latestDocument: undefined, isListLoading: true };

/** A list of one kind of document that is read page by page, under the given action types. */
export function documentList<Model extends TradeDocument>(
  slice: string,
  types: { request: string; answer: string; reset: string },
) {
  const actions = {
    /** The page behind those that the slice holds; the first one after `resetList`. */
    requestList: createAction(types.request, props<DocumentListRequest>()),
    requestedList: createAction(types.answer, (page: { documents: Model[] }) => page),
    resetList: createAction(types.reset),
  };
  const state = createFeatureSelector<DocumentListState<Model>>(slice);
  return {
    actions,
    selectors: {
      documents: createSelector(state, ({ documents }) => documents),
      latestDocument: createSelector(state, ({ latestDocument }) => latestDocument),
      hasMore: createSelector(state, ({ latestDocument }) => !!latestDocument),
      isListLoading: createSelector(state, ({ isListLoading }) => isListLoading),
    },
  };
}

export type DocumentList<Model extends TradeDocument = TradeDocument> = ReturnType<typeof documentList<Model>>;

type State = DocumentListState<TradeDocument>;

export const listWaiting = ({ requestList, requestedList }: DocumentList['actions']): Waiting<State>[] => [
  [requestList, requestedList, 'isListLoading'],
];

export const listCases = <Slice extends State>({ requestedList, resetList }: DocumentList['actions']) =>
  [
    on<State, [typeof requestedList]>(requestedList, (state, { documents }) => ({
      ...state,
      documents: appendedNew(state.documents, documents),
      latestDocument: documents.length < DOCUMENTS_PER_PAGE ? undefined : documents.at(-1),
    })),
    on<State, [typeof resetList]>(resetList, state => ({ ...state, documents: [], latestDocument: undefined })),
  ] as unknown as ReducerTypes<Slice, readonly ActionCreator[]>[];
