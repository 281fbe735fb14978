import { Injectable, NgZone, inject } from '@angular/core';
import type { HostService, ServiceCaller } from '../../../contracts/bridge';
import type { HostChannel } from './host-channel';
import { HostConnection } from './host-connection';
import { coverLostPage } from './lost-page';

/** The host writes this mark into the page it serves; its content is the window's id. */
const MARK = 'meta[name="savanto-window"]';
const MAIN_WINDOW = 'main_app';

/** The page's access to the host that serves it. */
@Injectable({ providedIn: 'root' })
export class DesktopBridge {
  /** True when the page holds the host's channel, in whatever window it was opened. */
  readonly isDesktopHost: boolean;
  readonly isMainWindow: boolean;
  readonly hostChannel: HostChannel | null = null;
  readonly instance: HostConnection | null = null;
  /** The window's own name, "main" for the main window, and that of the window that asked for it. */
  name: string | undefined;
  parentName: string | undefined;

  constructor() {
    const windowId = typeof document === 'undefined' ? null : document.querySelector(MARK)?.getAttribute('content');
    this.isDesktopHost = !!windowId;
    this.isMainWindow = !windowId || windowId === MAIN_WINDOW;
    if (!windowId) return;
    const address = `ws://${location.host}/channel?window=${encodeURIComponent(windowId)}`;
    // Made while the pages are still being put together, outside the zone: what the host says must reach the screen.
    this.instance = inject(NgZone).run(() => new HostConnection(address, coverLostPage));
    this.hostChannel = this.instance.channel;
  }

  /** The page's side of a service that the host runs. Outside the host every call is refused. */
  service(name: HostService): ServiceCaller {
    return this.instance?.service(name) ?? ABSENT;
  }

  openSubWindow(
    name: string,
    token: unknown,
    data: unknown,
    user: unknown,
    branch: unknown,
    click?: { x: number; y: number },
  ): boolean {
    if (!this.hostChannel) return false;
    const $event = click && { x: click.x, y: click.y };
    this.hostChannel.send('sub-window', { parentName: this.name, name, vars: { token, user, branch, data }, $event });
    return true;
  }
}

const ABSENT: ServiceCaller = {
  call: () => Promise.reject(new Error('This page runs outside the program.')),
  on: () => () => undefined,
};
