import type { ConfirmBeforeCloseOptions } from '../contracts/channels';
import type { AppLogger } from './app-logger';
import { t, type LangCode, type TextKey } from './i18n';
import { ClosingScreen } from './windows/closing-screen';
import { SignOfLife } from './windows/sign-of-life';
import type { SubWindows } from './windows/sub-windows';
import type { Desk, WebWindow } from './windows/web-window';

export interface ShutdownParts extends Desk {
  logger: AppLogger;
  /** Ends the process, after what must be closed has been. */
  exit(): Promise<void>;
}

/** Every way of quitting leads through here: the main page closes its database before the process may end. */
export class SafeShutdown {
  /** Set while the user is to be asked. */
  private confirmBeforeCloseOptions: ConfirmBeforeCloseOptions | undefined;
  private isAskingToClose = false;
  private silence: AbortController | undefined;
  private closingScreen: ClosingScreen | undefined;
  private isShuttingDown = false;
  private isReadyToExit = false;
  private readonly signOfLife: SignOfLife;

  constructor(
    private readonly parts: ShutdownParts,
    private readonly mainWindow: WebWindow,
    private readonly subWindows: SubWindows,
    private readonly language: () => LangCode,
  ) {
    const { link } = parts.server;
    this.signOfLife = new SignOfLife({
      ask: () => {
        if (mainWindow.hasDialog) this.signOfLife.answered();
        else link.send(mainWindow.id, 'app-alive');
      },
      silent: () => void this.offerForcedQuit(),
      back: () => this.silence?.abort(),
    });
    link.on('gone', windowId => {
      // A page that has gone while the program closes has nothing left to save.
      if (windowId === mainWindow.id && this.isShuttingDown) this.finishShutdown();
    });
  }

  get shutdownReady(): boolean {
    return this.isReadyToExit;
  }

  /** The main window stays hidden from now on, whatever its page still asks for. */
  get hasBegun(): boolean {
    return this.isShuttingDown;
  }

  /** From now on the main page can be asked, and is expected to answer. */
  mainPageReady(): void {
    if (!this.isShuttingDown) this.signOfLife.start();
  }

  mainPageAlive(): void {
    this.signOfLife.answered();
  }

  /** With options the user is asked before the main window closes, without them no more. */
  confirmBeforeClose(options: ConfirmBeforeCloseOptions | undefined): void {
    this.confirmBeforeCloseOptions = options;
  }

  /** The close button never closes the main window by itself. */
  async closeButton(): Promise<void> {
    if (!this.confirmBeforeCloseOptions) return this.beginSafeShutdown();
    if (this.isAskingToClose || this.isShuttingDown) return;
    this.isAskingToClose = true;
    const { type, buttons, title, message } = this.confirmBeforeCloseOptions;
    const answer = await this.parts.shell.messageBox({
      type: type ?? 'question',
      title: title ?? this.text('confirm_close_title'),
      message: message ?? this.text('confirm_close_message'),
      buttons: buttons ?? [this.text('confirm_close_button_quit'), this.text('confirm_close_button_wait')],
    });
    this.isAskingToClose = false;
    if (answer !== 0) return;
    this.confirmBeforeCloseOptions = undefined;
    this.parts.server.link.send(this.mainWindow.id, 'main-confirm-before-close');
  }

  beginSafeShutdown(): void {
    if (this.isReadyToExit || this.isShuttingDown) return;
    this.isShuttingDown = true;
    this.log('shutdown: begin safe shutdown sequence');
    this.signOfLife.stop();
    this.silence?.abort();
    this.subWindows.closeAllSubWindows();
    if (!this.mainWindow.hasPage) {
      this.log('shutdown: no main window webContents, finishing immediately');
      this.finishShutdown();
      return;
    }
    this.mainWindow.hide();
    this.closingScreen = new ClosingScreen(this.parts, () => this.forceQuit(), this.language());
    this.closingScreen.init();
    this.parts.server.link.send(this.mainWindow.id, 'app-before-quit');
  }

  databaseClosed(answer: unknown): void {
    if (!this.isShuttingDown || this.isReadyToExit) return;
    this.log('shutdown: renderer confirmed database closed', answer);
    this.finishShutdown();
  }

  finishShutdown(): void {
    if (this.isReadyToExit) return;
    this.isReadyToExit = true;
    this.log('shutdown: finalizing, exiting app');
    void this.closingScreen?.destroy();
    this.closingScreen = undefined;
    void this.mainWindow.destroy();
    void this.parts.exit();
  }

  /** A page that hangs never hears of the close button, so the way out is offered without being asked for. */
  private async offerForcedQuit(): Promise<void> {
    this.silence = new AbortController();
    const answer = await this.parts.shell.messageBox(
      {
        type: 'warning',
        title: this.text('force_quit_title'),
        message: this.text('not_answering_message'),
        detail: this.text('force_quit_detail'),
        buttons: [this.text('force_quit_button_quit'), this.text('force_quit_button_wait')],
        defaultId: 1,
        cancelId: 1,
      },
      this.silence.signal,
    );
    this.silence = undefined;
    if (answer === 0) this.forceQuit();
    else if (!this.isShuttingDown) this.signOfLife.start();
  }

  private forceQuit(): void {
    this.log('shutdown: user forced quit from closing screen (risk accepted)');
    this.finishShutdown();
  }

  private text(key: TextKey): string {
    return t(this.language(), key);
  }

  private log(...values: unknown[]): void {
    this.parts.logger.log(...values);
  }
}
