import { NgModule } from '@angular/core';
import { RouterModule, type Routes } from '@angular/router';
import { DrugRegisterNothingComponent } from './drug-register-nothing-component';
import { DrugRegisterPage } from './drug-register-page';
import { DrugRegisterView } from './drug-register-view';

const children: Routes = [
  { path: '', pathMatch: 'full', component: DrugRegisterNothingComponent },
  { path: 'view/:_id', component: DrugRegisterView },
];

/** One drug register, named by the parameter `reportSlug` of the route that leads here. */
@NgModule({ imports: [RouterModule.forChild([{ path: '', component: DrugRegisterPage, children }])] })
export class ReportPageModule {}
