/*
 * Builds plain database records for tests: a product with its units, one price record per unit and
 * customer type, one stock record per lot, and a promotion whose dates run from 2020 to 2099. The
 * records refer to each other by ids built from the same key and unit names, and all belong to one
 * branch. Nothing is stored here; the caller writes the returned records to a till.
 */
import type { UnitRecord } from '../../contracts/rules';

const BRANCH = { _id: 'contacts:profile', branchId: 'contacts:profile' };

export interface ShelfUnit extends UnitRecord {
  name: string;
  /** By customer type. */
  sold: Record<string, number>;
  lots?: object[];
}

/** The records of a product: itself, and the prices and lots of its units at the main branch. */
export function shelfProduct(key: string, name: string, shelfUnits: ShelfUnit[]) {
  const itemId = `items:${key}`;
  const ids = (unitName: string) => ({ itemId, unitId: `item_units:${itemId}:${unitName}`, unitName, branch: BRANCH });
  // The unit is spread last, so its own fields win over the default contains of 1. Prices and lots
  // are taken out because they become records of their own.
  const units = shelfUnits.map(({ sold, lots, ...unit }) => ({ _id: ids(unit.name).unitId, contains: 1, ...unit }));
  // A unit without a barcode adds nothing to the list, rather than an undefined entry.
  const barcodes = units.flatMap(({ barcode }) => barcode ?? []);
  return [
    { _id: itemId, type: 'item', name, displayName: name, status: 'public', itemType: 'medicine', units, barcodes },
    ...shelfUnits.flatMap(({ name, sold, lots = [] }) => [
      ...Object.entries(sold).map(([customerType, pricePerUnit]) => ({
        ...{ _id: `item_prices:${itemId}:${name}:${customerType}`, type: 'item_price' },
        ...{ ...ids(name), customerType, pricePerUnit },
      })),
      ...lots.map((lot, orderIndex) => ({
        ...{
          _id: `inventory_stocks:${itemId}:${BRANCH._id}:${ids(name).unitId}:${orderIndex}`,
          type: 'inventory_stock',
        },
        ...{ ...ids(name), orderIndex, date: '2026-01-05T05:00:00.000Z', _deleted: false, ...lot },
      })),
    ]),
  ];
}

/** A promotion that runs whenever the test does. */
export const runningPromotion = (key: string, fields: object) => ({
  _id: `promotions:2099-12-31T00:00:00.000Z:2020-01-01T00:00:00.000Z:${key}`,
  ...{ type: 'promotion', branchId: BRANCH._id, status: 'active' },
  ...{ startDate: '2020-01-01T00:00:00.000Z', endDate: '2099-12-31T00:00:00.000Z', ...fields },
});
