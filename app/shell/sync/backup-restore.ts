import { Injectable, inject } from '@angular/core';
import type { HostToPage } from '../../../contracts/channels';
import { LocalDatabase } from '../../core/database';
import { ErrorReporter, Logger } from '../../core/logger';
import { AlertServices } from '../../platform/alerts';
import { DesktopBridge, type ChannelListener, type HostChannel } from '../../platform/host';
import { PreloaderService } from '../../platform/preloader';
import { I18nService } from '../../platform/texts';
import { StartGivenUp } from './start-failure';

type Outcome = HostToPage['main-downloaded-backup'];

const AGAIN = 'button.try_again';
const WITHOUT = 'app.start_without_backup';
const NOT_UNPACKED = 'เกิดข้อผิดพลาดระหว่างการถอดรหัสข้อมูล โปรดติดต่อทีมผู้ดูแลระบบ';

/** Has the host put the account's backup in the place of a fresh local database. */
@Injectable({ providedIn: 'root' })
export class BackupRestore {
  private readonly bridge = inject(DesktopBridge);
  private readonly db = inject(LocalDatabase);
  private readonly alerts = inject(AlertServices);
  private readonly preloader = inject(PreloaderService);
  private readonly i18n = inject(I18nService);

  /**
   * Resolves with the backup in place, or without when the server has none or the user says so. Otherwise the database
   * stays fresh, so that the next start asks again.
   */
  async restore(): Promise<void> {
    const channel = this.bridge.hostChannel;
    for (let failures = 0; channel; failures++) {
      const downloaded = await this.download(channel);
      const outcome = downloaded.action === 'backup-file-downloaded' ? await this.extract(channel) : downloaded;
      switch (outcome.action) {
        case 'unknown-user-uid-or-token':
          throw new StartGivenUp('logout');
        case 'backup-file-download-error': {
          // The cause may last. The server keeps a till's fullest backup, so one begun anew doesn't push it out.
          const ways = failures ? [AGAIN, WITHOUT] : [AGAIN];
          const way = await this.offer(ways, this.i18n.text('app.backup_not_fetched'), '[101.2007]', outcome);
          if (way === WITHOUT) return;
          continue;
        }
        case 'backup-file-extract-error': {
          // The cloud's records are enough to sell with: damaged backups must not lock the shop out.
          const text = `${NOT_UNPACKED} (${outcome.message || 'UNKNOWN'})`;
          await this.offer([WITHOUT], text, '[101.2005]', outcome);
          return;
        }
        default:
          return;
      }
    }
  }

  private async download(channel: HostChannel): Promise<Outcome> {
    const onDownloadingBackup: ChannelListener<'main-downloading-backup'> = (_, { message }) => {
      const isHere = message.currentBytes === message.totalBytes;
      this.preloader.update({ ...message, title: isHere ? 'ระบบกำลังถอดรหัสข้อมูล...' : 'ระบบกำลังดาวน์โหลดข้อมูล...' });
    };
    channel.on('main-downloading-backup', onDownloadingBackup);
    const outcome = await ask(channel, 'main-download-backup');
    channel.off('main-downloading-backup', onDownloadingBackup);
    return outcome;
  }

  private async extract(channel: HostChannel): Promise<Outcome> {
    this.preloader.update({ title: 'ดาวน์โหลดการสำรองข้อมูลสำเร็จ' });
    await this.db.close();
    this.preloader.update({ title: 'เตรียมใช้งานการสำรองข้อมูล' });
    const outcome = await ask(channel, 'main-ready-to-backup-extract');
    if (outcome.action === 'backup-file-extracted') this.preloader.update({ title: 'เชื่อมการสำรองข้อมูลสำเร็จ' });
    await this.db.reconnect();
    return outcome;
  }

  /** Resolves with the way that the user takes; taking none closes the program. */
  private async offer(ways: string[], text: string, code: string, { action, message }: Outcome & { message: string }) {
    Logger.error('backup not restored', code, message);
    ErrorReporter.report({ code, reason: action });
    this.preloader.dismiss();
    const buttons = ways.map(way => this.i18n.text(way));
    const taken = await this.alerts.choose({ message: `${text} ${code}`, danger: true }, buttons);
    if (taken === undefined) throw new StartGivenUp('close');
    this.preloader.present();
    return ways[taken];
  }
}

/** No time limit: a large backup takes as long as it takes, and the host gives up on a line that has gone silent. */
function ask(channel: HostChannel, step: 'main-download-backup' | 'main-ready-to-backup-extract'): Promise<Outcome> {
  return new Promise(answered => {
    channel.once('main-downloaded-backup', (_, outcome) => answered(outcome));
    channel.send(step);
  });
}
