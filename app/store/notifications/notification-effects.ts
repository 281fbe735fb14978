/*
 * Loads notifications in pages. A request reads the slice for the last notice held, and its answer
 * carries the place that the reducer stores, so the next page is asked for once the last one is in
 * the list.
 */
import { Injectable, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import { NotificationServices } from '../../services/notifications';
import { requestServer } from '../frame';
import { NotificationActions } from './notification-actions';
import { selectNotificationSlice } from './notification-slice';

const PAGE_SIZE = 16;

@Injectable()
export class NotificationEffects {
  private readonly services = inject(NotificationServices);
  private readonly state = inject(Store).selectSignal(selectNotificationSlice);
  private readonly serve = requestServer();

  readonly list = this.serve.read(NotificationActions.requestNotifications, {
    code: '[147.001]',
    endedBy: [NotificationActions.resetNotifications],
    // On an empty list at(-1) is undefined, and the search starts at the beginning. Otherwise the
    // whole notice is passed, as notices can share one date.
    work: ({ branchId }) =>
      this.services.getNotifications(branchId, { limit: PAGE_SIZE, startkey: this.state().notifications.at(-1) }),
    answer: notifications => {
      const latestItem = notifications.at(-1);
      const page = { latestItem, skip: 1, startkey: latestItem?.date ?? null };
      return NotificationActions.requestedNotifications({ notifications, ...page });
    },
  });
}
