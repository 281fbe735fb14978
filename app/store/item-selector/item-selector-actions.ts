import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { PosItem } from '../../core/documents';

/** The hand-over of products between the item picker and the form that opened it. */
export const ItemSelectorActions = createActionGroup({
  source: 'Item Selector Component',
  events: {
    resetItemSelectorState: emptyProps(),
    selectedItems: props<{ items: PosItem[] }>(),
    resetItems: emptyProps(),
    setItemComponent: props<{ itemStatus?: string; itemType?: string; documentName?: string }>(),
  },
});
