import { Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import { toNumber, type ItemContent, type UnitRecord } from '../../../contracts/rules';
import type { DocumentLine, PosItem, Receipt } from '../../core/documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { labelExpiry } from '../grid/label-contents';
import { Buyer } from './buyer';
import { CounterPromotions } from './counter-promotions';
import { promotionOf } from './item-promotions';
import { OpenReceipts } from './open-receipts';
import { Paying } from './paying';
import { SaleNotes } from './sale-notes';
import { SaleSettings } from './sale-settings';
import { Turns } from './turns';

/** A product that was scanned or picked, with its unit's prices and lots. */
export interface Selection {
  item: PosItem;
  quantity: number;
  unit?: UnitRecord | null;
  content?: ItemContent;
}

export interface UnitStock {
  _id?: string;
  unitName?: string;
  sumInStock: number;
}

/** Turns what was scanned or picked into a line of a receipt. */
@Injectable()
export class RingUp {
  readonly added = new Subject<{ receipt: Receipt; line: DocumentLine }>();

  private readonly open = inject(OpenReceipts);
  private readonly turns = inject(Turns);
  private readonly buyer = inject(Buyer);
  private readonly paying = inject(Paying);
  private readonly notes = inject(SaleNotes);
  private readonly settings = inject(SaleSettings);
  private readonly promotions = inject(CounterPromotions);
  private readonly alerts = inject(AlertServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);

  /** A pick goes onto the receipt that is on the counter now, however long its questions take. */
  async onSelectItem(selection: Selection): Promise<void> {
    const receipt = this.open.current();
    if (this.paying.isPaying() || !(toNumber(selection.quantity) > 0)) return;
    await this.turns.take(() => this.add(receipt, selection));
  }

  /** For somebody whose turn it is. Answers the line, or nothing when the product stays out; the cashier knows why. */
  async add(receipt: Receipt, selection: Selection): Promise<DocumentLine | undefined> {
    const { item } = selection;
    const quantity = toNumber(selection.quantity);
    const unit = selection.unit ?? item.unit ?? item.findDefaultUnit();
    if (this.open.isLocked(receipt)) return void this.toast.danger(this.i18n.text('pos.unstored.notice'));
    if (!(await this.buyer.tolerates(receipt, item)) || !this.open.isOpen(receipt)) return undefined;

    const existing = receipt.getItem(item._id, unit?.name ?? '');
    if (this.exceedsStock(item, toNumber(existing?.quantity) + quantity)) {
      await this.turns.noAlertOpen();
      return void this.alerts.warning(this.i18n.text('pos.toast.disallowed_negative_stock'));
    }
    const promotion = promotionOf(this.promotions.itemPromotions(), item, unit?.name);
    if (promotion?._id && existing?.promotion && existing.promotion._id !== promotion._id)
      void this.toast.warning(this.i18n.text('pos.toast.promotion_mismatch'));

    const label = selection.content ?? item.content ?? {};
    const content = { ...label, exp: labelExpiry(item, label) };
    const price = item.findPOSPrice();
    item.pricePerUnit = Math.max(0, toNumber(price?.pricePerUnit));
    const lines = receipt.numItems;
    const index = receipt.addItem(item, quantity, { unit, price, content, promotion });
    const line = receipt.items[index];
    if (!line) return undefined;
    // A line that is there keeps its price: the cashier may have chosen it.
    if (index >= lines) receipt.updateSelectedItemPricesByCustomerType(receipt.to?.customerType ?? '', false, index);
    // A unit that has no price at all has none to fall below, and would be given away without a question.
    line.isPriceLower ||= !line.pricePerUnit;

    this.open.changed(receipt, line);
    void this.notes.showSellerNote(item.remarks?.seller);
    this.added.next({ receipt, line });
    return line;
  }

  updateItemContent(receipt: Receipt, index: number, content: ItemContent): void {
    receipt.updateItemContent(index, content);
    this.open.changed(receipt, receipt.items[index]);
  }

  /** The lines of all open receipts learn what is left of their goods. */
  onItemStocksRefreshed(stocks: readonly UnitStock[]): void {
    for (const { items, isSyncing } of this.open.receipts())
      for (const { _id, unit } of isSyncing ? [] : items) {
        const stock = stocks.find(stock => stock._id === _id && stock.unitName === unit?.name);
        if (stock && unit) unit.sumQuantity = stock.sumInStock;
      }
  }

  private exceedsStock({ unit }: PosItem, quantity: number): boolean {
    const stock = unit?.sumQuantity;
    return this.settings.rules().disallowNegativeStockInventory && typeof stock === 'number' && quantity > stock;
  }
}
