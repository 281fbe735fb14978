import type { HostToPage } from '../../contracts/channels';
import type { Releases } from './releases';

export type UpdaterEvent = HostToPage['app-updater'];

export interface AutoUpdaterParts {
  /** Without them nothing is ever offered. */
  releases: Releases | undefined;
  /** To the main page, when there is one. */
  send(event: UpdaterEvent): void;
  /** Ends the program through the safe shutdown, to be started again. */
  quitAndInstall(): void;
  log(message: string): void;
}

const TIMEOUT = 1_800_000;

/** Looks for updates and tells the main page. It downloads only when it is asked to. */
export class AutoUpdater {
  private timer: NodeJS.Timeout | undefined;
  private isChecking = false;
  /** Stays set once the release is in place: the program is ending. */
  private isDownloading = false;
  private readonly closing = new AbortController();

  constructor(private readonly parts: AutoUpdaterParts) {}

  startCheckForUpdates(): void {
    this.timer ??= setInterval(() => void this.checkForUpdates(), TIMEOUT);
  }

  stopCheckForUpdates(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  /** A download that is under way is given up. */
  close(): void {
    this.stopCheckForUpdates();
    this.closing.abort();
  }

  async checkForUpdates(): Promise<void> {
    if (this.isChecking || this.isDownloading) return;
    this.isChecking = true;
    this.parts.send({ action: 'checking-for-update', message: 'Checking for update...' });
    const outcome = await this.check().catch((error: unknown) => this.failure(error));
    this.isChecking = false;
    // An offer or an error would now be laid over the download's progress.
    if (!this.isDownloading) this.parts.send(outcome);
  }

  async downloadUpdate(): Promise<void> {
    if (this.isDownloading) return;
    this.isDownloading = true;
    const { releases, send, log } = this.parts;
    const { signal } = this.closing;
    try {
      // The offer may be an hour old, and its release withdrawn since.
      const release = await releases?.available(signal);
      if (!releases || !release) throw new Error('Update not available.');
      await releases.install(release, message => send({ action: 'download-progress', message }), signal);
      log(`update: ${release.version} is installed`);
    } catch (error) {
      this.isDownloading = false;
      return send(this.failure(error));
    }
    send({ action: 'update-downloaded', message: 'Update downloaded' });
    this.parts.quitAndInstall();
  }

  private async check(): Promise<UpdaterEvent> {
    const release = await this.parts.releases?.available(this.closing.signal);
    if (!release) return { action: 'update-not-available', message: 'Update not available.' };
    this.parts.log(`update: ${release.version} is available`);
    return { action: 'update-available', message: release.version };
  }

  private failure(error: unknown): UpdaterEvent {
    const message = error instanceof Error ? error.message : String(error);
    this.parts.log(`update: ${message}`);
    return { action: 'error', message };
  }
}
