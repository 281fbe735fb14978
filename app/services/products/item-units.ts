/*
 * Adds, changes and deletes the units stored in a product's `units` array. Each operation reads
 * the product afresh, checks the unit against that state and then hands over the new product, the
 * other documents affected and the histories as one edit. A failed check throws before anything is
 * handed over. Prices and lots carry a copy of the unit's name, which is why a rename has to reach
 * them too. The cache of product prices is cleared after the edit.
 */
import { Injectable, inject } from '@angular/core';
import type { CloudWrite } from '../../../contracts/cloud';
import {
  amountOrNull,
  isOfUnit,
  type ItemRecord,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import { ProductPriceCache } from '../../core/attachments';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { promotionsFollowing } from '../promotions';
import { editRecord, failure, recordsOfProducts, reported, requireRecord, timeStamp, type Stored } from '../shared';
import { defaultPrice } from './default-price';
import { ItemHistories } from './item-histories';
import { ItemPrices } from './item-prices';
import { barcodesOf, keywordsOf } from './item-texts';
import type { UnitData } from './records';
import { lotsOfUnit, renamedLot } from './unit-lots';

type Product = { _id?: string };

const LOTS = 'inventory_stocks:';
/**
 * Lots held back by sales are read under their own prefix: a rename covers them, a deletion leaves
 * them alone.
 */
const PENDING_LOTS = 'inventory_stocks:pending:';

/**
 * The fields whose old and new values are given to the history when a unit changes.
 */
const COMPARED = ['barcode', 'contains', 'costPerUnit', 'min', 'name', 'sku', 'shelf', 'rows'];

/** Units of measure, which live inside their product. Its prices, lots and promotions follow them in the same write. */
@Injectable({ providedIn: 'root' })
export class ItemUnits {
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);
  private readonly histories = inject(ItemHistories);
  private readonly prices = inject(ItemPrices);

  async addUnit(item: Product, data: UnitData): Promise<UnitRecord> {
    const now = timeStamp();
    // Made once, outside the edit, so that the unit returned is the very one that was stored.
    const unit = newUnit(item, data, now);
    const edit = editRecord<ItemRecord>(
      this.db,
      () => this.readItem('addUnit', item, data),
      stored => {
        const units = stored.units ?? [];
        // Names are compared exactly: `Box` and `box` count as different units.
        if (units.some(({ name }) => name === data.name))
          throw failure('already_exist_unit_name', 'addUnit', { unit: data, units });
        // Compared as numbers, since a form may send text: `"10"` collides with a stored 10. Two
        // units of the same size are refused.
        if (units.some(({ contains }) => Number(contains) === Number(data.contains)))
          throw failure('already_exist_unit_contains', 'addUnit', { unit: data, units });
        const barcodes = [...(stored.barcodes ?? []), unit.barcode ?? null] as string[];
        return {
          record: { ...stored, units: [...units, unit], barcodes, keywords: keywordsOf(stored.name, barcodes) },
          others: [defaultPrice(stored, unit, data.pricePerUnit, now)],
          cloud: [
            this.histories.entry({
              item,
              unit,
              title: 'เพิ่มหน่วยนับใหม่',
              remark: `หน่วยนับ ${data.name}(ขนาดบรรจุ ${data.contains}/฿${data.pricePerUnit ?? 0})`,
              historyType: 'unit:create',
            }),
          ],
        };
      },
    );
    await reported('[111.005]', { itemId: item._id, unitName: data.name }, edit);
    ProductPriceCache.ClearProductPrices();
    return unit;
  }

  async updateUnit(item: Product, data: UnitData): Promise<UnitData> {
    const edit = editRecord<ItemRecord>(
      this.db,
      () => this.readItem('updateUnit', item, data),
      async stored => {
        const units = stored.units ?? [];
        // The unit itself is passed over by its id, so saving it under its present name is no
        // duplicate.
        if (units.some(({ _id, name }) => _id !== data._id && name === data.name))
          throw failure('already_exist_unit_name', 'updateUnit', { unit: data, units });
        const before = units.find(({ _id }) => _id === data._id);
        if (!before) throw failure('not_found_unit', 'updateUnit', { findUnitIndex: -1, units });
        // Data without a name keeps the stored one, and then the name that prices and lots are
        // compared with is the old one.
        const name = data.name ?? before.name;
        // Prices that bear the right name already aren't written again. When `box` becomes `pack`,
        // a price marked `box` is rewritten and one marked `pack` is left out.
        const renamed = (await this.pricesOf(stored, before)).filter(({ unitName }) => unitName !== name);
        const lots = [
          ...(await this.lotsOf(stored, before, LOTS)),
          ...(await this.lotsOf(stored, before, PENDING_LOTS)),
        ];
        return {
          record: withUnits(
            stored,
            units.map(unit => (unit === before ? { ...unit, ...data } : unit)),
          ),
          others: [
            ...renamed.map(price => ({ ...price, unitName: name })),
            ...lots.filter(({ unitName }) => unitName !== name).map(lot => renamedLot(lot, name)),
            ...(await promotionsFollowing(this.db, this.dbCloud, stored._id, before.name, name)),
          ],
          cloud: [
            this.histories.entry({
              item,
              unit: data,
              title: 'แก้ไขหน่วยนับ',
              remark: `หน่วยนับ ${before.name}`,
              historyType: 'unit:update',
              oldData: before,
              newData: { ...before, ...data },
              keys: COMPARED,
            }),
          ],
        };
      },
    );
    await reported('[111.004]', { itemId: item._id, unitId: data._id }, edit);
    ProductPriceCache.ClearProductPrices();
    // The data as it was passed in, not the merged unit: fields that were left out are missing
    // here too.
    return data;
  }

  /** The lots that would go with the unit. What sales hold back is not among them: the server has yet to settle it. */
  async getUnitLots(item: Product, unit: UnitRecord): Promise<Stored<StockLot>[]> {
    // Reads the same prefix and applies the same match as `deleteUnit`, so what is shown
    // beforehand agrees with what goes, unless lots change in between.
    return this.lotsOf(await this.readItem('getUnitLots', item, unit), unit, LOTS);
  }

  /** `traceLot` gives the history and the stock card's line of each lot that goes with the unit. */
  async deleteUnit(
    item: Product,
    unit: UnitRecord,
    traceLot: (lot: Stored<StockLot>) => CloudWrite[] = () => [],
  ): Promise<Stored<ItemRecord>> {
    const edit = editRecord<ItemRecord>(
      this.db,
      () => this.readItem('deleteUnit', item, unit),
      async stored => {
        const units = stored.units ?? [];
        // The stored unit is looked up because its name, not the caller's perhaps outdated one,
        // tells which promotions are affected.
        const gone = units.find(({ _id }) => _id === unit._id);
        if (!gone) throw failure('not_found_unit', 'deleteUnit', { units, unit });
        // A price without a branch isn't deleted with the unit.
        const prices = (await this.pricesOf(stored, unit)).filter(({ branch }) => branch);
        // Read inside the edit, so that the deletion uses the present lots and revisions instead
        // of a list the caller fetched earlier.
        const lots = await this.lotsOf(stored, unit, LOTS);
        // Prices and lots are deleted by a `_deleted` mark that carries their revisions. The
        // traces of the lots stand before the unit's own history; without `traceLot` there are
        // none.
        return {
          record: withUnits(
            stored,
            units.filter(({ _id }) => _id !== unit._id),
          ),
          others: [
            ...[...prices, ...lots].map(({ _id, _rev }) => ({ _id, _rev, _deleted: true })),
            ...(await promotionsFollowing(this.db, this.dbCloud, stored._id, gone.name)),
          ],
          cloud: [
            ...lots.flatMap(traceLot),
            this.histories.entry({
              item,
              unit,
              title: 'ลบหน่วยนับ',
              remark: `${unit.name} ถูกลบ`,
              historyType: 'unit:delete',
            }),
          ],
        };
      },
    );
    const { record } = await reported('[111.006]', { itemId: item._id, unitId: unit._id }, edit);
    ProductPriceCache.ClearProductPrices();
    return record;
  }

  private readItem(operation: string, item: Product, unit: UnitRecord): Promise<Stored<ItemRecord>> {
    // `operation` goes into the failure, so that a missing product can be told apart by the method
    // that asked for it.
    return requireRecord(this.db, item._id, failure('not_found_item', operation, { item, unit }));
  }

  private async lotsOf(item: ItemRecord, unit: UnitRecord, prefix: string): Promise<Stored<StockLot>[]> {
    return lotsOfUnit(await recordsOfProducts<StockLot>(this.db, prefix, item._id), unit);
  }

  /** In every branch; older prices know their unit by its name alone. */
  private async pricesOf(item: Product, unit: UnitRecord): Promise<Stored<PriceRecord>[]> {
    // A product without an id asks for an empty list of products instead of passing `undefined`
    // on.
    const prices = await this.prices.getItemPrices(item._id ?? []);
    return prices.filter(price => isOfUnit(price, unit));
  }
}

