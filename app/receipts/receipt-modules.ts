/*
 * Declares the routes of the two receipt screens. In each, the list page is the parent, and its
 * child is either an export card or the view of one receipt.
 */
import { NgModule } from '@angular/core';
import { RouterModule, type Routes } from '@angular/router';
import { ReceiptNothingComponent } from './list/receipt-nothing-component';
import { ReceiptPage } from './list/receipt-page';
import { TodayReceiptNothingComponent } from './today/today-receipt-nothing-component';
import { TodayReceiptsPage } from './today/today-receipts-page';
import { ReceiptView } from './view/receipt-view';

/**
 * The bare address shows the export card; an id puts the view in its place.
 */
const besideList: Routes = [
  { path: '', pathMatch: 'full', component: ReceiptNothingComponent },
  { path: 'view/:_id', component: ReceiptView },
];

/**
 * Both screens share ReceiptView. Only this one passes it route data: the path to go back to and
 * the mark of a local receipt.
 */
const besideToday: Routes = [
  { path: '', pathMatch: 'full', component: TodayReceiptNothingComponent },
  { path: 'view/:_id', component: ReceiptView, data: { backPath: '/receipts', isLocalReceipt: true } },
];

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: ReceiptPage, children: besideList }])] })
export class ReceiptPageModule {}

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: TodayReceiptsPage, children: besideToday }])] })
export class TodayReceiptsPageModule {}
