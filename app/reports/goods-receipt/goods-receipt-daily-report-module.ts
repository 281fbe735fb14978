/*
 * Builds the routes of the daily goods receipt report from its form, template and facts, and
 * offers them as child routes.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { reportRoutes } from '../frame';
import { GoodsReceiptDailyReportCreateForm } from './goods-receipt-daily-report-create-form';
import { GoodsReceiptDailyReportTemplate } from './goods-receipt-daily-report-template';
import { goodsReceiptFacts } from './goods-receipt-facts';

/**
 * The kind is also the key under which stored reports are read back, so the two must stay equal.
 */
const routes = reportRoutes({
  kind: 'goodsReceiptDaily',
  form: GoodsReceiptDailyReportCreateForm,
  template: GoodsReceiptDailyReportTemplate,
  facts: goodsReceiptFacts,
  hidesRecorder: true,
});

@NgModule({ imports: [RouterModule.forChild(routes)] })
export class GoodsReceiptDailyReportModule {}