/**
 * Barcodes and keywords are rebuilt from all units, so a changed or deleted unit leaves no old
 * barcode to be found by. Units with `885`, none and `886` in a product named `Para` give the
 * barcodes `885` and `886` and the keywords `para:885:886`.
 */
function withUnits(item: Stored<ItemRecord>, units: UnitRecord[]): Stored<ItemRecord> {
  const barcodes = barcodesOf(units);
  return { ...item, units, barcodes, keywords: keywordsOf(item.name, barcodes) };
}

/**
 * Brings form values into their stored shape. A unit is shown at the point of sale unless that is
 * explicitly false, and an empty barcode becomes null, which `barcodesOf` passes over. For `rows`,
 * `"3"` becomes 3, while 0, a negative number or text that isn't a number becomes empty text.
 */
function newUnit(item: Product, data: UnitData, now: string): UnitRecord {
  return {
    _id: `item_units:${item._id}:${now}`,
    date: now,
    name: data.name,
    contains: Number(data.contains),
    unitPOSDisplay: data.unitPOSDisplay !== false,
    barcode: data.barcode || null,
    sku: data.sku || '',
    min: amountOrNull(data.min),
    costPerUnit: data.costPerUnit,
    shelf: data.shelf || '',
    rows: Number(data.rows) > 0 ? Number(data.rows) : '',
  };
}
