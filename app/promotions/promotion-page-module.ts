/*
 * Lazy-loadable routes of the promotion pages: a parent page whose children are an empty state,
 * one promotion, or a form. The form routes are generated from a single table, so each of its
 * entries yields a create address and an edit address.
 */
import { NgModule } from '@angular/core';
import { RouterModule, type Routes } from '@angular/router';
import { AddOnFormComponent } from './add-on/add-on-form-component';
import { BundleFormComponent } from './bundle/bundle-form-component';
import { DiscountFormComponent } from './discount/discount-form-component';
import { PromotionNothingComponent } from './list/promotion-nothing-component';
import { PromotionPage } from './list/promotion-page';
import { PromotionViewComponent } from './view/promotion-view-component';

/**
 * The keys are address words: bundle gives 'bundle/create' and 'bundle/edit/:_id'.
 * PromotionViewComponent builds its edit address from KIND_WORDS, so the words there have to match
 * these keys.
 */
const FORMS = { discount: DiscountFormComponent, bundle: BundleFormComponent, add_on: AddOnFormComponent };

const routes: Routes = [
  {
    path: '',
    component: PromotionPage,
    children: [
      { path: '', pathMatch: 'full', redirectTo: 'nothing' },
      { path: 'nothing', component: PromotionNothingComponent },
      { path: 'view/:_id', component: PromotionViewComponent },
      ...Object.entries(FORMS).flatMap(([word, component]) => [
        { path: `${word}/create`, component },
        { path: `${word}/edit/:_id`, component },
      ]),
    ],
  },
];

@NgModule({ imports: [RouterModule.forChild(routes)] })
export class PromotionPageModule {}
