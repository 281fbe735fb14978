import { Injectable, inject } from '@angular/core';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { DeviceInfo } from '../../core/attachments';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { statusOf } from '../../services/shared';
import type { PrintConfigs, PrintKind } from './print-config';

type Stored<Kind extends PrintKind> = PrintConfigs[Kind] & { _id?: string; _rev?: string; uuid?: string };

/**
 * The print settings: one document for each branch and kind of printout, and a copy of it for each device. A device
 * that has a copy reads nothing else, since its printers are its own.
 */
@Injectable({ providedIn: 'root' })
export class PrintSettings {
  private readonly db = inject(LocalDatabase);
  private configQueue: Promise<unknown> = Promise.resolve();

  /** Never fails: what nobody has saved, or what can't be read, is the empty record. */
  async getConfig<Kind extends PrintKind>(kind: Kind, branchId = ''): Promise<PrintConfigs[Kind]> {
    const own = await this.getDeviceConfig(kind, branchId);
    if (own) return own;
    const shared = await this.readOrNothing<Kind>(branchDocument(kind, branchId));
    if (!shared) return {};
    await this.updateDeviceConfig(kind, branchId, {}).catch((error: unknown) =>
      Logger.warn('print settings not copied to this device', kind, error),
    );
    return shared;
  }

  getDeviceConfig<Kind extends PrintKind>(kind: Kind, branchId = ''): Promise<Stored<Kind> | undefined> {
    return this.readOrNothing(deviceDocument(kind, branchId));
  }

  /** Sets the given fields for the branch and for this device: both, or neither and a rejection. */
  updateConfig<Kind extends PrintKind>(kind: Kind, branchId: string, data: PrintConfigs[Kind]) {
    return this.inTurn(() => this.writeConfig(kind, branchId, data));
  }

  /** Sets the given fields for this device alone. */
  updateDeviceConfig<Kind extends PrintKind>(kind: Kind, branchId: string, data: PrintConfigs[Kind]) {
    return this.inTurn(async () => {
      const shared = await this.read<Kind>(branchDocument(kind, branchId));
      return this.db.add('print', await this.deviceCopy(kind, branchId, shared, data));
    });
  }

  private async writeConfig<Kind extends PrintKind>(
    kind: Kind,
    branchId: string,
    data: PrintConfigs[Kind],
  ): Promise<PrintConfigs[Kind]> {
    const _id = branchDocument(kind, branchId);
    const shared = await this.read<Kind>(_id);
    const merged = { ...shared, ...settingsOf(data), _id };
    await this.db.commit([merged, await this.deviceCopy(kind, branchId, shared, data)]);
    return merged as Stored<Kind>;
  }

  /** A device's first copy starts from the branch's settings: with the changed fields alone it would hide the printer. */
  private async deviceCopy(kind: PrintKind, branchId: string, shared: object | undefined, data: object) {
    const _id = deviceDocument(kind, branchId);
    const start = (await this.read(_id)) ?? settingsOf(shared);
    return { ...start, ...settingsOf(data), _id, uuid: DeviceInfo.uuid };
  }

  /** Each write reads the revision that the one before it has left, however that one ended. */
  private inTurn<Result>(write: () => Promise<Result>): Promise<Result> {
    const result = this.configQueue.then(write);
    this.configQueue = result.catch((error: unknown) => Logger.error('print settings not saved', error));
    return result;
  }

  private async read<Kind extends PrintKind>(id: string): Promise<Stored<Kind> | undefined> {
    try {
      return await this.db.one<Stored<Kind>>(id);
    } catch (error) {
      if (statusOf(error) === 404) return undefined;
      throw error;
    }
  }

  private readOrNothing<Kind extends PrintKind>(id: string): Promise<Stored<Kind> | undefined> {
    return this.read<Kind>(id).catch((error: unknown) => {
      Logger.warn('print settings not read', id, error);
      return undefined;
    });
  }
}

const branchDocument = (kind: PrintKind, branchId: string) => `print:${branchId || MAIN_BRANCH}:${kind}`;
const deviceDocument = (kind: PrintKind, branchId: string) =>
  `print:${DeviceInfo.uuid}:${branchId || MAIN_BRANCH}:${kind}`;

/** Without what belongs to one stored document: id, revision, stamps and device. */
function settingsOf(config: object | undefined): Record<string, unknown> {
  return Object.fromEntries(Object.entries(config ?? {}).filter(([name]) => !/^[_$]|^uuid$/.test(name)));
}
