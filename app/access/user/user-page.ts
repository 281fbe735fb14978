/*
 * Provides the outlet in which the PIN and manage pages appear. Each time Ionic is about to show
 * it, the hook names the current view 'user' and hides the sidebar for the pages inside.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { AppServices } from '../../platform/host';
import { SidebarService } from '../../platform/sidebar';
import { SharedCommonModule } from '../../widgets/shared';

/** Holds the pages that finish what the staff page starts. */
@Component({
  selector: 'sv-user-page',
  template: `<ion-router-outlet [animated]="false" />`,
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UserPage {
  private readonly app = inject(AppServices);
  private readonly sidebar = inject(SidebarService);

  ionViewWillEnter(): void {
    this.app.view = 'user';
    this.sidebar.hideSidebar(true);
  }
}
