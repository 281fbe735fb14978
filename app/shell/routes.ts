/*
 * Maps the addresses of the program to their pages. The areas are loaded through dynamic imports
 * when they are needed, while the sync page and the preloader are imported directly, as the start
 * passes through them. An empty address leads to the preloader.
 */
import type { Routes } from '@angular/router';
import { PreloaderPage } from './preloader';
import { DatabaseSyncPage } from './sync';

/**
 * One object shared by several routes. The router gives `preload` no meaning of its own; it is
 * there for code that reads a route's data.
 */
const data = { preload: true };

/**
 * The router takes the first path that fits. `pathMatch: 'full'` on the last entry keeps the empty
 * path from fitting every address as a prefix. An auxiliary window navigates to its own name, so
 * that name has to be a path in this list.
 */
export const routes: Routes = [
  { path: 'pos', loadChildren: () => import('../pos').then(area => area.POSPageModule), data },
  {
    path: 'inventory',
    // Imported from its own module file, apart from the categories in the same folder, so each can
    // be loaded without the other.
    loadChildren: () => import('../catalogue/inventory-page-module').then(area => area.InventoryPageModule),
    data,
  },
  { path: 'promotion', loadChildren: () => import('../promotions').then(area => area.PromotionPageModule), data },
  {
    path: 'category',
    loadChildren: () => import('../catalogue/category-page-module').then(area => area.CategoryPageModule),
    data,
  },
  { path: 'receipts', loadChildren: () => import('../receipts').then(area => area.TodayReceiptsPageModule), data },
  { path: 'database', loadChildren: () => import('./database-routes').then(area => area.DatabasePageModule), data },
  {
    path: 'sale_report/daily',
    // The reports carry no `data`, so nothing marks them for loading ahead.
    loadChildren: () => import('../reports/daily/daily-report-module').then(area => area.DailyReportModule),
  },
  {
    path: 'product_report',
    loadChildren: () => import('../reports/product/product-report-module').then(area => area.ProductReportModule),
  },
  {
    path: 'sale_report/sale_price',
    loadChildren: () =>
      import('../reports/sale-price/sale-price-report-module').then(area => area.SalePriceReportModule),
  },
  {
    path: 'inventory_report/daily',
    loadChildren: () =>
      import('../reports/inventory/inventory-daily-report-module').then(area => area.InventoryDailyReportModule),
  },
  {
    path: 'goods_receipt_report/daily',
    loadChildren: () =>
      import('../reports/goods-receipt/goods-receipt-daily-report-module').then(
        area => area.GoodsReceiptDailyReportModule,
      ),
  },
  { path: 'setting', loadChildren: () => import('../settings/setting-module').then(area => area.SettingModule), data },
  { path: 'notifications', loadChildren: () => import('../notifications').then(area => area.NotificationModule), data },
  { path: 'lock', loadChildren: () => import('../access/lock-module').then(area => area.LockModule), data },
  { path: 'user', loadChildren: () => import('../access/user-module').then(area => area.UserModule), data },
  { path: 'profile', loadChildren: () => import('../access/profile-module').then(area => area.ProfileModule), data },
  {
    path: 'customer_display',
    loadChildren: () =>
      import('../pos/customer-display/customer-display-module').then(area => area.CustomerDisplayModule),
  },
  { path: 'database_sync', component: DatabaseSyncPage },
  { path: 'preload', component: PreloaderPage },
  { path: '', redirectTo: 'preload', pathMatch: 'full' },
];
