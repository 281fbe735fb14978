export type Stage = 'online' | 'offline';

/** Whether the window may count on the cloud; callers test for "online" before every call that needs it. */
export class AppStage {
  private current: Stage | undefined;
  private forcedOffline = false;

  get stage(): Stage | undefined {
    return this.forcedOffline ? 'offline' : this.current;
  }

  changeStage(stage: Stage): void {
    this.current = stage;
  }

  offlineMode(force?: boolean): void {
    this.forcedOffline = force !== false;
  }
}
