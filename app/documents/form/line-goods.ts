import { DestroyRef, Injectable, inject, signal } from '@angular/core';
import { keyOf, toNumber } from '../../../contracts/rules';
import { PictureCache } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { PLACEHOLDER_PICTURE } from '../../core/records';
import { AppServices } from '../../platform/host';
import { InventoryServices, ShopPrices } from '../../services/products';
import type { PickedLine } from '../picker';
import { priceSource } from './line-rules';

const idsOf = (lines: readonly PickedLine[]): string[] => lines.flatMap(({ _id }) => _id ?? []);

function unread(error: unknown): never[] {
  Logger.warn("products of a document's lines not read", error);
  return [];
}

/** What the lines of one form need from the catalogue. */
@Injectable()
export class LineGoods {
  readonly pictures = signal<Record<string, string | undefined>>({});

  private readonly app = inject(AppServices);
  private readonly owner = inject(DestroyRef);
  private readonly products = inject(InventoryServices);
  private readonly shopPrices = inject(ShopPrices);
  private readonly pictured = new Set<string>();

  /** The picked lines at their prices for this kind of document. A price that can't be read is 0. */
  async priced(kind: string, picked: readonly PickedLine[]): Promise<PickedLine[]> {
    const [forSale, atCost] = ['shop', 'productCost'].map(from =>
      picked.filter(line => priceSource(kind, line) === from),
    );
    const [prices, products] = await Promise.all([
      this.shopPrices.of(forSale, this.app.branch?._id).catch(unread),
      atCost.length ? this.products.getItemRecords(idsOf(atCost)).catch(unread) : [],
    ]);
    return picked.map(line => {
      const units = products.find(({ _id }) => _id === line._id)?.units;
      const offers = {
        line: line.pricePerUnit,
        unitCost: line.unit?.costPerUnit,
        productCost: units?.find(({ name }) => name === line.unit?.name)?.costPerUnit,
        shop: prices[forSale.indexOf(line)]?.pricePerUnit,
      };
      return { ...line, pricePerUnit: Math.max(0, toNumber(offers[priceSource(kind, line)])) };
    });
  }

  async loadPictures(lines: readonly PickedLine[]): Promise<void> {
    const unknown = idsOf(lines).filter(id => !this.pictured.has(id) && this.pictured.add(id));
    for (const { _id, _rev } of unknown.length ? await this.products.getItemRecords(unknown).catch(unread) : []) {
      if (this.owner.destroyed) return;
      const product = { _id, _rev, docId: keyOf(_id), baseModelName: 'items' };
      await this.products.loadProductPictures([product], {}, this.app.appStage.stage === 'online').catch(unread);
      const picture = PictureCache.ProductPictures[_id];
      if (picture && picture !== PLACEHOLDER_PICTURE) this.pictures.update(known => ({ ...known, [_id]: picture }));
    }
  }
}
