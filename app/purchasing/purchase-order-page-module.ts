/*
 * Routes of the purchase order pages, all made by documentRoutes from the PURCHASE_ORDERS
 * description.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { documentRoutes } from '../documents';
import { PURCHASE_ORDERS } from './purchasing-descriptions';

@NgModule({ imports: [RouterModule.forChild(documentRoutes(PURCHASE_ORDERS))] })
export class PurchaseOrderPageModule {}
