/*
 * Routes of the goods receipt pages, all made by documentRoutes from the GOODS_RECEIPTS
 * description.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { documentRoutes } from '../documents';
import { GOODS_RECEIPTS } from './purchasing-descriptions';

@NgModule({ imports: [RouterModule.forChild(documentRoutes(GOODS_RECEIPTS))] })
export class GoodsReceiptPageModule {}
