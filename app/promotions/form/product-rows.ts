import { computed, signal } from '@angular/core';
import type { PriceRecord } from '../../../contracts/rules';
import { promotedUnitKey } from '../../services/promotions';
import type { PriceEntry, Reduction, UnitReference } from '../promotion-kinds';

/** A unit as the picker hands it over, or as a promotion has stored it. */
export interface ChosenUnit extends Partial<Omit<Reduction, 'pricePerUnit'>> {
  _id?: string;
  displayName?: string;
  unit?: { _id?: string; name?: string; barcode?: string | null; sku?: string | null } | null;
  pricePerUnit?: number | null;
  prices?: (PriceRecord & Partial<Omit<PriceEntry, 'pricePerUnit'>>)[];
  quantity?: number | null;
}

type ProductRow<Fields> = Fields & { product: UnitReference };

function referenceOf({ _id, displayName, unit }: ChosenUnit): UnitReference | undefined {
  if (!_id || !unit?.name) return undefined;
  return {
    _id,
    key: promotedUnitKey(_id, unit.name),
    displayName: displayName ?? '',
    unitName: unit.name,
    unit: { _id: unit._id, name: unit.name, barcode: unit.barcode || null, sku: unit.sku || null },
  };
}

/** The products of a form, each with the fields that its kind gives it. */
export class ProductRows<Fields = unknown> {
  private readonly list = signal<readonly ProductRow<Fields>[]>([]);
  readonly rows = this.list.asReadonly();
  readonly products = computed(() => this.list().map(({ product }) => product));

  constructor(private readonly fieldsOf: (unit: ChosenUnit) => Fields) {}

  /** A unit that was there before keeps its row, with all that was typed into it. */
  choose(units: readonly ChosenUnit[] | null | undefined): void {
    const before = new Map(this.list().map(row => [row.product.key, row]));
    const rows = new Map<string, ProductRow<Fields>>();
    for (const unit of units ?? []) {
      const product = referenceOf(unit);
      if (product && !rows.has(product.key))
        rows.set(product.key, before.get(product.key) ?? { ...this.fieldsOf(unit), product });
    }
    this.list.set([...rows.values()]);
  }
}
