/*
 * A scan is reduced to its bare code, checked against what the screen is busy with, and then
 * queued in `Turns`, so that the lookup of one code ends before the next begins. The lookup leads
 * to a line through `RingUp`, to a notice on `ambiguous`, or to a not-found alert.
 * `isTellingNotFound` ties that alert back to the entry check: while it is open, further scans are
 * still taken. Sounds and speech follow the settings that `SaleSettings` has loaded.
 */
import { Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import { barcodeKey, MAIN_BRANCH, type ItemRecord, type UnitRecord } from '../../../contracts/rules';
import type { DocumentLine, PosItem, Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import type { ScanReport } from '../../platform/scanner';
import { SoundService, VoiceService } from '../../platform/sounds';
import { I18nService } from '../../platform/texts';
import { InventoryServices } from '../../services/products';
import { HeldStock } from '../../services/sale';
import { StockInventoryServices } from '../../services/stock';
import { saleItem } from '../grid';
import { OpenReceipts } from './open-receipts';
import { Paying } from './paying';
import { RingUp } from './ring-up';
import { SaleNotes } from './sale-notes';
import { SaleSettings } from './sale-settings';
import { Turns } from './turns';

/**
 * `barcodes` counts only for a unit without a `barcode` of its own. Both sides pass through
 * `barcodeKey`, so codes are compared in the same form.
 */
const findUnitByBarcode = (units: readonly UnitRecord[] | undefined, code: string): UnitRecord[] =>
  (units ?? []).filter(({ barcode, barcodes }) =>
    (barcode ? [barcode] : (barcodes ?? [])).some(own => barcodeKey(String(own)) === barcodeKey(code)),
  );

/** Turns scans into lines. A scan that puts nothing into the cart always says so: its goods would leave unpaid. */
@Injectable()
export class Scanning {
  /** A code that several products or units bear: the cashier picks among them. */
  readonly ambiguous = new Subject<string>();

  private readonly app = inject(AppServices);
  private readonly inventory = inject(InventoryServices);
  private readonly stock = inject(StockInventoryServices);
  private readonly open = inject(OpenReceipts);
  private readonly turns = inject(Turns);
  private readonly ringUp = inject(RingUp);
  private readonly paying = inject(Paying);
  private readonly notes = inject(SaleNotes);
  private readonly settings = inject(SaleSettings);
  private readonly alerts = inject(AlertServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly sounds = inject(SoundService);
  private readonly voice = inject(VoiceService);
  private isTellingNotFound = false;

  async onScan({ scanned, quantity }: ScanReport): Promise<void> {
    const barcode = scanned.replace(/\s/g, '');
    // A field of a dialog that asks for a code has got it.
    if (!barcode || document.activeElement?.closest('[data-scans]')) return;
    // Fetched before the first wait: the scan belongs to the receipt that was open when it came,
    // even if its turn comes later.
    const receipt = this.open.current();
    // Behind a question it would be added unseen, and scanned again. After a misread the next scan is the usual answer.
    const isAsking = !this.isTellingNotFound && !!(await this.alerts.getTop());
    if (this.paying.isPaying() || isAsking || this.app.view !== 'pos')
      return this.fail(this.i18n.text('pos.toast.scan_not_taken', { barcode }));
    // A quantity of zero or none counts as 1. The error is caught inside the turn so that the
    // message can name the barcode; `Turns` would only tell that something went wrong.
    await this.turns.take(() =>
      this.lookUp(receipt, barcode, quantity || 1).catch((error: unknown) => {
        Logger.warn('scanned product not read', barcode, error);
        this.fail(this.i18n.text('pos.toast.scan_failed', { barcode }));
      }),
    );
  }

  private async lookUp(receipt: Receipt, barcode: string, quantity: number): Promise<void> {
    const products = await this.inventory.getItemsByBarcode(barcode, true);
    const units = findUnitByBarcode(products[0]?.units, barcode);
    // Three products give 3; one product with two units of that code gives 2. A product none of
    // whose units bears the code gives 0, and counts as not found.
    const length = products.length > 1 ? products.length : units.length;
    // Not awaited, so the turn ends while the alert is still open and the next scan can be looked
    // up.
    if (!length) return void this.alertNotFoundItem(barcode);
    if (length > 1) {
      this.ambiguous.next(barcode);
      void this.toast.info(this.i18n.text('pos.toast.barcode', { barcode, length }));
      return this.play('scanner_success2');
    }
    const item = await this.createItemInstance(products[0], units[0]);
    const line = await this.ringUp.add(receipt, { item, quantity });
    if (line) this.announce(line);
    else this.play('scanner_failed');
  }

  private async createItemInstance(product: ItemRecord, unit: UnitRecord): Promise<PosItem> {
    const id = product._id ?? [];
    // Prices and lots don't depend on each other and are read together. What is held for the unit
    // is asked for after both.
    const [prices, lots] = await Promise.all([this.inventory.getItemPrices(id), this.stock.getItemStocks(id)]);
    const held = HeldStock.GetPendingInventoryStocks(unit._id ?? '');
    return saleItem(product, unit, { prices, lots, held, branchId: this.app.branch?._id || MAIN_BRANCH });
  }

  private announce({ name = '', quantity, unit }: DocumentLine): void {
    void this.notes.showScanned(name);
    this.play('scanner_success1');
    // Only the first word of the name is spoken: "Para 500 mg", 2 and "box" become "Para 2 box".
    if (this.settings.sound.scannerSound)
      this.voice.play(`${name.split(' ')[0]} ${quantity} ${unit?.name?.trim() ?? ''}`);
  }

  private async alertNotFoundItem(barcode: string): Promise<void> {
    const message = this.i18n.text('pos.toast.not_found_by_barcode', { barcode });
    // With an alert already open, a second unknown code gets a toast instead of one more alert.
    if (this.isTellingNotFound || (await this.alerts.getTop())) return this.fail(message);
    this.play('scanner_failed');
    // Set before the alert opens, because `onScan` would otherwise take this alert for a question
    // and refuse the next scan.
    this.isTellingNotFound = true;
    await this.alerts.tell(message);
    this.isTellingNotFound = false;
  }

  private fail(message: string): void {
    void this.toast.danger(message);
    this.play('scanner_failed');
  }

  private play(sound: string): void {
    if (this.settings.sound.scannerSoundSfx) void this.sounds.play(sound);
  }
}
