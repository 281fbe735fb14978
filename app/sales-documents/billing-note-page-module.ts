/*
 * Registers the routes that the shared document pages build from the description of billing notes.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { documentRoutes } from '../documents';
import { BILLING_NOTES } from './sales-descriptions';

@NgModule({ imports: [RouterModule.forChild(documentRoutes(BILLING_NOTES))] })
export class BillingNotePageModule {}
