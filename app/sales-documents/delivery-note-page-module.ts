/*
 * Registers the routes that the shared document pages build from the description of delivery
 * notes.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { documentRoutes } from '../documents';
import { DELIVERY_NOTES } from './sales-descriptions';

@NgModule({ imports: [RouterModule.forChild(documentRoutes(DELIVERY_NOTES))] })
export class DeliveryNotePageModule {}
