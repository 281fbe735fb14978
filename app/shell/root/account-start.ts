import { Injectable, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import { ProductPriceCache } from '../../core/attachments';
import { CloudDatabase } from '../../core/cloud';
import { CacheStore, LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { AlertServices } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { BuildSettings } from '../../platform/build-settings';
import { AppServices, DesktopBridge } from '../../platform/host';
import { withinTime } from '../../platform/waiting';
import {
  CategoryActions,
  ContactActions,
  CustomerActions,
  DOCUMENT_FAMILIES,
  InventoryActions,
  ItemSelectorActions,
  ReceiptActions,
} from '../../store';

const OFFLINE_MESSAGE =
  'ขณะนี้ไม่สามารถเชื่อมต่อกับฐานข้อมูลได้ ระบบจะทำงานในโหมดออฟไลน์ชั่วคราว เนื่องจากเกิดข้อผิดพลาดบางประการ โปรดแจ้งทีมงานให้รับทราบ';

const RESETS = [
  ReceiptActions.resetReceipts(),
  CategoryActions.resetCategories(),
  ContactActions.resetContacts(),
  CustomerActions.resetCustomers(),
  InventoryActions.resetInventoryItems(),
  ItemSelectorActions.resetItems(),
  ...Object.values(DOCUMENT_FAMILIES).map(({ actions }) => actions.resetList()),
];

const STEP_LIMIT = 15_000;
const OPEN_LIMIT = 60_000;

/** The steps with which a window leaves one account behind and opens the next. None of them waits for ever. */
@Injectable({ providedIn: 'root' })
export class AccountStart {
  private readonly app = inject(AppServices);
  private readonly bridge = inject(DesktopBridge);
  private readonly auth = inject(AuthServices);
  private readonly alerts = inject(AlertServices);
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly store = inject(Store);

  /**
   * What the former account left in memory. Its cache is only put away, not emptied: it holds the open sales, and a
   * session can also end by itself. Whoever signs out on purpose has emptied it already.
   */
  forgetFormerAccount(): void {
    CacheStore.removeCacheInstance();
    this.dbCloud.resetDatabaseSyncStatus();
    LocalDatabase.removeCollectionProps();
    ProductPriceCache.ClearProductPrices();
  }

  isOpen(account: string): boolean {
    return this.db.userUID === account;
  }

  dropDatabase(): void {
    this.db.clearInstance();
  }

  resetAllData(): void {
    for (const reset of RESETS) this.store.dispatch(reset);
  }

  async hasSyncStatus(account: string): Promise<boolean> {
    try {
      return !!(await withinTime('sync status', STEP_LIMIT, this.dbCloud.getDatabaseSyncStatus(account)));
    } catch (error) {
      Logger.warn('no sync status', error);
      return false;
    }
  }

  /** Offline from here on, until the page is loaded anew. The start goes on after the user's OK. */
  async forceToOfflineMode(): Promise<void> {
    // With another alert open nobody can be asked; the shop works all the same.
    await this.alerts.tell(OFFLINE_MESSAGE);
    this.app.appStage.offlineMode(true);
  }

  async initialDatabase(account: string, isSecondary: boolean, appPath?: string): Promise<boolean> {
    const secondaryWindow = isSecondary ? this.db.secondaryWindow : undefined;
    const isRegistered = this.auth.user?.isAnonymous !== true;
    const onDisk = (this.bridge.isDesktopHost && !secondaryWindow) || this.db.defaultAdapter === 'leveldb';
    const options = { revs_limit: 1, auto_compaction: true, adapter: onDisk ? 'leveldb' : 'worker' };
    CacheStore.initial(account);
    if (!CacheStore.instance) {
      Logger.warn('no cache instance', account);
      return false;
    }
    const { dbName } = BuildSettings;
    try {
      await withinTime(
        'local database',
        OPEN_LIMIT,
        this.db.initialDatabase(account, dbName, options, this.dbCloud, isRegistered, secondaryWindow, appPath),
      );
      return true;
    } catch (error) {
      Logger.error('local database not opened', error);
      return false;
    }
  }

  initialCloud(account: string): Promise<void> {
    return this.dbCloud.initialDatabase(account);
  }

  /** Gives the host what its requests to the REST API need. */
  async initialApi(forceRefresh = false): Promise<void> {
    try {
      const token = await withinTime('identity token', STEP_LIMIT, this.idToken(forceRefresh));
      if (!token) return;
      localStorage.setItem('inventory_token', token);
      if ((await withinTime('REST API', STEP_LIMIT, this.auth.getApiToken(token))) !== true) return;
      const access = localStorage.getItem('token');
      if (access) this.bridge.hostChannel?.send('main-init-api', { apiToken: token, token: access });
    } catch (error) {
      Logger.warn('no token for the REST API', error);
    }
  }

  private idToken(forceRefresh: boolean): Promise<string | undefined> {
    return this.auth.user?.getIdToken(forceRefresh) ?? Promise.resolve(undefined);
  }
}
