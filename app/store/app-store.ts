/*
 * Puts the app's NgRx store together from the reducers and effects of each family. An action first
 * passes through the reducers, wrapped by the logout meta-reducer, and then reaches the effects,
 * whose answers come back as new actions. The state's type is derived from the reducer map, so the
 * two can't disagree. The keys of that map must match the names that the slices' selectors ask
 * for, as 'category' does.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { provideEffects } from '@ngrx/effects';
import { provideStore } from '@ngrx/store';
import { CategoryEffects, categoryReducer } from './categories';
import { ContactSelectorEffects, contactSelectorReducer } from './contact-selector';
import { ContactEffects, contactReducer } from './contacts';
import { CustomerEffects, customerReducer } from './customers';
import { DocumentEffects, documentReducers } from './documents';
import { DrugAllergyEffects, drugAllergyReducer } from './drug-allergies';
import { logoutMetaReducer } from './frame';
import { InventoryEffects, inventoryReducer } from './inventory';
import { itemSelectorReducer } from './item-selector';
import { itemReducer, PosItemEffects } from './items';
import { CrmEffects, loyaltyCardReducer } from './loyalty-cards';
import { NotificationEffects, notificationReducer } from './notifications';
import { PromotionEffects, promotionReducer } from './promotions';
import { ReceiptEffects, receiptReducer, ReceiptReportEffects } from './receipts';
import { StoredReportEffects, storedReportReducers } from './reports';
import { ReportEffects, reportReducer } from './registers';
import { SalesDocumentEffects } from './sales-documents';
import { ShopEffects, shopReducer } from './shop';
import { StockEffects } from './stock';

/** The slices by their keys. A new family adds its reducer here and its effects below. */
export const reducers = {
  category: categoryReducer,
  contact: contactReducer,
  contactSelector: contactSelectorReducer,
  crm: loyaltyCardReducer,
  customer: customerReducer,
  ...documentReducers,
  drugAllergy: drugAllergyReducer,
  inventory: inventoryReducer,
  item: itemReducer,
  itemSelector: itemSelectorReducer,
  notification: notificationReducer,
  promotion: promotionReducer,
  receipt: receiptReducer,
  report: reportReducer,
  shop: shopReducer,
  ...storedReportReducers,
};

/**
 * A class left out here is never started: its request actions still reach the reducers, but no
 * work is done for them. The order doesn't matter.
 */
const effects = [
  CategoryEffects,
  ContactEffects,
  ContactSelectorEffects,
  CrmEffects,
  CustomerEffects,
  DocumentEffects,
  DrugAllergyEffects,
  InventoryEffects,
  NotificationEffects,
  PosItemEffects,
  PromotionEffects,
  ReceiptEffects,
  ReceiptReportEffects,
  ReportEffects,
  SalesDocumentEffects,
  ShopEffects,
  StockEffects,
  StoredReportEffects,
];

/**
 * Takes each slice's type from what its reducer returns, so a new entry in reducers needs no
 * change here. The key category, for example, gives CategoryState.
 */
export type AppState = { [Slice in keyof typeof reducers]: ReturnType<(typeof reducers)[Slice]> };

/**
 * Belongs among the providers of the application or a route; Angular's types don't accept
 * environment providers in a component. The effects need the store, so both are provided together.
 */
export function provideAppStore() {
  return makeEnvironmentProviders([
    provideStore(reducers, {
      metaReducers: [logoutMetaReducer],
      // Slices hold models and callbacks, which can't be frozen or turned into text.
      runtimeChecks: {
        strictStateImmutability: false,
        strictActionImmutability: false,
        strictStateSerializability: false,
        strictActionSerializability: false,
      },
    }),
    provideEffects(effects),
  ]);
}
