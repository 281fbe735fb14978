/*
 * Registers the routes that the shared document pages build from the description of quotations.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { documentRoutes } from '../documents';
import { QUOTATIONS } from './sales-descriptions';

@NgModule({ imports: [RouterModule.forChild(documentRoutes(QUOTATIONS))] })
export class QuotationPageModule {}
