/*
 * Actions that ask for notifications page by page, empty the list and mark it as read. An answer
 * carries its paging fields beside the records.
 */
import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { NotificationRecord } from '../../services/notifications';
import type { Paging } from '../frame';

export const NotificationActions = createActionGroup({
  source: 'Notification API',
  events: {
    requestNotifications: props<{ branchId?: string | null; isLoading?: boolean }>(),
    requestedNotifications: props<{ notifications: NotificationRecord[] } & Paging<NotificationRecord>>(),
    resetNotifications: emptyProps(),
    notificationReadAll: props<{ readAt: string }>(),
  },
});
