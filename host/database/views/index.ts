import { itemViews } from './items';
import { peopleViews } from './people';
import { receiptViews } from './receipts';
import type { View } from './view';

export * from './search';
export type { View } from './view';

/** Every view of the local database. A new one needs no more than its entry. */
export const views: Record<string, View> = { ...itemViews, ...peopleViews, ...receiptViews };
