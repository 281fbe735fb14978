import type { Routes } from '@angular/router';

/** The tasks that open beside the product list. Each is loaded when it is opened: they bring the grid and the PDFs. */
export const stockTaskRoutes: Routes = [];
