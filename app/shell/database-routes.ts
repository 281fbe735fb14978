import { NgModule } from '@angular/core';
import { RouterModule, type Routes } from '@angular/router';
import { DatabaseNavPage, DatabasePage } from '../documents/hub';
import { notBuilt } from './not-built';

// The areas below the hub stand on `documents` themselves, so they are tied to it here.
const children: Routes = [
  { path: '', pathMatch: 'full', component: DatabaseNavPage },

  { path: 'purchase_order', loadChildren: notBuilt },

  { path: 'goods_receipt', loadChildren: notBuilt },

  { path: 'receipt', loadChildren: notBuilt },

  { path: 'delivery_note', loadChildren: notBuilt },

  { path: 'quotation', loadChildren: notBuilt },

  { path: 'billing_note', loadChildren: notBuilt },

  { path: 'purchase_return_order', loadChildren: notBuilt },

  {
    path: 'customer',
    loadChildren: () => import('../people/customer-page-module').then(area => area.CustomerPageModule),
  },

  { path: 'contact', loadChildren: () => import('../people/contact-page-module').then(area => area.ContactPageModule) },

  { path: 'report/:reportSlug', loadChildren: notBuilt },
];

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: DatabasePage, children }])] })
export class DatabasePageModule {}
