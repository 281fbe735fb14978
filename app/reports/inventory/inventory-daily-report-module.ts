/*
 * Builds the routes of the stock report from its form, template and facts, and offers them as
 * child routes.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { reportRoutes } from '../frame';
import { InventoryDailyReportCreateForm } from './inventory-daily-report-create-form';
import { InventoryDailyReportTemplate } from './inventory-daily-report-template';
import { inventoryFacts } from './inventory-facts';

/**
 * The kind must match the key under which stored stock reports are listed and read.
 */
const routes = reportRoutes({
  kind: 'inventoryDaily',
  form: InventoryDailyReportCreateForm,
  template: InventoryDailyReportTemplate,
  facts: inventoryFacts,
});

@NgModule({ imports: [RouterModule.forChild(routes)] })
export class InventoryDailyReportModule {}
