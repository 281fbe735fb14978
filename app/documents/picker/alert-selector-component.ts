/*
 * Shows the branch's stock alerts of one sort, chosen by `source`, as priced rows in a table. An
 * effect starts the first read once the app is online; `getItems` then goes from alerts to product
 * records to lines to prices. It ends by setting either `rows` or `failure`, and the template
 * takes its loading state from these two. The table's retry runs the same read again.
 */
import { ChangeDetectionStrategy, Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { MAIN_BRANCH, type ItemRecord } from '../../../contracts/rules';
import { AppServices } from '../../platform/host';
import { InventoryServices } from '../../services/products';
import { report } from '../../services/shared';
import type { StockAlertEntry } from '../../services/stock';
import { InventoryActions, Requests } from '../../store';
import { EXPIRED_COLUMNS, OUT_OF_STOCK_COLUMNS } from './picker-columns';
import { PRICES_FAILED, PickerGoods } from './picker-goods';
import { alertLines, type PickerRow } from './picker-rows';
import { TableScrollViewportComponent } from './picker-table';

/**
 * The keys are the values that `source` accepts. `readAlerts` takes whatever is not `outOfStock`
 * as expired, so a further key needs a branch of its own there.
 */
const TABS = {
  outOfStock: { columns: OUT_OF_STOCK_COLUMNS, empty: 'ไม่พบรายการสินค้าใกล้หมด' },
  expired: { columns: EXPIRED_COLUMNS, empty: 'ไม่พบรายการสินค้าใกล้หมดอายุ' },
};

/** What runs out, or what expires, at the branch. */
@Component({
  selector: 'sv-alert-selector-component',
  imports: [TableScrollViewportComponent],
  template: `
    <sv-table-scroll-viewport-component
      [emptyText]="tab().empty"
      [columns]="tab().columns"
      [rows]="rows() ?? []"
      [reading]="rows() || failure() !== undefined ? undefined : 'first'"
      [isOffline]="isOffline()"
      [failure]="failure()"
      (retry)="getItems()"
    />
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AlertSelectorComponent {
  readonly source = input.required<keyof typeof TABS>();

  protected readonly tab = computed(() => TABS[this.source()]);
  /**
   * Undefined until a read has succeeded. An empty array counts as read, so the table shows its
   * empty text instead of loading.
   */
  protected readonly rows = signal<PickerRow[] | undefined>(undefined);
  protected readonly failure = signal<string | undefined>(undefined);
  private readonly app = inject(AppServices);
  private readonly requests = inject(Requests);
  private readonly products = inject(InventoryServices);
  private readonly goods = inject(PickerGoods);
  protected readonly isOffline = computed(() => this.app.appStage.stage !== 'online');

  constructor() {
    effect(() => {
      // Only `isOffline` is tracked: `getItems` reads `source` and sets signals before its first
      // await, which must not tie the effect to them. Coming back online reads again only while
      // there are no rows, so also after a failure.
      if (!this.isOffline()) untracked(() => this.rows() ?? void this.getItems());
    });
  }

  protected async getItems(): Promise<void> {
    this.failure.set(undefined);
    const alerts = await this.readAlerts();
    if (typeof alerts === 'string') return this.failure.set(alerts);
    try {
      // Alerts without an `itemId` add nothing to the request: ids a, undefined and b ask for a
      // and b.
      const products: ItemRecord[] = await this.products.getItemRecords(alerts.flatMap(({ itemId }) => itemId ?? []));
      this.rows.set(await this.goods.priced(alertLines(this.source(), alerts, products, await this.goods.categories)));
    } catch (error) {
      report(PRICES_FAILED, error);
      this.failure.set(PRICES_FAILED);
    }
  }

  /** Or the code of the failure. */
  private async readAlerts(): Promise<StockAlertEntry[] | string> {
    const branch = { branchId: this.app.branch?._id ?? MAIN_BRANCH };
    const { requestOutOfStockItems, requestedOutOfStockItems, requestExpiredStockItems, requestedExpiredStockItems } =
      InventoryActions;
    if (this.source() === 'outOfStock') {
      const read = await this.requests.ask(requestOutOfStockItems(branch), requestedOutOfStockItems);
      return read.ok ? read.answer.outOfStockItems : read.code;
    }
    const read = await this.requests.ask(requestExpiredStockItems(branch), requestedExpiredStockItems);
    return read.ok ? read.answer.expiredStockItems : read.code;
  }
}
