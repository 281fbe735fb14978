import type { RelayChannel } from '../../contracts/channels';
import type { PageServer } from '../pages/page-server';
import type { Bounds, Shell, ShellWindow } from '../shell';

/** Where windows come from. */
export interface Desk {
  shell: Shell;
  server: PageServer;
}

export interface WebWindowListener {
  /** At every load of the window's page, as soon as it can be spoken to. */
  ready(): void;
  /** The user wants to close the window. */
  closing(): void;
  closed(): void;
}

/** A window that shows the pages. Every operation does nothing once it is destroyed. */
export class WebWindow {
  readonly ipcIdRequest: RelayChannel;
  instance: ShellWindow | undefined;
  private stopListening: () => void = () => undefined;

  constructor(
    readonly id: string,
    private readonly desk: Desk,
    private readonly route = '',
  ) {
    this.ipcIdRequest = `ipc-${id}-request`;
  }

  /** Opens the window, which starts its page. */
  init(listener: WebWindowListener): void {
    const { link } = this.desk.server;
    const ready = (windowId: string) => {
      if (windowId === this.id) listener.ready();
    };
    link.on('ready', ready);
    this.stopListening = () => link.off('ready', ready);
    const instance = this.desk.shell.open(this.desk.server.pagePath(this.id, this.route), {
      closing: () => listener.closing(),
      closed: () => {
        if (this.instance !== instance) return;
        this.forget();
        listener.closed();
      },
    });
    this.instance = instance;
  }

  get hasPage(): boolean {
    return !!this.instance && this.desk.server.link.has(this.id);
  }

  get hasDialog(): boolean {
    return !!this.instance?.hasDialog();
  }

  async show(): Promise<void> {
    await this.instance?.show();
  }

  hide(): void {
    void this.instance?.hide();
  }

  maximize(): void {
    void this.instance?.maximize();
  }

  center(width: number, height: number): void {
    void this.instance?.center(width, height);
  }

  setBounds(bounds: Bounds): void {
    void this.instance?.setBounds(bounds);
  }

  fullScreen(): void {
    void this.instance?.setFullScreen(true);
  }

  async toggleFullScreen(): Promise<void> {
    const isFull = await this.instance?.isFullScreen();
    await this.instance?.setFullScreen(!isFull);
  }

  openDevTools(): void {
    void this.instance?.openDevTools();
  }

  async destroy(): Promise<void> {
    const { instance } = this;
    this.forget();
    await instance?.destroy();
  }

  private forget(): void {
    this.instance = undefined;
    this.stopListening();
  }
}
