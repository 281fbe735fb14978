/*
 * Routes the category page, with creating, editing, viewing and the empty state as its children,
 * so the list stays in place while only the part beside it changes. Creating and editing each ask
 * for a right on the way in and pass LeavePageGuard on the way out; viewing has neither guard.
 */
import { NgModule } from '@angular/core';
import { RouterModule, type Routes } from '@angular/router';
import { LeavePageGuard } from '../core/ui';
import { CategoryCreateComponent, CategoryEditComponent } from './categories/category-editor';
import { CategoryNothingComponent } from './categories/category-nothing-component';
import { CategoryPage } from './categories/category-page';
import { CategoryViewComponent } from './categories/category-view-component';
import { allowed } from '../widgets/page-parts';

/**
 * An empty path is a prefix of every address, so `full` limits the first child to the bare
 * category address.
 */
const routes: Routes = [
  {
    path: '',
    component: CategoryPage,
    children: [
      { path: '', pathMatch: 'full', component: CategoryNothingComponent },
      {
        path: 'create',
        component: CategoryCreateComponent,
        canActivate: [allowed('addCategories', '/category')],
        canDeactivate: [LeavePageGuard],
      },
      {
        path: 'edit/:_id',
        component: CategoryEditComponent,
        canActivate: [allowed('changeCategories', '/category')],
        canDeactivate: [LeavePageGuard],
      },
      { path: 'view/:_id', component: CategoryViewComponent },
    ],
  },
];

@NgModule({ imports: [RouterModule.forChild(routes)] })
export class CategoryPageModule {}
