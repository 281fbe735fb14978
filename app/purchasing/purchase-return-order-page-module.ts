/*
 * Routes of the purchase return order pages, all made by documentRoutes from the
 * PURCHASE_RETURN_ORDERS description.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { documentRoutes } from '../documents';
import { PURCHASE_RETURN_ORDERS } from './purchasing-descriptions';

@NgModule({ imports: [RouterModule.forChild(documentRoutes(PURCHASE_RETURN_ORDERS))] })
export class PurchaseReturnOrderPageModule {}
