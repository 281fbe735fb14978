/*
 * Holds the outlet for the database's child routes and ties the sidebar and the stores to Ionic's
 * page life cycle. Entering selects the menu entry, shows the sidebar and, the first time,
 * preloads the child routes; leaving resets the stores.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { ActivatedRoute, RouterOutlet } from '@angular/router';
import { Store } from '@ngrx/store';
import { RoutePreloadingStrategy } from '../../platform/routing';
import { SidebarService } from '../../platform/sidebar';
import { resetEverything } from './reset-everything';

const SIDEBAR_POSITION = 6;

/** The frame of the stored business records. The page inside it is made anew each time it is entered. */
@Component({
  selector: 'sv-database-page',
  imports: [RouterOutlet],
  template: `<div class="sv-outlet"><router-outlet /></div>`,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DatabasePage {
  /**
   * Static, so that a second instance of the page does not preload again.
   */
  private static isPreloading = true;

  private readonly store = inject(Store);
  private readonly route = inject(ActivatedRoute);
  private readonly sidebar = inject(SidebarService);
  private readonly preloading = inject(RoutePreloadingStrategy);

  ionViewWillEnter(): void {
    this.sidebar.setMenuIndex('database', SIDEBAR_POSITION);
    this.sidebar.hideSidebar(false);
    // Not awaited, so entering does not wait for it. The flag falls at once, and a failed preload
    // is not repeated.
    if (DatabasePage.isPreloading) void this.preloading.preloadChildrenRoute(this.route);
    DatabasePage.isPreloading = false;
  }

  ionViewWillLeave(): void {
    resetEverything(this.store);
  }
}
