/*
 * Builds the routes of the sale price report from its kind, create form and template, and
 * registers them as child routes.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { reportRoutes } from '../frame';
import { SalePriceReportCreateForm } from './sale-price-report-create-form';
import { SalePriceReportTemplate } from './sale-price-report-template';

const routes = reportRoutes({ kind: 'salePrice', form: SalePriceReportCreateForm, template: SalePriceReportTemplate });

@NgModule({ imports: [RouterModule.forChild(routes)] })
export class SalePriceReportModule {}
