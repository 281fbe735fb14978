/*
 * Lays out the catalogue's routes. `InventoryPage` is the frame, and the tasks, forms and single
 * products open inside it as children, with `nothing` as the child for the bare address.
 */
import { NgModule } from '@angular/core';
import { RouterModule, type Routes } from '@angular/router';
import { LeavePageGuard } from '../core/ui';
import { stockTaskRoutes } from '../stock';
import { ItemCreateComponent, ItemEditComponent } from './form/item-editor';
import { ItemNothingComponent } from './home/item-nothing-component';
import { InventoryPage } from './list/inventory-page';
import { allowed } from '../widgets/page-parts';
import { ItemView } from './view/item-view';

/**
 * Spread into both form routes, so that creating and editing share one check on entering and one
 * guard on leaving.
 */
const editing = { canActivate: [allowed('changeProducts', '/inventory')], canDeactivate: [LeavePageGuard] };

/**
 * The first matching route wins, so a path among `stockTaskRoutes` would hide an equal one below
 * it. The redirect needs `pathMatch: 'full'`, as an empty path is the beginning of any address.
 */
const InventoryRoutes: Routes = [
  {
    path: '',
    component: InventoryPage,
    children: [
      { path: 'nothing', component: ItemNothingComponent },
      ...stockTaskRoutes,
      { path: 'create', component: ItemCreateComponent, ...editing },
      { path: 'edit/:_id', component: ItemEditComponent, ...editing },
      {
        path: 'view/:_id',
        component: ItemView,
        // A level of its own, so that the view stays when its tab changes and is made anew when its product does.
        children: [
          { path: ':tabSlug', children: [] },
          { path: '', children: [] },
        ],
      },
      { path: '', pathMatch: 'full', redirectTo: 'nothing' },
    ],
  },
];

@NgModule({ imports: [RouterModule.forChild(InventoryRoutes)] })
export class InventoryPageModule {}
