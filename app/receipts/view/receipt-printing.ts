/*
 * Prints a stored receipt again as a thermal slip, as a document in a preview, or as labels for
 * its goods. The slip is derived from the viewed receipt and a heading loaded for its branch, so
 * it stays undefined until both are there. The paper chosen in openPrintOptions decides between
 * slip and preview, while printLabels is handed a slip by its caller and takes just the shop from
 * it. Errors thrown while a slip or labels are printed are logged and told in a toast.
 */
import { Injectable, computed, inject, resource } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { readDate } from '../../core/utils';
import { DocumentPrinting, PrintOptionsService } from '../../documents';
import { ToastService } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { PopoverServices } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import {
  CounterPrinting,
  PrintServices,
  dispensing,
  labelHeader,
  pickLabels,
  receiptPrintout,
  saleLabels,
  type Pharmacist,
  type ReceiptSlip,
  type ReceiptSlipShop,
} from '../../printouts';
import { ContactServices } from '../../services/people';
import { ViewedReceipt } from './viewed-receipt';

/** The viewed receipt on paper again. */
@Injectable()
export class ReceiptPrinting {
  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly contacts = inject(ContactServices);
  private readonly counter = inject(CounterPrinting);
  private readonly documents = inject(DocumentPrinting);
  private readonly printOptions = inject(PrintOptionsService);
  private readonly i18n = inject(I18nService);
  private readonly popovers = inject(PopoverServices);
  private readonly printServices = inject(PrintServices);
  private readonly toast = inject(ToastService);
  private readonly viewed = inject(ViewedReceipt);
  private isReceiptPrinting = false;

  /**
   * An empty id becomes undefined, for which a resource doesn't run its loader. Since the id is
   * compared and not the receipt, a change of status doesn't load the heading again.
   */
  private readonly branchId = computed(() => this.viewed.receipt()?.branch?._id || undefined);
  private readonly heading = resource({ params: this.branchId, loader: ({ params }) => this.readHeading(params) });

  /** Under the head of the branch that sold. None for a receipt over merged billing notes. */
  readonly slip = computed((): ReceiptSlip | undefined => {
    const receipt = this.viewed.receipt();
    // The heading has no value while it loads or after it failed, so both cases give no slip.
    if (!receipt || receipt.itemType === 'document' || !this.heading.hasValue()) return undefined;
    const { contact, ...heading } = this.heading.value();
    const shop = (contact || receipt.branch) as ReceiptSlipShop;
    // A record may carry them under another name.
    const { prices } = receipt as { prices?: Receipt['billPrices'] };
    // An empty list falls through as well: prices [] with two billPrices gives the two billPrices.
    const billPrices = prices?.length ? prices : receipt.billPrices;
    return { ...heading, shop, receipt, billPrices, translate: key => this.i18n.text(key) };
  });

  async openPrintOptions(receipt: Receipt, event: Event): Promise<void> {
    const paper = await this.printOptions.present(event, { disableThermalPrint: receipt.itemType === 'document' });
    if (!paper) return;
    // The thermal slip comes from the viewed receipt, not from the argument. It is disabled above
    // for 'document' receipts because they have no slip.
    if (paper.type === 'thermal') return this.printReceipt();
    // The preview doesn't wait for the heading; without a contact it opens with shop undefined.
    const shop = (this.heading.hasValue() && this.heading.value().contact) || undefined;
    await this.documents.preview('receipt', receipt, { paper, shop });
  }

  /** As they were handed out: with the day of the sale, and the pharmacist who sold. */
  async printLabels(receipt: Receipt, { shop }: ReceiptSlip, button: EventTarget | null): Promise<void> {
    try {
      // A receipt without a user id asks for no contact. Promise.all passes the plain value
      // through, and the seller becomes an empty object below.
      const [config, seller] = await Promise.all([
        this.printServices.getConfig('label', this.app.branch?._id),
        receipt.user?._id && firstValueFrom(this.contacts.getContact(receipt.user._id)),
      ]);
      // The payment day comes before the receipt's date; today stands in when readDate finds no
      // date.
      const day = readDate(receipt.paidAt || receipt.date) ?? new Date();
      const labels = saleLabels(receipt.items, dispensing(receipt.to?.name, config, (seller || {}) as Pharmacist, day));
      await this.counter.printLabels(await pickLabels(this.popovers, labels, button), labelHeader(shop), config);
    } catch (error) {
      Logger.error('labels not printed', error);
      void this.toast.danger(this.i18n.text('pos.thankyou.label.failed'));
    }
  }

  private async printReceipt(): Promise<void> {
    const slip = this.slip();
    const tryAgain = this.i18n.text('database.receipt.view.toast.please_try_again_later');
    if (!slip || this.isReceiptPrinting) return void this.toast.danger(tryAgain);
    // Set before the first await, so that a second call during the print is turned away. The
    // finally block must release it, or no slip could be printed until the view is opened anew.
    this.isReceiptPrinting = true;
    try {
      const config = await this.printServices.getConfig('receipt', this.app.branch?._id);
      const outcome = await this.printServices.send(receiptPrintout(slip, config), config.printer?.name);
      if (outcome.ok) return;
      // A missing printer has its own message. Other failures add their detail on a second line,
      // and trim drops the line break when the detail is empty.
      if (outcome.reason === 'no-printer') void this.toast.danger('โปรดระบุการตั้งค่าเครื่องพิมพ์ ก่อนดำเนินการพิมพ์ใบเสร็จรับเงิน');
      else void this.toast.danger(`${this.i18n.text('pos.thankyou.receipt.failed')}\n${outcome.detail}`.trim());
    } catch (error) {
      Logger.error('receipt not printed', error);
      void this.toast.danger(tryAgain);
    } finally {
      this.isReceiptPrinting = false;
    }
  }

  private async readHeading(branchId: string) {
    // If either read fails the whole heading fails, and with it the slip.
    const [profile, contact] = await Promise.all([
      this.auth.getProfile() as Promise<{ receiptMessage?: string }>,
      firstValueFrom(this.contacts.getContact(branchId, false)),
    ]);
    return { contact, logo: contact ? contact.avatar : '', receiptMessage: profile.receiptMessage ?? '' };
  }
}
