import { Injectable, inject } from '@angular/core';
import { BACKUP_FAILED, BACKUP_PATIENCE } from '../../../contracts/channels';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { DesktopBridge, type ChannelListener, type HostChannel } from '../../platform/host';
import { PreloaderService } from '../../platform/preloader';
import { withinTime } from '../../platform/waiting';

const CHECK_LIMIT = 10_000;
const FAILURE_SHOWN = 30_000;

/** Has the host send a copy of the local database to the server, once a day. The database stays open meanwhile. */
@Injectable({ providedIn: 'root' })
export class DailyBackup {
  private readonly bridge = inject(DesktopBridge);
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly preloader = inject(PreloaderService);
  private readonly toast = inject(ToastService);
  private listener: ChannelListener<'main-uploaded-backup'> | undefined;

  /** Never rejects: the user is told of a backup that fails, and the next start tries again. */
  async backupCheck(): Promise<void> {
    const channel = this.bridge.hostChannel;
    if (!channel) return;
    try {
      this.preloader.update({ title: 'กำลังตรวจสอบการสำรองข้อมูล...' });
      if (!(await withinTime('backup check', CHECK_LIMIT, this.dbCloud.backupCheck()))) return;
      this.preloader.update({ title: 'โปรดรอการสำรองข้อมูล...' });
      if (await withinTime('backup', BACKUP_PATIENCE, this.backUp(channel)))
        this.preloader.update({ title: 'สำรองข้อมูลสำเร็จ' });
    } catch (error) {
      Logger.warn('starting without a finished backup', error);
    }
  }

  private async backUp(channel: HostChannel): Promise<boolean> {
    const account = this.db.userUID;
    const began = performance.now();
    const action = await new Promise(answered => {
      // The backup of an account that has signed out meanwhile was never answered.
      if (this.listener) channel.off('main-uploaded-backup', this.listener);
      this.listener = (_, reply) => answered(reply.action);
      channel.on('main-uploaded-backup', this.listener);
      channel.send('main-backup');
    });
    if (action === 'backup-failed' && performance.now() - began >= BACKUP_PATIENCE)
      void this.toast.danger(BACKUP_FAILED, false, false, false, FAILURE_SHOWN);
    if (action !== 'backup-completed' || account !== this.db.userUID) return false;
    await this.dbCloud.backupStampDate();
    return true;
  }
}
