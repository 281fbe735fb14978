/*
 * Shows a small page while the program shuts down and offers a forced quit to a user who tries to
 * close it. The window's closing and closed events both lead to the question in ask, and only the
 * answer to quit reaches forceQuit. The window field doubles as the sign that the screen is up:
 * before init has set it and after destroy has emptied it, nothing is asked.
 */
import { randomUUID } from 'node:crypto';
import { t, type LangCode, type TextKey } from '../i18n';
import { documentPage } from '../shell/document-page';
import type { ShellWindow } from '../shell';
import type { Desk } from './web-window';

const WIDTH = 380;
const HEIGHT = 220;

const STYLE = `
  body { display: flex; flex-direction: column; align-items: center; justify-content: center; height: 100%;
    padding: 12px; text-align: center; font-size: 15px; }
  i { width: 36px; height: 36px; margin-bottom: 14px; border: 4px solid #d5dce5; border-top-color: #0b7285;
    border-radius: 50%; animation: turn 1s linear infinite; }
  p { margin: 0; }
  small { margin-top: 10px; color: #5b687d; font-size: 12px; }
  @keyframes turn { to { transform: rotate(1turn); } }
`;

/** Stays on the screen while the program saves; its close button is the way out when that never ends. */
export class ClosingScreen {
  private window: ShellWindow | undefined;
  private isAsking = false;

  constructor(
    private readonly desk: Desk,
    private readonly forceQuit: () => void,
    private readonly language: LangCode,
  ) {}

  init(): void {
    const { shell, server } = this.desk;
    if (!shell.hasWindows) return;
    const text = (key: TextKey) => t(this.language, key);
    const body = `<i></i><p>${text('closing_line1')}</p><p>${text('closing_line2')}</p><small>${text('closing_hint')}</small>`;
    const address = server.publish(`closing-${randomUUID()}`, documentPage(text('closing_title'), STYLE, body));
    this.window = shell.open(address, { closing: () => void this.ask(), closed: () => void this.ask() });
    void this.window.center(WIDTH, HEIGHT);
  }

  async destroy(): Promise<void> {
    const { window } = this;
    // Emptied before the window goes, so a closed event raised by its end finds no window in ask
    // and puts no question.
    this.window = undefined;
    await window?.destroy();
  }

  private async ask(): Promise<void> {
    // Closing and closed can both arrive for one window; the flag keeps a second question from
    // opening over the first.
    if (!this.window || this.isAsking) return;
    this.isAsking = true;
    const answer = await this.desk.shell.messageBox({
      type: 'warning',
      title: t(this.language, 'force_quit_title'),
      message: t(this.language, 'force_quit_message'),
      detail: t(this.language, 'force_quit_detail'),
      buttons: [t(this.language, 'force_quit_button_quit'), t(this.language, 'force_quit_button_wait')],
      defaultId: 1,
      cancelId: 1,
    });
    this.isAsking = false;
    // Answers are button positions: 0 quits, 1 waits. Cancelling counts as 1 too.
    if (answer === 0) this.forceQuit();
  }
}
