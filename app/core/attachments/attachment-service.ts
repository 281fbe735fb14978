/*
 * Finds a record's file, looking in the local database first and in the cloud second, and turns it
 * into a text that an image can show. `loadAttachment` goes through the records one at a time and
 * fills the caller's map, asking `getAttachment` for each. That one gets an address from the
 * cloud, has the file stored locally and reads it back, so that the next request can be answered
 * without the cloud. One record's failed fetch leaves the others to go on.
 */
import { inject, Injectable } from '@angular/core';
import { CloudDatabase, type CloudDatabaseApi } from '../cloud';
import { base64Of, LocalDatabase } from '../database';
import { ErrorReporter, Logger } from '../logger';
import { PLACEHOLDER_PICTURE } from '../records';
import type { PictureMap } from './holders';

/** A record with a picture. Its file in the cloud is named by collection, key (`docId`) and attachment name. */
export interface PicturedRecord {
  _id: string;
  _rev?: string;
  docId?: string;
  baseModelName?: string;
  getBaseModelName?: string;
}

/** The stored bytes, an address when the file couldn't be kept here, or the empty text when there is none. */
export type FoundAttachment = Blob | Uint8Array<ArrayBuffer> | string;

@Injectable({ providedIn: 'root' })
export class AttachmentService {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud: CloudDatabaseApi = inject(CloudDatabase);

  async getAttachment(
    record: PicturedRecord,
    name: string,
    contentType: string,
    fetch = true,
  ): Promise<FoundAttachment | undefined> {
    // Without a local database the cloud isn't asked either, even when `fetch` is true.
    if (!this.db.instance) return '';
    const local = await this.db.getAttachment(record._id, name).catch(() => undefined);
    // An empty file of type text/plain or image/jpeg is a final answer and spares the cloud a
    // question. An empty image/png falls through to the fetch.
    if (local && (local.size || isEmptyAnswer(local))) return local;
    if (!fetch) return '';

    const collection = record.baseModelName ?? record.getBaseModelName;
    const key = record.docId;
    if (!collection || !key || !name) {
      Logger.warn('required attributes', collection, key, name);
      return '';
    }
    const address = await this.ask(record._id, collection, key, name);
    if (!address) return '';
    // A failed store is already handled inside, so what is caught here is a failure to read the
    // stored file back.
    return this.storeThenGetAttachment(record._id, name, record._rev, contentType, address).catch((error: unknown) => {
      report('[118.002]', error, { attachmentId: record._id });
      return undefined;
    });
  }

  async storeThenGetAttachment(
    id: string,
    name: string,
    rev: string | undefined,
    contentType: string,
    address: string,
  ): Promise<FoundAttachment> {
    const stored = await this.dbCloud.storeAttachment(id, name, rev, address, contentType).catch((error: unknown) => {
      report('[118.004]', error, { attachmentId: id });
      return { ok: false };
    });
    // The cloud address stands in for a file that couldn't be stored; `address` later passes it on
    // unchanged.
    return stored.ok ? this.db.getAttachment(id, name) : address;
  }

  /**
   * Null covers a missing file and a broken line alike. Unlike `ask`, this marks nothing in the
   * local database.
   */
  async getDownloadURL(collection: string, key: string, name: string): Promise<string | null> {
    try {
      return await this.dbCloud.downloadStorage(collection, key, name);
    } catch (error) {
      report('[118.005]', error, { baseModelType: collection, docId: key });
      return null;
    }
  }

  async loadAttachment(
    map: PictureMap,
    name: string,
    contentType: string,
    records: PicturedRecord[],
    options: { placeholderPicture?: string; type?: 'base64' } = {},
    fetch = true,
  ): Promise<PictureMap> {
    for (const record of records) {
      if (!record._id || record._id in map) continue;
      // Set before the first wait, so that the check above also holds for a second call on the
      // same map while this one is loading. An id stays skipped until it is removed from the map,
      // even when its text is empty.
      map[record._id] = PLACEHOLDER_PICTURE;
      const found = await this.getAttachment(record, name, contentType, fetch).catch((error: unknown) => {
        report('[118.006]', error, { modelId: record._id });
        return '';
      });
      map[record._id] = await this.address(record._id, found ?? '', contentType, options);
    }
    return map;
  }

  /** The file's address in the cloud. That there is none is remembered only when the storage itself says so. */
  private async ask(id: string, collection: string, key: string, name: string): Promise<string> {
    try {
      return await this.dbCloud.downloadStorage(collection, key, name);
    } catch (error) {
      const { code } = error as { code?: unknown };
      // Other failures return without a mark, so a later call asks the cloud again.
      if (code !== 'storage/object-not-found') {
        // A line that has gone is no fault.
        if (code !== 'unavailable') report('[118.001]', error, { baseModelType: collection, docId: key });
        return '';
      }
    }
    await this.db.instance?.markNoFile(id, name).catch((error: unknown) => {
      report('[118.003]', error, { attachmentId: id });
    });
    return '';
  }

  private async address(
    id: string,
    found: FoundAttachment,
    contentType: string,
    { type, placeholderPicture }: { placeholderPicture?: string; type?: 'base64' },
  ): Promise<string> {
    if (typeof found === 'string' && found) return found;
    // Bare bytes carry no type, so they get the caller's; a blob keeps its own.
    const file = found instanceof Uint8Array ? new Blob([found], { type: contentType }) : found;
    // For base64 an empty file gives the empty text even if a placeholder was passed.
    if (typeof file === 'string' || !file.size) return type === 'base64' ? '' : (placeholderPicture ?? '');
    // Each call makes a new address, which keeps the file in memory until it is revoked or the
    // document is unloaded.
    if (type !== 'base64') return URL.createObjectURL(file);
    try {
      return `data:${file.type || contentType};base64,${await base64Of(file)}`;
    } catch (error) {
      report('[118.007]', error, { modelId: id });
      return '';
    }
  }
}

/** An empty file of these types says that the record has no picture. */
function isEmptyAnswer(file: Blob): boolean {
  // The size isn't checked here: the caller asks only after finding it to be 0.
  return file.type === 'text/plain' || file.type === 'image/jpeg';
}

/**
 * The context is spread last, so a `code` or `error` key in it would replace the real one.
 */
function report(code: string, error: unknown, context: Record<string, string>): void {
  Logger.error(code, error);
  ErrorReporter.report({ code, error, ...context });
}
