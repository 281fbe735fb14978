import { Injectable, type WritableSignal, inject, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { CacheStore } from '../../core/database';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { deepClone } from '../../core/utils';
import { AuthServices } from '../../platform/auth';
import { AppServices, DesktopBridge } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import {
  CounterPrinting,
  type DrugLabel,
  type LabelPrintConfig,
  type Pharmacist,
  PrintServices,
  type ReceiptPrintConfig,
  type ReceiptSlip,
  type ReceiptSlipShop,
  dispensing,
  labelHeader,
  receiptCopies,
  saleLabels,
} from '../../printouts';
import { ContactServices } from '../../services/people';

export interface Papers {
  slip: ReceiptSlip;
  labels: DrugLabel[];
  receiptConfig: ReceiptPrintConfig;
  labelConfig: LabelPrintConfig;
}

/**
 * The receipt and the drug labels of one paid sale. What it has begun to print goes on when the dialog has closed
 * and the next sale is being rung up.
 */
@Injectable()
export class SalePapers {
  readonly papers = signal<Papers | undefined>(undefined);
  readonly isReceiptPrinting = signal(false);
  readonly isLabelPrinting = signal(false);

  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly bridge = inject(DesktopBridge);
  private readonly contacts = inject(ContactServices);
  private readonly i18n = inject(I18nService);
  private readonly printing = inject(CounterPrinting);
  private readonly printServices = inject(PrintServices);

  /** Reads what the papers need, then prints what the settings ask for after payment: the labels first. */
  async open(paid: Receipt): Promise<void> {
    // A copy, before anything is waited for: the sale screen empties its receipt as soon as the dialog closes.
    const papers = await this.read(copyOf(paid));
    this.papers.set(papers);
    this.clearInventoryStockCache();
    if (this.printsByItself(papers.labelConfig))
      await this.printLabel(papers.labels.filter(label => label.isPrintLabelAfterPaid));
    if (this.printsByItself(papers.receiptConfig)) await this.printReceipt(papers.receiptConfig.numReceipts);
  }

  printsByItself({ isPrintAfterPaid }: { isPrintAfterPaid?: boolean }): boolean {
    return this.bridge.isDesktopHost && isPrintAfterPaid === true;
  }

  printReceipt(copies?: number): Promise<void> {
    return this.oneAtATime(this.isReceiptPrinting, ({ slip, receiptConfig }) =>
      this.printing.printReceipt(slip, receiptConfig, receiptCopies(copies)),
    );
  }

  printLabel(labels: readonly DrugLabel[]): Promise<void> {
    return this.oneAtATime(this.isLabelPrinting, ({ slip, labelConfig }) =>
      this.printing.printLabels(labels, labelHeader(slip.shop), labelConfig),
    );
  }

  private async oneAtATime(isPrinting: WritableSignal<boolean>, print: (papers: Papers) => Promise<void>) {
    const papers = this.papers();
    if (!papers || isPrinting()) return;
    isPrinting.set(true);
    await print(papers).finally(() => isPrinting.set(false));
  }

  private async read(receipt: Receipt): Promise<Papers> {
    const { branch, user } = this.app;
    const branchId = branch?._id || MAIN_BRANCH;
    const [profile, contact, receiptConfig, labelConfig] = await Promise.all([
      this.auth.getProfile() as Promise<{ receiptMessage?: string }>,
      firstValueFrom(this.contacts.getContact(branchId, false)),
      this.printServices.getConfig('receipt', branchId),
      this.printServices.getConfig('label', branchId),
    ]);
    // When the branch's record can't be read, the copy that the window holds still heads the papers.
    const shop = (contact || branch || {}) as ReceiptSlipShop;
    const slip: ReceiptSlip = {
      receipt,
      shop,
      billPrices: receipt.billPrices,
      logo: contact ? contact.avatar : '',
      receiptMessage: profile.receiptMessage ?? '',
      translate: key => this.i18n.text(key),
    };
    const dispensed = dispensing(receipt.to?.name, labelConfig, (user ?? {}) as Pharmacist, new Date());
    return { slip, labels: saleLabels(receipt.items, dispensed), receiptConfig, labelConfig };
  }

  /** The sale screen is to read the stock of what was sold afresh. */
  private clearInventoryStockCache(): void {
    for (const start of ['inventory_stocks:items:', 'inventory_stocks:pending:'])
      CacheStore.clearCacheDataByStartkey(start).catch((error: unknown) => Logger.warn('stock reads kept', error));
  }
}

/** The total is worked out when it is asked for, so a copy of the fields alone would lack it. */
const copyOf = (receipt: Receipt): Receipt => Object.assign(deepClone(receipt), { grandTotal: receipt.grandTotal });
