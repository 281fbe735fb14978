import { Injectable, inject } from '@angular/core';
import { CloudLink } from '../../core/cloud';
import { Logger } from '../../core/logger';
import { AppServices, DesktopBridge } from '../../platform/host';
import { withinTime } from '../../platform/waiting';

const ANSWER_LIMIT = 5000;
/** What was written offline goes up first, and the shop's own server starts together with the program. */
const SERVER_START = 2000;

/**
 * Follows whether the product's server answers. The browser's own flag can't tell that: it knows cables, not servers,
 * and counts only for a page outside the program.
 */
@Injectable({ providedIn: 'root' })
export class NetworkStage {
  private readonly app = inject(AppServices);
  private readonly bridge = inject(DesktopBridge);
  private readonly link = inject(CloudLink);

  /** Resolves when the first stage is known. */
  async initialNetworkMonitor(): Promise<true> {
    const { appStage } = this.app;
    if (!this.bridge.isDesktopHost) {
      appStage.changeStage(navigator.onLine ? 'online' : 'offline');
      window.addEventListener('online', () => appStage.changeStage('online'));
      window.addEventListener('offline', () => appStage.changeStage('offline'));
      return true;
    }
    const online = new Promise<void>(resolve => {
      this.link.on('online', () => {
        appStage.changeStage('online');
        resolve();
      });
    });
    this.link.on('offline', () => appStage.changeStage('offline'));
    try {
      const session = await withinTime('cloud service', ANSWER_LIMIT, this.link.session());
      appStage.changeStage(session.online ? 'online' : 'offline');
      if (!session.online) await withinTime('server', SERVER_START, online).catch(() => undefined);
    } catch (error) {
      Logger.warn('cloud service', error);
      appStage.changeStage('offline');
    }
    return true;
  }
}
