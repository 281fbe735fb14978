/*
 * Builds the routes of the document hub. `DatabasePage` is the frame at the empty path, and the
 * children are shown inside it: the navigation page at the bare address, an area at each longer
 * one. The areas are reached through `import()`, so opening the hub does not load their code.
 */
import { NgModule } from '@angular/core';
import { RouterModule, type Routes } from '@angular/router';
import { DatabaseNavPage, DatabasePage } from '../documents/hub';

// The areas below the hub stand on `documents` themselves, so they are tied to it here.
const children: Routes = [
  { path: '', pathMatch: 'full', component: DatabaseNavPage },

  {
    path: 'purchase_order',
    // The import stands inside a function, so the router fetches the area when it needs the route.
    // A static import at the top would pull the area in together with the hub.
    loadChildren: () => import('../purchasing/purchase-order-page-module').then(area => area.PurchaseOrderPageModule),
  },

  {
    path: 'goods_receipt',
    loadChildren: () => import('../purchasing/goods-receipt-page-module').then(area => area.GoodsReceiptPageModule),
  },

  { path: 'receipt', loadChildren: () => import('../receipts').then(area => area.ReceiptPageModule) },

  {
    path: 'delivery_note',
    loadChildren: () =>
      import('../sales-documents/delivery-note-page-module').then(area => area.DeliveryNotePageModule),
  },

  {
    path: 'quotation',
    loadChildren: () => import('../sales-documents/quotation-page-module').then(area => area.QuotationPageModule),
  },

  {
    path: 'billing_note',
    loadChildren: () => import('../sales-documents/billing-note-page-module').then(area => area.BillingNotePageModule),
  },

  {
    path: 'purchase_return_order',
    loadChildren: () =>
      import('../purchasing/purchase-return-order-page-module').then(area => area.PurchaseReturnOrderPageModule),
  },

  {
    path: 'customer',
    loadChildren: () => import('../people/customer-page-module').then(area => area.CustomerPageModule),
  },

  { path: 'contact', loadChildren: () => import('../people/contact-page-module').then(area => area.ContactPageModule) },

  {
    path: 'report/:reportSlug',
    // One module serves all reports: `report/stock` arrives there with `reportSlug` set to
    // `stock`.
    loadChildren: () => import('../reports/registers/report-page-module').then(area => area.ReportPageModule),
  },
];

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: DatabasePage, children }])] })
export class DatabasePageModule {}
