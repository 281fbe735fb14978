/*
 * Fetches product pictures for table lines and publishes each address as soon as it is found, one
 * product after another. Failures are logged and leave the line without a picture, and loading
 * stops once the owning component is destroyed.
 */
import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { keyOf } from '../../../contracts/rules';
import { PictureCache } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { PLACEHOLDER_PICTURE } from '../../core/records';
import { AppServices } from '../../platform/host';
import { InventoryServices } from '../../services/products';

function unread(error: unknown): never[] {
  Logger.warn('pictures not loaded', error);
  return [];
}

/** The pictures of the products in one table of lines, for as long as that is there. */
@Injectable()
export class LinePictures {
  /** By product. */
  readonly addresses = signal<Record<string, string | undefined>>({});

  private readonly app = inject(AppServices);
  private readonly owner = inject(DestroyRef);
  private readonly products = inject(InventoryServices);
  private readonly asked = new Set<string>();

  /** Never fails: a line does without its picture. */
  async load(lines: readonly { _id?: string }[]): Promise<void> {
    // `add` returns the set, which is truthy, so the filter also records each id it lets through:
    // a, a, b gives a, b. Ids are recorded before the read, so later calls skip them even if it
    // failed.
    const ids = lines.flatMap(({ _id }) => _id ?? []).filter(id => !this.asked.has(id) && this.asked.add(id));
    for (const { _id, _rev } of ids.length ? await this.products.getItemRecords(ids).catch(unread) : []) {
      if (this.owner.destroyed) return;
      const product = { _id, _rev, docId: keyOf(_id), baseModelName: 'items' };
      await this.products.loadProductPictures([product], {}, this.app.appStage.stage === 'online').catch(unread);
      const picture = PictureCache.ProductPictures[_id];
      if (picture && picture !== PLACEHOLDER_PICTURE) this.addresses.update(known => ({ ...known, [_id]: picture }));
    }
  }
}
