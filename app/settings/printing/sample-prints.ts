/*
 * Sends made-up labels and receipts to the printer and opens the cash drawer, with the config that
 * the caller hands in. Both prints go through one private method that holds the busy flag, logs
 * errors and reports a failure; they differ in how the printout is drawn. The drawer keeps its own
 * busy state and answers with an outcome that is looked up in a table of texts.
 */
import { Injectable, type WritableSignal, inject, signal } from '@angular/core';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import {
  CashDrawer,
  type DrawerConfig,
  type DrawerOutcome,
  type LabelPrintConfig,
  type PrintOutcome,
  PrintServices,
  type ReceiptPrintConfig,
  labelPrintout,
  receiptPrintout,
} from '../../printouts';
import {
  SAMPLE_BILL_PRICES,
  SAMPLE_LABEL_HEADER,
  SAMPLE_LOGO,
  SAMPLE_MESSAGE,
  SAMPLE_SHOP,
  createReceiptMockup,
  sampleLabelData,
} from './samples';

/**
 * The number added in brackets tells the cases apart on the screen: 3 for the drawer, 4 for the
 * receipt and 5 for the label.
 */
const FAILED = 'เกิดข้อผิดพลาด โปรดลองใหม่อีกครั้ง';

/**
 * An outcome without an entry here is passed over in silence, so a new kind of failure needs its
 * text added.
 */
const DRAWER_TEXTS: Partial<Record<DrawerOutcome, string>> = {
  'outside-host': 'รองรับเฉพาะ Desktop Version เท่านั้น',
  'no-port': 'โปรดระบุ PORT สำหรับลิ้นชักเก็บเงิน',
  'not-usb': 'รองรับเฉพาะ RJ11 to USB เท่านั้น โดยไม่ผ่านเครื่องพิมพ์ใบเสร็จรับเงิน',
  failed: `${FAILED} (3)`,
};

/** Tries the devices with the settings on the screen, saved or not. */
@Injectable()
export class SamplePrints {
  private readonly printServices = inject(PrintServices);
  private readonly drawer = inject(CashDrawer);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);

  readonly isLabelPrinting = signal(false);
  readonly isReceiptPrinting = signal(false);
  /**
   * This is the drawer's own signal, so nothing here has to set or clear it.
   */
  readonly isCashDrawerOpening = this.drawer.isOpening;

  printSampleLabel(config: LabelPrintConfig): Promise<void> {
    return this.print(this.isLabelPrinting, `${FAILED} (5)`, async () => {
      const printout = await labelPrintout([sampleLabelData(new Date())], SAMPLE_LABEL_HEADER, config);
      return this.printServices.send({ ...printout, name: 'sample_drug_label' }, config.printer?.name);
    });
  }

  printSampleReceipt(config: ReceiptPrintConfig): Promise<void> {
    return this.print(this.isReceiptPrinting, `${FAILED} (4)`, async () => {
      const slip = {
        receipt: createReceiptMockup(new Date()),
        shop: SAMPLE_SHOP,
        logo: SAMPLE_LOGO,
        billPrices: SAMPLE_BILL_PRICES,
        receiptMessage: SAMPLE_MESSAGE,
        // The arrow function keeps the text service as the receiver when the slip calls it.
        translate: (key: string) => this.i18n.text(key),
      };
      // The name comes after the spread and so replaces one that the printout may carry.
      const printout = { ...receiptPrintout(slip, config), name: 'sample_receipt' };
      // The number of copies from the settings applies to the test as well.
      return this.printServices.send(printout, config.printer?.name, config.numReceipts);
    });
  }

  async openCashDrawer(config: DrawerConfig): Promise<void> {
    const complaint = DRAWER_TEXTS[await this.drawer.open(config)];
    if (complaint) void this.toast.danger(complaint);
  }

  /**
   * The flag is checked and set before anything is awaited, so a second click during a print is
   * dropped without a message. The job has to be async: an error thrown while drawing then arrives
   * as a rejection, which the catch turns into a log entry. Thrown directly, it would leave the
   * flag set and the button blocked.
   */
  private async print(isBusy: WritableSignal<boolean>, failure: string, job: () => Promise<PrintOutcome>) {
    if (isBusy()) return;
    isBusy.set(true);
    const outcome = await job().catch((error: unknown) => Logger.error('sample not drawn', error));
    isBusy.set(false);
    // Covers both ways to fail: an outcome that is not ok, and an error that was logged above.
    if (!outcome?.ok) void this.toast.danger(failure);
  }
}
