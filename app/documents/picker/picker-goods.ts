import { Injectable, inject } from '@angular/core';
import type { CategoryLink } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { AppServices } from '../../platform/host';
import { CategoryServices } from '../../services/categories';
import { ShopPrices } from '../../services/products';
import type { PickedLine } from './picked-lines';
import { lineRow, type PickerRow } from './picker-rows';

/** Reported, and shown, when products were listed but their prices could not be read. */
export const PRICES_FAILED = '[124.010]';

/** What the tabs of one picker need to complete their rows. */
@Injectable()
export class PickerGoods {
  private readonly app = inject(AppServices);
  private readonly prices = inject(ShopPrices);

  readonly categories: Promise<CategoryLink[]> = inject(CategoryServices)
    .getCategories()
    .catch((error: unknown) => {
      Logger.warn('categories not read', error);
      return [];
    });

  /** Rows at the branch's shop price. */
  async priced(lines: readonly PickedLine[]): Promise<PickerRow[]> {
    const prices = await this.prices.of(lines, this.app.branch?._id);
    return lines.map((line, index) => lineRow({ ...line, ...prices[index] }));
  }
}
