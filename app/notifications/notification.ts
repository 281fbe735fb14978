import { ChangeDetectionStrategy, Component, ViewEncapsulation, inject, resource } from '@angular/core';
import { Router } from '@angular/router';
import { PopoverServices } from '../platform/dialogs';
import { AppServices } from '../platform/host';
import { NotificationServices, type NotificationRecord } from '../services/notifications';
import { Loading } from '../widgets/loading';
import { SharedCommonModule } from '../widgets/shared';
import { NotificationRow } from './notification-row';

const NEWEST = 12;

/** The bell's popover: the newest notifications of the branch. Its styles size the popover around it. */
@Component({
  selector: 'sv-notification',
  imports: [SharedCommonModule, Loading, NotificationRow],
  templateUrl: './notification.html',
  styleUrl: './notification.css',
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Notification {
  private readonly app = inject(AppServices);
  private readonly services = inject(NotificationServices);
  private readonly popovers = inject(PopoverServices);
  private readonly router = inject(Router);

  protected readonly notifications = resource({
    loader: () => this.services.getNotifications(this.app.branch?._id, { limit: NEWEST }),
  });

  protected get failure(): string {
    return this.app.appStage.stage === 'online' ? 'app.something_wrong' : 'app.only_online_mode';
  }

  protected async onClickNotification(notification: NotificationRecord): Promise<void> {
    void this.services.readNotification(notification);
    await this.popovers.dismiss({});
    if (notification.link) await this.router.navigateByUrl(notification.link, { replaceUrl: true });
  }

  /** The sidebar opens the page: until it has closed, the popover keeps the keyboard for the page below it. */
  protected async viewAllNotifications(): Promise<void> {
    await this.popovers.dismiss({ viewAll: true });
  }
}
