/*
 * Answers the host's two messages on the way out. A request to confirm closing shows the spinner,
 * stops the watch on connections and lets the host go on; the quit itself closes the local
 * database and reports back. Without a host channel nothing is registered.
 */
import { Injectable, inject } from '@angular/core';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { DesktopBridge } from '../../platform/host';
import { SpinnerService } from '../../platform/spinner';
import { withinTime } from '../../platform/waiting';

const CLOSE_LIMIT = 5000;

/** The page's part in quitting: the database is closed before the host ends. */
@Injectable({ providedIn: 'root' })
export class Quit {
  private readonly bridge = inject(DesktopBridge);
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly spinner = inject(SpinnerService);

  initialAppBeforeClose(): true {
    const channel = this.bridge.hostChannel;
    channel?.on('app-before-quit', () => {
      Logger.warn('app-before-quit received, closing database before quit');
      // The report stands in `finally`, so the host gets it after a clean close, after an error,
      // and when the 5000 ms have run out.
      withinTime('closing the database', CLOSE_LIMIT, this.db.close())
        .catch((error: unknown) => Logger.error(error))
        .finally(() => channel.send('renderer-db-closed', undefined));
    });
    channel?.on('main-confirm-before-close', () => {
      this.spinner.show();
      this.dbCloud.unwatchNumberOfConnection();
      channel.send('main-close');
    });
    return true;
  }
}
