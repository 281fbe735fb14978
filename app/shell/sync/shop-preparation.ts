import { Injectable, inject } from '@angular/core';
import { FIRST_PULL } from '../../../contracts/database';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { PreloaderService } from '../../platform/preloader';
import { TimeLimitError, withinTime } from '../../platform/waiting';
import { ShopServices } from '../../services/people';
import { SeedCategories, StarterDataService } from '../starter';
import { BackupRestore } from './backup-restore';
import { COLLECTIONS, CollectionSync, CollectionSyncError, OfflineError } from './collection-sync';
import { DailyBackup } from './daily-backup';
import { StartFailure, StartGivenUp } from './start-failure';

const OFFLINE = 'เกิดข้อผิดพลาดระหว่างการเชื่อมต่อข้อมูล โปรดตรวจสอบการเชื่อมต่ออินเทอร์เน็ตใหม่อีกครั้ง';
const STEP_LIMIT = 30_000;

/** Sees to it that the account's local database holds the shop as it stands now. */
@Injectable({ providedIn: 'root' })
export class ShopPreparation {
  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly backup = inject(DailyBackup);
  private readonly restore = inject(BackupRestore);
  private readonly preloader = inject(PreloaderService);
  private readonly starter = inject(StarterDataService);
  private readonly sync = inject(CollectionSync);
  private readonly shopServices = inject(ShopServices);

  /** Rejects with a `StartFailure`, or with a `StartGivenUp` when the user has been told. */
  async prepare(): Promise<void> {
    try {
      await (this.auth.isGuest ? this.prepareDemo() : this.prepareShop());
    } catch (error) {
      throw asFailure(error);
    }
  }

  private async prepareDemo(): Promise<void> {
    const categories = await this.starter.initialCategoryData();
    await this.starter.initialProductDataForGuest(categories || SeedCategories);
    await this.starter.initialContactDataForGuest();
  }

  private async prepareShop(): Promise<void> {
    const branches = await withinTime('branches', STEP_LIMIT, this.shopServices.getBranches());
    const isPulled = !!(await withinTime('database', STEP_LIMIT, this.db.getAppDatabase(FIRST_PULL)));
    const canSell = isPulled && branches.length > 0;
    if (!this.isOnline && !canSell) throw new StartFailure('[101.2004]', OFFLINE, true);
    let isUpToDate = false;
    if (this.isOnline) {
      if (await withinTime('database', STEP_LIMIT, this.db.isFreshDatabase())) await this.restore.restore();
      this.preloader.update({ title: 'กำลังเชื่อมฐานข้อมูล' });
      try {
        if (!isPulled) await this.sendRestoredWrites();
        await this.sync.syncDatabase(COLLECTIONS, branches);
        if (!isPulled) await this.db.updateAppCollection(FIRST_PULL, new Date().toISOString());
        isUpToDate = true;
      } catch (error) {
        if (!this.isOutOfReach(error)) throw error;
        if (!canSell) throw new StartFailure('[101.2004]', OFFLINE, true, error);
        // A shop that has its data can sell while the server is out of reach; the next start tries again.
        Logger.warn('synchronised in part', error);
      }
    }
    if (!branches.length) await this.seedNewShop();
    this.preloader.update({ title: 'เตรียมความพร้อมเพื่อเริ่มใช้งาน' });
    // What has only just come from the server needs no backup, and must not take the place of one.
    if (canSell && isUpToDate && this.isOnline) await this.backup.backupCheck();
  }

  /**
   * The server may have had what waits in a backup's outbox from the first computer. Laid over the records of a pull,
   * it would be counted twice.
   */
  private async sendRestoredWrites(): Promise<void> {
    if (await this.db.isFreshDatabase()) return;
    if (!(await this.dbCloud.sendOutbox())) throw new OfflineError('the first pull');
  }

  /** Reached only when every collection was pulled: a shop whose records could not be read is no new shop. */
  private async seedNewShop(): Promise<void> {
    if ((await this.shopServices.getBranches()).length) return;
    // The line may have gone in the middle: the contacts were then never asked for.
    if (!this.isOnline) throw new StartFailure('[101.2004]', OFFLINE, true);
    this.preloader.update({ title: 'เตรียมข้อมูลหมวดหมู่สินค้า' });
    await this.starter.initialCategoryData();
    this.preloader.update({ title: 'เตรียมข้อมูลโปรไฟล์' });
    await this.starter.initialContactDataForFirstTime();
  }

  private get isOnline(): boolean {
    return this.app.appStage.stage === 'online';
  }

  private isOutOfReach(error: unknown): boolean {
    const cause = error instanceof CollectionSyncError ? error.cause : error;
    const status = (cause as { status?: number } | undefined)?.status;
    return !this.isOnline || status === 0 || cause instanceof TimeLimitError || cause instanceof OfflineError;
  }
}

function asFailure(error: unknown): StartFailure | StartGivenUp {
  if (error instanceof StartFailure || error instanceof StartGivenUp) return error;
  if (error instanceof CollectionSyncError) return new StartFailure('[101.2003]', error.label, false, error.cause);
  return new StartFailure('[101.2003]', '', false, error);
}
