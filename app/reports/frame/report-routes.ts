import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { RouterOutlet, type Routes } from '@angular/router';
import type { ReportFields } from '../../core/reports';
import { SidebarService } from '../../platform/sidebar';
import { REPORT_DESCRIPTION, type ReportDescription } from './report-description';
import { ReportListPage } from './report-list-page';
import { ReportView } from './report-view';

const DATABASE_POSITION = 6;

/** The frame is kept when it is left; the pages inside are made anew each time it is entered. */
@Component({
  selector: 'sv-report-shell',
  imports: [RouterOutlet],
  template: `<div class="sv-outlet"><router-outlet /></div>`,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
class ReportShell {
  private readonly sidebar = inject(SidebarService);

  ionViewWillEnter(): void {
    this.sidebar.setMenuIndex('database', DATABASE_POSITION);
    this.sidebar.hideSidebar(false);
  }
}

/** All pages of one kind of report: its list, and beside that its form or one report. */
export function reportRoutes<Head extends ReportFields, Stored>(description: ReportDescription<Head, Stored>): Routes {
  const children: Routes = [
    { path: '', pathMatch: 'full', redirectTo: 'nothing' },
    { path: 'nothing', component: description.form },
    { path: 'view/:_id', component: ReportView },
  ];
  return [
    {
      path: '',
      component: ReportShell,
      providers: [{ provide: REPORT_DESCRIPTION, useValue: description }],
      children: [{ path: '', component: ReportListPage, children }],
    },
  ];
}
