/*
 * Lays out the contact pages as child routes of `ContactPage`, which stays in place while the page
 * below it changes. With no further path, `ContactNothingComponent` fills that place.
 */
import { NgModule } from '@angular/core';
import { RouterModule, type Routes } from '@angular/router';
import { LeavePageGuard } from '../core/ui';
import { allowed } from '../widgets/page-parts';
import { ExportContactsComponent } from './files/party-export';
import { ContactCreateComponent, ContactEditPage } from './form/contact-editor';
import { ContactNothingComponent } from './home/contact-nothing-component';
import { ContactPage } from './list/party-page';
import { CONTACTS } from './party-kinds';
import { ContactViewPage } from './view/contact-view-page';

/**
 * Only the two form routes ask `LeavePageGuard` before they are left. The export is checked on
 * entry instead, against 'ownerTasks'.
 */
const children: Routes = [
  { path: '', pathMatch: 'full', component: ContactNothingComponent },
  { path: 'create', component: ContactCreateComponent, canDeactivate: [LeavePageGuard] },
  { path: 'edit/:_id', component: ContactEditPage, canDeactivate: [LeavePageGuard] },
  { path: 'view/:_id', component: ContactViewPage },
  { path: 'export', component: ExportContactsComponent, canActivate: [allowed('ownerTasks', CONTACTS.address)] },
];

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: ContactPage, children }])] })
export class ContactPageModule {}
