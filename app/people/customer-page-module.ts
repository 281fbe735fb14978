/*
 * Lays out the customer pages as child routes of `CustomerPage`, which stays while the page below
 * it changes. Create and edit are guarded on leaving; export, import and report are guarded on
 * entry.
 */
import { NgModule } from '@angular/core';
import { RouterModule, type Routes } from '@angular/router';
import { LeavePageGuard } from '../core/ui';
import { allowed } from '../widgets/page-parts';
import { ExportCustomersComponent } from './files/party-export';
import { CustomerCreateComponent, CustomerEdit } from './form/customer-editor';
import { CustomerNothingComponent } from './home/customer-nothing-component';
import { CustomerPage } from './list/party-page';
import { CUSTOMERS } from './party-kinds';
import { CustomerView } from './view/customer-view';

/**
 * One guard list for three routes, so a change here applies to export, import and report alike.
 */
const canActivate = [allowed('ownerTasks', CUSTOMERS.address)];

const children: Routes = [
  { path: '', pathMatch: 'full', component: CustomerNothingComponent },
  { path: 'create', component: CustomerCreateComponent, canDeactivate: [LeavePageGuard] },
  { path: 'edit/:_id', component: CustomerEdit, canDeactivate: [LeavePageGuard] },
  {
    path: 'view/:_id',
    component: CustomerView,
    // A level of its own, so that the view stays when its tab changes and is made anew when its customer does.
    children: [
      { path: ':tabSlug', children: [] },
      { path: '', children: [] },
    ],
  },
  { path: 'export', component: ExportCustomersComponent, canActivate },
  {
    path: 'import',
    // Fetched when the route is first opened, so the import page adds nothing to the code loaded
    // with this module.
    loadComponent: () => import('./files/import-customers-component').then(page => page.ImportCustomersComponent),
    canActivate,
  },
  {
    path: 'report',
    // Loaded on demand like the import; a guard that refuses keeps the page from opening.
    loadComponent: () =>
      import('./report/customer-history-report-component').then(page => page.CustomerHistoryReportComponent),
    canActivate,
  },
];

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: CustomerPage, children }])] })
export class CustomerPageModule {}
