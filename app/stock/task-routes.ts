/*
 * Maps the paths of the stock tasks to pages whose code is fetched on first opening. Import and
 * export share one permission check, and import also passes through LeavePageGuard when it is
 * left.
 */
import type { Routes } from '@angular/router';
import { LeavePageGuard } from '../core/ui';
import { allowed } from '../widgets/page-parts';

/**
 * One list for both file tasks, so that their permission can't drift apart.
 */
const canActivate = [allowed('changeProducts', '/inventory')];

/** The tasks that open beside the product list. Each is loaded when it is opened: they bring the grid and the PDFs. */
export const stockTaskRoutes: Routes = [
  {
    path: 'report',
    // A static import of the page at the top would pull its code into the bundle of this route
    // list and undo the late loading.
    loadComponent: () =>
      import('./statement/item-history-report-component').then(task => task.ItemHistoryReportComponent),
  },
  {
    path: 'import',
    canActivate,
    canDeactivate: [LeavePageGuard],
    loadComponent: () => import('./files/import-items-component').then(task => task.ImportItemsComponent),
  },
  {
    path: 'export',
    canActivate,
    loadComponent: () => import('./files/export-items-component').then(task => task.ExportItemsComponent),
  },
  {
    path: 'price_tag',
    loadComponent: () => import('./tags/price-tag-setting-component').then(task => task.PriceTagSettingComponent),
  },
  {
    path: 'barcode',
    loadComponent: () => import('./tags/barcode-setting-component').then(task => task.BarcodeSettingComponent),
  },
  {
    path: 'label',
    loadComponent: () => import('./labels/label-setting-component').then(task => task.LabelSettingComponent),
  },
];
