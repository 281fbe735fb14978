/*
 * Finds the price for each picked line once the rules have said where it comes from. Lines priced
 * by the shop or by the product's cost are looked up together, one request for each source; the
 * others carry their price already.
 */
import { Injectable, inject } from '@angular/core';
import { toNumber } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { AppServices } from '../../platform/host';
import { InventoryServices, ShopPrices } from '../../services/products';
import type { PickedLine } from '../picker';
import { priceSource } from './line-rules';

const idsOf = (lines: readonly PickedLine[]): string[] => lines.flatMap(({ _id }) => _id ?? []);

/**
 * Stands in for a failed lookup with an empty list, so the other source still counts and the
 * picked goods still reach the form.
 */
function unread(error: unknown): never[] {
  Logger.warn("products of a document's lines not read", error);
  return [];
}

/** What the lines of one form need from the catalogue. */
@Injectable()
export class LineGoods {
  private readonly app = inject(AppServices);
  private readonly products = inject(InventoryServices);
  private readonly shopPrices = inject(ShopPrices);

  /** The picked lines at their prices for this kind of document. A price that can't be read is 0. */
  async priced(kind: string, picked: readonly PickedLine[]): Promise<PickedLine[]> {
    const [forSale, atCost] = ['shop', 'productCost'].map(from =>
      picked.filter(line => priceSource(kind, line) === from),
    );
    // The shop's prices are matched by position, so they have to come back in the order of
    // forSale. Products are matched by _id and then by the name of the unit.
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
      // A negative price is raised to 0.
      return { ...line, pricePerUnit: Math.max(0, toNumber(offers[priceSource(kind, line)])) };
    });
  }
}
