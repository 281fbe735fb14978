import { signal } from '@angular/core';

export type Stage = 'online' | 'offline';

/** Whether the window may count on the cloud; callers test for "online" before every call that needs it. */
export class AppStage {
  // Signals: whatever shows the stage follows it.
  private readonly current = signal<Stage | undefined>(undefined);
  private readonly forcedOffline = signal(false);

  get stage(): Stage | undefined {
    return this.forcedOffline() ? 'offline' : this.current();
  }

  changeStage(stage: Stage): void {
    this.current.set(stage);
  }

  offlineMode(force?: boolean): void {
    this.forcedOffline.set(force !== false);
  }
}
