/*
 * Holds the notifications loaded so far together with the place where the last page ended. Answers
 * add to the list, a reset drops it, and reading all stamps the listed notices.
 */
import { createFeatureSelector, createSelector, on } from '@ngrx/store';
import type { NotificationRecord } from '../../services/notifications';
import { appended, sliceReducer, turned, type Paging } from '../frame';
import { NotificationActions } from './notification-actions';

export interface NotificationState extends Paging<NotificationRecord> {
  notifications: NotificationRecord[];
  isListLoading: boolean;
  isLoading: boolean;
}

const initial: NotificationState = { notifications: [], isListLoading: true, isLoading: true };

/**
 * The rest pattern splits the paging fields from the records, and notifications is written last so
 * that the joined list wins over the spread state. A reset returns the initial object, which also
 * clears the paging fields and sets the loading flags to true again. Reading all overwrites an
 * earlier readAt too.
 */
export const notificationReducer = sliceReducer(
  initial,
  [[NotificationActions.requestNotifications, NotificationActions.requestedNotifications, 'isListLoading']],
  on(NotificationActions.requestedNotifications, (state, { notifications, ...page }) => ({
    ...state,
    ...turned(state, page),
    notifications: appended(state.notifications, notifications, page.latestItem),
  })),
  on(NotificationActions.resetNotifications, () => initial),
  on(NotificationActions.notificationReadAll, (state, { readAt }) => ({
    ...state,
    notifications: state.notifications.map(notification => ({ ...notification, readAt })),
  })),
);

export const selectNotificationSlice = createFeatureSelector<NotificationState>('notification');
export const selectNotifications = createSelector(selectNotificationSlice, ({ notifications }) => notifications);
