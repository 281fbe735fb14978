import { Injectable, inject } from '@angular/core';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { DesktopBridge, type HostChannel } from '../../platform/host';
import { PreloaderService } from '../../platform/preloader';
import { withinTime } from '../../platform/waiting';

/** So long the start waits. A large shop's backup, or one on a slow line, then goes on beside the sales. */
const PATIENCE = 10_000;

/** Has the host send a copy of the local database to the server, once a day. The database stays open meanwhile. */
@Injectable({ providedIn: 'root' })
export class DailyBackup {
  private readonly bridge = inject(DesktopBridge);
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly preloader = inject(PreloaderService);

  /** Never rejects: the host tells the user of a backup that fails, and the next start tries again. */
  async backupCheck(): Promise<void> {
    const channel = this.bridge.hostChannel;
    if (!channel) return;
    try {
      this.preloader.update({ title: 'กำลังตรวจสอบการสำรองข้อมูล...' });
      if (!(await withinTime('backup check', PATIENCE, this.dbCloud.backupCheck()))) return;
      this.preloader.update({ title: 'โปรดรอการสำรองข้อมูล...' });
      if (await withinTime('backup', PATIENCE, this.backUp(channel)))
        this.preloader.update({ title: 'สำรองข้อมูลสำเร็จ' });
    } catch (error) {
      Logger.warn('starting without a finished backup', error);
    }
  }

  private async backUp(channel: HostChannel): Promise<boolean> {
    const account = this.db.userUID;
    const action = await new Promise(answered => {
      channel.once('main-uploaded-backup', (_, reply) => answered(reply.action));
      channel.send('main-backup');
    });
    if (action !== 'backup-completed' || account !== this.db.userUID) return false;
    await this.dbCloud.backupStampDate();
    return true;
  }
}
