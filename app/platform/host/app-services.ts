/*
 * Gives the pages of a window their settings, their questions to the host and the signed-in user
 * and branch. A setting lives in two documents, one for the shop and one for each device that has
 * used it; reads prefer the device's, while updates write the shop's first and then the device's.
 * Questions to the host go through HostRequests, which exists only when the bridge has a channel.
 * Without a channel the listing methods return empty lists, while printing and opening the drawer
 * reject.
 */
import { Injectable, InjectionToken, inject, signal } from '@angular/core';
import { Subject } from 'rxjs';
import type { ConfirmBeforeCloseOptions, PrinterEntry, SerialPortEntry } from '../../../contracts/channels';
import { DeviceInfo } from '../../core/attachments';
import type { LocalDatabaseApi } from '../../core/database/local-database-api';
import { ErrorReporter, Logger } from '../../core/logger';
import { AppStage } from './app-stage';
import { DesktopBridge } from './desktop-bridge';
import { HostRequests } from './host-requests';
import { embedPictures } from './printed-pictures';

/** The account's documents, which hold the settings. The root module provides the local database here. */
export const SETTINGS_DATABASE = new InjectionToken<Pick<LocalDatabaseApi, 'one' | 'add'>>('SETTINGS_DATABASE');

export interface StaffUser {
  _id: string;
  name?: string;
  role?: string;
  [field: string]: unknown;
}

export interface Branch {
  _id: string;
  branchId?: string;
  name?: string;
  branchName?: string;
  [field: string]: unknown;
}

export type Settings = Record<string, unknown>;

/**
 * The owner for callers that give null or undefined; an empty string is kept as an owner of its
 * own.
 */
const MAIN_BRANCH = 'contacts:profile';

// The host answers every job within two minutes, also one that waits for its turn.
const PRINT_TIME_LIMIT = 130_000;
/**
 * Counted from the moment a question is sent, not while it waits for its turn. A printer list
 * asked for behind one print can therefore take up to 130 + 15 = 145 seconds.
 */
const DEVICE_TIME_LIMIT = 15_000;

/** What every page of a window shares: device-aware settings, requests to the host, who works here now. */
@Injectable({ providedIn: 'root' })
export class AppServices {
  readonly appStage = new AppStage();
  /** Carries true each time the database has been brought up to date. */
  readonly syncSubject = new Subject<boolean>();

  sharedWindowsData: unknown = {};
  /** Lets every navigation through without the question about unsaved work. */
  forceDeactivate = false;
  /** A notice handed from one page to the next. */
  notificationMessage = '';
  /** The name of the page, dialog or popover that owns the keyboard. */
  view: string | undefined;
  sharedObject: Record<string, unknown> | undefined;
  isCashDrawerOpening: boolean | undefined;
  deviceId: { uuid?: string } | undefined;
  info: unknown;
  isTablet: boolean | undefined;
  appVersion: string | undefined;

  private readonly bridge = inject(DesktopBridge);
  /**
   * Null where no database is provided: reads then find nothing and writes throw.
   */
  private readonly database = inject(SETTINGS_DATABASE, { optional: true });
  /**
   * Null outside the host; `askable` turns that into an error for the methods that cannot do
   * without it.
   */
  private readonly requests = this.bridge.hostChannel && new HostRequests(this.bridge.hostChannel);
  /**
   * The signals stay private behind getters, so a template or effect that reads a getter follows
   * later changes, and changes go through the setters.
   */
  private readonly currentUser = signal<StaffUser | undefined>(undefined);
  private readonly currentSpinnerText = signal<string | undefined>(undefined);
  private readonly currentBranch = signal<Branch | undefined>(undefined);
  private confirmsClose = false;

  get user(): StaffUser | undefined {
    return this.currentUser();
  }

  /** What the busy sign says in place of its usual words. */
  get spinnerText(): string | undefined {
    return this.currentSpinnerText();
  }

  set spinnerText(text: string | undefined) {
    this.currentSpinnerText.set(text);
  }

  get branch(): Branch | undefined {
    return this.currentBranch();
  }

  get isConfirm(): boolean {
    return this.confirmsClose;
  }

