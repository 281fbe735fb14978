import { Injectable, inject } from '@angular/core';
import { BehaviorSubject, type Observable, of } from 'rxjs';
import { MAIN_BRANCH, keyOf } from '../../../contracts/rules';
import { CloudDatabase, type CloudDatabaseApi, type CloudReference } from '../../core/cloud';
import { Logger } from '../../core/logger';
import { report } from '../shared';

/** With more unread notifications than this, no new ones are raised. */
const UNREAD_LIMIT = 200;

const NOTIFICATIONS = 'notifications';
const READ_AT_ONCE = 100;
const QUIET = 500;

/** A notice to one branch, such as a product that runs out. */
export type NotificationRecord = {
  _id: string;
  key?: string;
  type?: string;
  notificationType?: string;
  title?: string;
  message?: string;
  branch?: { _id?: string; branchId?: string; name?: string };
  branchId?: string;
  date?: string;
  /** Empty while unread. */
  readAt?: string;
  /** The page that a click opens. */
  link?: string;
  attachments?: unknown;
  _deleted?: boolean;
};

/** The notices of a branch, and how many of them are unread. */
@Injectable({ providedIn: 'root' })
export class NotificationServices {
  isAllowCreateNotification = true;

  private readonly dbCloud: CloudDatabaseApi = inject(CloudDatabase);
  private count: BehaviorSubject<number> | undefined;
  private stop: (() => void) | undefined;

  /** The number of unread notifications of the followed branch. */
  watch(): Observable<number> {
    return (this.count ??= new BehaviorSubject(0)).asObservable();
  }

  /** Follows the branch's counter, unless one is being followed. */
  watchNotifications(branchId: string): void {
    if (this.stop) return;
    let quiet: ReturnType<typeof setTimeout> | undefined;
    const end = this.counter(branchId).watch<{ size?: number }>(
      counter => {
        clearTimeout(quiet);
        quiet = setTimeout(() => this.publish(counter.data()?.size ?? 0), QUIET);
      },
      error => {
        Logger.warn('unread notifications not followed', error);
        this.stop = undefined;
      },
    );
    this.stop = () => {
      clearTimeout(quiet);
      end();
    };
  }

  unwatchNotifications(): Observable<null> {
    this.stop?.();
    this.stop = undefined;
    return of(null);
  }

  /**
   * One page, newest first. It begins behind a date or, exactly, behind a notification: those that were raised together
   * have one date. Fails when the cloud can't be read.
   */
  async getNotifications(
    branchId?: string | null,
    { limit, startkey }: { limit?: number; startkey?: string | NotificationRecord | null } = {},
  ): Promise<NotificationRecord[]> {
    const start = await this.pageStart(startkey);
    const { data } = await this.dbCloud.getDataListOnCloud<NotificationRecord>(
      NOTIFICATIONS,
      [
        ['branch._id', '==', branchId || MAIN_BRANCH],
        ['_deleted', '!=', true],
      ],
      selection => {
        const newest = selection.orderBy('date', 'desc');
        return (start ? newest.startAfter(start) : newest).limit(limit || 12);
      },
    );
    return data.map(record => this.prepareNotificationDoc(record));
  }

  /** Nobody waits for it: false, and a report, when the cloud can't be reached. */
  async readNotification({ _id, branch }: NotificationRecord): Promise<boolean> {
    const branchId = branch?._id || branch?.branchId || MAIN_BRANCH;
    try {
      const found = await this.dbCloud.getDocRef(NOTIFICATIONS, keyOf(_id)).get<NotificationRecord>();
      const isUnread = found.exists && !found.data()?.readAt;
      if (isUnread) await found.ref.update({ readAt: new Date().toISOString() });
      if (!this.count) return true;
      const count = Math.max(0, this.count.value - (isUnread ? 1 : 0));
      this.publish(count);
      await this.storeCount(branchId, count, '[158.002]');
      return true;
    } catch (error) {
      report('[158.003]', error, { branchId });
      return false;
    }
  }

  /** Marks the newest unread notifications read and resolves the time noted on them. Rejects when it can't. */
  async readAll(branchId: string = MAIN_BRANCH): Promise<string> {
    const readAt = new Date().toISOString();
    const unread = await this.dbCloud.getDataListOnCloud(
      NOTIFICATIONS,
      [
        ['branch._id', '==', branchId],
        ['readAt', '==', ''],
      ],
      selection => selection.orderBy('date', 'desc').limit(READ_AT_ONCE),
    );
    const batch = this.dbCloud.batch();
    for (const { ref } of unread.docs) batch.update(ref, { readAt });
    await batch.commit();
    this.resetNumNotification();
    await this.storeCount(branchId, 0, '[158.001]');
    return readAt;
  }

  resetNumNotification(): void {
    this.publish(0);
  }

  prepareNotificationDoc<Record extends object>(record: Record): Record {
    return { ...record };
  }

  private async pageStart(start: string | NotificationRecord | null | undefined): Promise<unknown> {
    if (!start || typeof start === 'string') return start;
    const last = await this.dbCloud.getDocRef(NOTIFICATIONS, keyOf(start._id)).get();
    return last.exists ? last : start.date;
  }

  private publish(count: number): void {
    if (!this.count) return;
    this.count.next(count);
    this.isAllowCreateNotification = count <= UNREAD_LIMIT;
  }

  private counter(branchId: string): CloudReference {
    return this.dbCloud.getDocRef('watch_list', `${branchId}_notification`);
  }

  private async storeCount(branchId: string, size: number, code: string): Promise<void> {
    try {
      await this.counter(branchId).set({ size }, { merge: true });
    } catch (error) {
      report(code, error, { branchId });
    }
  }
}
