/*
 * Puts `CustomerDisplayPage` at the empty child path, for a parent route to load.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { CustomerDisplayPage } from './customer-display-page';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: CustomerDisplayPage }])] })
export class CustomerDisplayModule {}