  setUser(user: StaffUser | undefined): void {
    this.currentUser.set(user);
  }

  setBranch(branch: Branch | undefined): void {
    this.currentBranch.set(branch);
  }

  setUserAndBranch(user: StaffUser | undefined, branch: Branch | undefined): void {
    this.setUser(user);
    this.setBranch(branch);
  }

  /** This device's copy of the settings; a device without one starts from the shop's. */
  async getConfig(key: string, owner?: string | null): Promise<Settings> {
    const ownerId = owner ?? MAIN_BRANCH;
    const own = await this.getDeviceConfig(key, ownerId);
    // A document counts as found only with an `_id`. The device's copy is returned as it stands,
    // without filling gaps from the shop's.
    if (own?.['_id']) return own;
    const shared = await this.read(shopCopy(ownerId, key));
    if (!shared?.['_id']) return {};
    // The copy is made without the shop's `_id` and `_rev`, which belong to another document. If
    // saving it fails, that is only logged: the caller still gets the shop's values, and the next
    // call tries again.
    await this.updateDeviceConfig(key, ownerId, body(shared));
    return shared;
  }

  /** Rejects unless this device will read the new values. */
  async updateConfig(key: string, owner: string | null | undefined, value: Settings): Promise<Settings> {
    const ownerId = owner ?? MAIN_BRANCH;
    const id = shopCopy(ownerId, key);
    const stored = await this.read(id);
    // New values win field by field: stored { app: 'en-US', label: 'th-TH' } with { app: 'th-TH' }
    // gives th-TH for both.
    const merged = { ...body(stored), ...value };
    await this.write(id, stored, merged);
    // The device gets only the values passed in, so fields in which it differs from the shop
    // survive. `updateDeviceConfig` reports failure by returning undefined, which must become a
    // rejection here; the shop's document has been written by then.
    if (!(await this.updateDeviceConfig(key, ownerId, value))) throw new Error('The device settings were not saved.');
    // The next start formats numbers and dates by it before any database is open.
    if (key === 'language') localStorage.setItem('app_config_language', String(value['app'] ?? 'th-TH'));
    return merged;
  }

  getDeviceConfig(key: string, owner: string): Promise<Settings | undefined> {
    return this.read(deviceCopy(owner, key));
  }

  async updateDeviceConfig(
    key: string,
    owner: string,
    value: Settings,
  ): Promise<{ id: string; rev: string } | undefined> {
    // Worked out before the `try`, so that the log can name the document.
    const id = deviceCopy(owner, key);
    try {
      const stored = await this.read(id);
      // The `await` keeps a failed write inside this `try`; a bare return would let the rejection
      // pass the `catch`. The uuid comes last, so neither stored nor given values can replace it.
      return await this.write(id, stored, { ...body(stored), ...value, uuid: DeviceInfo.uuid });
    } catch (error) {
      Logger.error('The device settings could not be saved', id, error);
      return undefined;
    }
  }

  /** Prints without a dialog; rejects with the host's reason. */
  async print(
    data: string,
    printerName: string,
    type: string,
    fileName: string,
    orientation: string,
    size: { width: number; height: number },
    silent?: boolean,
    copies?: number,
  ): Promise<unknown> {
    // Checked first, so that a page outside the host is refused before any pictures are embedded.
    const requests = this.askable();
    const printable = type === 'html' ? await embedPictures(data) : data;
    // Both outcomes are listed because an unlisted action is ignored: without `print-error`, a
    // failed job would hold the printer channel until the time limit.
    const answer = await requests.ask(
      'app-printer',
      ['printed', 'print-error'],
      'app-print',
      { action: 'to-print', data: printable, printerName, type, orientation, silent, ...size, fileName, copies },
      PRINT_TIME_LIMIT,
    );
    // What is thrown is the host's message itself, not an Error, or an empty object if it sent
    // none.
    if (answer.action === 'print-error') throw answer.message ?? {};
    return answer.message ?? {};
  }

