import { ChangeDetectionStrategy, Component, EnvironmentInjector, inject } from '@angular/core';
import { ErrorReporter, Logger } from '../../core/logger';
import { AlertServices } from '../../platform/alerts';
import { AppServices, DesktopBridge } from '../../platform/host';
import { PreloaderService } from '../../platform/preloader';
import { I18nService } from '../../platform/texts';
import { withinTime } from '../../platform/waiting';
import { InventoryServices } from '../../services/products';
import { quotes } from './quotes';
import { ShopPreparation } from './shop-preparation';
import { StartGivenUp, type StartFailure } from './start-failure';
import { isUnderWay } from './sync-stamp';

/** Another window's run tells of itself through the pages' storage only; the user sees these seconds counted. */
const POLL = 1000;
const HEARTBEAT = 5000;
const SEARCH_LIMIT = 1500;
const SIGN_OUT = 'เกิดข้อผิดพลาดระหว่างการเชื่อมต่อข้อมูล โปรดออกจากระบบเพื่อเริ่มต้นใช้งานใหม่อีกครั้ง';

/**
 * The step of the start in which the account's data is brought up to date. The page itself is empty: what happens is
 * told by the preloader, and it ends in the hand-over to the root page or in a message.
 */
@Component({
  selector: 'sv-database-sync-page',
  template: '',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DatabaseSyncPage {
  private static running: Promise<void> | undefined;

  private readonly app = inject(AppServices);
  private readonly bridge = inject(DesktopBridge);
  private readonly alerts = inject(AlertServices);
  private readonly preloader = inject(PreloaderService);
  private readonly i18n = inject(I18nService);
  private readonly preparation = inject(ShopPreparation);
  private readonly inventory = inject(InventoryServices);
  private readonly injector = inject(EnvironmentInjector);

  ionViewDidEnter(): void {
    // Entered again while a run is under way in this window: that run hands over.
    DatabaseSyncPage.running ??= this.run().finally(() => (DatabaseSyncPage.running = undefined));
  }

  private async run(): Promise<void> {
    await this.waitForOthers();
    this.app.setSyncStatus();
    const heartbeat = setInterval(() => this.app.setSyncStatus(), HEARTBEAT);
    try {
      await this.preparation.prepare();
      await this.warmUp();
    } catch (error) {
      // The stamp is emptied for good, however long the message stays.
      clearInterval(heartbeat);
      return await (error instanceof StartGivenUp ? this.giveUp(error) : this.alertSyncError(error as StartFailure));
    } finally {
      clearInterval(heartbeat);
    }
    this.app.syncFinished();
    this.outOfStocksAndExpiredDateStocks().catch((error: unknown) => Logger.warn('stock not examined', error));
  }

  /** Goes on beside the sale screen: nobody waits for it. */
  private async outOfStocksAndExpiredDateStocks(): Promise<void> {
    const { StockAlertGenerator } = await import('../../notifications');
    await this.injector.get(StockAlertGenerator).outOfStocksAndExpiredDateStocks();
  }

  /** Another window's run is waited for as long as it gives signs of life; then the database is ours. */
  private async waitForOthers(): Promise<void> {
    for (let polls = 1; isUnderWay(this.app.getSyncStatus(), Date.now()); polls++) {
      const title = `${this.i18n.text('app.syncing')} (${polls})`;
      this.preloader.update({ title, currentBytes: 100, totalBytes: 100 });
      await new Promise(done => setTimeout(done, POLL));
    }
  }

  /** The first search reads the products into memory, so that the first scan finds them there. */
  private async warmUp(): Promise<void> {
    const title = quotes[Math.floor(Math.random() * quotes.length)] || this.i18n.text('app.please_waiting');
    this.preloader.update({ title, currentBytes: 100, totalBytes: 100 });
    const search = withinTime('first search', SEARCH_LIMIT, this.inventory.getItemsByBarcode('888888'));
    await search.catch((error: unknown) => Logger.warn(error));
  }

  private async alertSyncError({ code, text, isOwnMessage, cause }: StartFailure): Promise<void> {
    Logger.error('start not finished', code, cause);
    ErrorReporter.report({ code, error: cause });
    this.endRun();
    const message = isOwnMessage ? text : this.i18n.text('app.sync_error', { name: text });
    await this.alerts.error(`${message} ${code}`);
    this.close();
  }

  private async giveUp({ way }: StartGivenUp): Promise<void> {
    this.endRun();
    if (way === 'close' || !(await this.logout())) this.close();
  }

  private async logout(): Promise<boolean> {
    await this.alerts.error(SIGN_OUT, 'ออกจากระบบ', 'แจ้งเตือน');
    const { AccountExit } = await import('../../access');
    return this.injector.get(AccountExit).leave();
  }

  private endRun(): void {
    this.preloader.dismiss();
    this.app.resetSyncStatus();
    this.app.setConfirmToClose(false);
  }

  private close(): void {
    if (this.bridge.hostChannel) this.bridge.hostChannel.send('main-close');
    else location.reload();
  }
}
