/*
 * Shows the sale screen at the empty child path.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { Pos } from './pos';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: Pos }])] })
export class POSPageModule {}