  /**
   * An empty list can also mean that there is no host or that it did not answer in time; callers
   * cannot tell these apart.
   */
  async getPrinters(): Promise<PrinterEntry[]> {
    if (!this.requests) return [];
    try {
      const ask = this.requests.ask('app-printer', ['got-printers'], 'app-get-printers', undefined, DEVICE_TIME_LIMIT);
      // Awaited inside the `try`, so that a timeout ends as an empty list.
      return (await ask).message;
    } catch (error) {
      Logger.warn('The printers could not be listed', error);
      return [];
    }
  }

  async getPortList(): Promise<SerialPortEntry[]> {
    if (!this.requests) return [];
    try {
      const ask = this.requests.ask('app-port', ['got', 'error'], 'app-port', { action: 'get' }, DEVICE_TIME_LIMIT);
      const answer = await ask;
      // The host's `error` is accepted as an answer, which ends the wait at once instead of after
      // 15 seconds.
      return answer.action === 'got' ? answer.message : [];
    } catch (error) {
      Logger.warn('The serial ports could not be listed', error);
      return [];
    }
  }

  async openCashDrawer(portName: string, byUSB: boolean, command: string): Promise<unknown> {
    const answer = await this.askable().ask(
      'app-cash-drawer',
      ['opened', 'error'],
      'app-cash-drawer',
      { action: 'open', portName, byUSB, command },
      DEVICE_TIME_LIMIT,
    );
    if (answer.action === 'opened') return answer.message ?? {};
    // Only an answered `error` gets this far; a timeout has already rejected at the `await` above.
    Logger.error('The cash drawer did not open', answer);
    const error = new Error('openCashDrawer failed');
    ErrorReporter.report({ code: '[120.001]', error, portName, byUSB, message: answer.message });
    throw answer.message ?? {};
  }

  setConfirmToClose(flag?: boolean, options?: ConfirmBeforeCloseOptions): void {
    // Only an explicit false lifts the question; calling without a flag turns it on.
    this.confirmsClose = flag !== false;
    this.bridge.hostChannel?.send('main-confirm-before-close', { isConfirmBeforeClose: flag !== false, options });
  }

  setSyncStatus(): void {
    localStorage.setItem('syncStatus', new Date().toISOString());
  }

  /**
   * Empty both when no time was ever stored and after a reset.
   */
  getSyncStatus(): string {
    return localStorage.getItem('syncStatus') ?? '';
  }

  resetSyncStatus(): void {
    localStorage.setItem('syncStatus', '');
  }

  syncFinished(): void {
    this.resetSyncStatus();
    this.setConfirmToClose(false);
    // Sent last: subscribers run synchronously and find the status cleared and the close question
    // lifted.
    this.syncSubject.next(true);
  }

  log(message: unknown): void {
    this.bridge.hostChannel?.send('app-log', { action: 'log', message });
  }

  private async read(id: string): Promise<Settings | undefined> {
    try {
      return await this.database?.one<Settings>(id);
    } catch {
      // A missing document is the ordinary case: nobody has changed this setting yet.
      return undefined;
    }
  }

  /**
   * `stored` must be what was just read under the same id, as its `_rev` names the revision being
   * replaced. Both `_id` and `_rev` are set after the values, so they win over fields of the same
   * name; a new document gets no `_rev` at all.
   */
  private async write(id: string, stored: Settings | undefined, value: Settings): Promise<{ id: string; rev: string }> {
    if (!this.database) throw new Error('No account is open.');
    const revision = stored?.['_rev'] as string | undefined;
    return this.database.add('app_config', { ...value, _id: id, ...(revision && { _rev: revision }) });
  }

  private askable(): HostRequests {
    if (!this.requests) throw new Error('This page runs outside the program.');
    return this.requests;
  }
}

/**
 * For owner `contacts:profile` and key `paper`, till-1 has
 * `app_config:till-1:contacts:profile:paper` and the shop `app_config:contacts:profile:paper`. The
 * uuid is read at each call.
 */
const deviceCopy = (owner: string, key: string) => `app_config:${DeviceInfo.uuid}:${owner}:${key}`;
const shopCopy = (owner: string, key: string) => `app_config:${owner}:${key}`;

/**
 * Leaves the fields that may be stored under another id; no document gives an empty object.
 */
function body(document: Settings | undefined): Settings {
  const { _id, _rev, ...fields } = document ?? {};
  return fields;
}
