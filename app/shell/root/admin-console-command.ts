import { Injectable, inject } from '@angular/core';
import { LocalDatabase } from '../../core/database';
import { CloudDatabase } from '../../core/cloud';

/** For a technician at the developer console: `admin.clearLocalSyncTimestamp('items')`. */
@Injectable({ providedIn: 'root' })
export class AdminConsoleCommand {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);

  install(): void {
    const admin = { clearLocalSyncTimestamp: (collection?: string) => this.clearLocalSyncTimestamp(collection) };
    Object.assign(globalThis, { admin });
  }

  /** The next start pulls everything of the collection that changed since the first of last month. */
  async clearLocalSyncTimestamp(collection?: string): Promise<void> {
    if (!collection || !(await this.dbCloud.getDatabaseSyncStatus())?.[collection]) return;
    const now = new Date();
    const stamp = new Date(now.getFullYear(), now.getMonth() - 1, 1).toISOString();
    await this.db.updateAppCollection(collection, stamp);
  }
}
