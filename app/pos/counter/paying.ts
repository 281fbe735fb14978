import { formatCurrency } from '@angular/common';
import { Injectable, LOCALE_ID, inject, signal } from '@angular/core';
import { format } from 'date-fns';
import { Subject, firstValueFrom } from 'rxjs';
import { getReportName, toNumber, toSatang } from '../../../contracts/rules';
import { CacheStore } from '../../core/database';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { delay } from '../../core/utils';
import { AlertServices, ToastService } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { SidebarService } from '../../platform/sidebar';
import { I18nService } from '../../platform/texts';
import { ContactServices } from '../../services/people';
import { ReceiptServices } from '../../services/sale';
import { ThankyouModal } from '../after-sale';
import { CalculatorModal, type PaymentAnswer } from '../payment';
import { CustomerDisplayBridge, type PromptPayAccount } from './customer-display-bridge';
import { DayReports } from './day-reports';
import type { Payment } from './kept-payments';
import { OpenReceipts } from './open-receipts';
import { invalidReport } from './pay-checks';
import { SaleDate } from './sale-date';
import { SaleSettings } from './sale-settings';
import { Turns } from './turns';

type Tender = Pick<Payment, 'cash' | 'payVia' | 'isPromptpayQRWithGrandTotal'>;

const NOTHING_DUE: Tender = {
  cash: 0,
  payVia: { cash: 0, credit: 0, qrcode: 0, halfHalf: 0 },
  isPromptpayQRWithGrandTotal: false,
};

/** The cashier's next keys come quicker than a dialog slides in or out. */
const AT_ONCE = { animated: false };

/** A hand that is used to cash presses Enter twice, to pay and to go on: the second must not vouch for a transfer. */
const BEFORE_TRANSFER_QUESTION = 500;

/** From F4 to the next empty receipt: the checks, the money, the stored sale and the thanks. */
@Injectable()
export class Paying {
  readonly isPaying = signal(false);
  /** The prices have been accepted: whatever asked for a look at them has had it. */
  readonly pricesAccepted = new Subject<void>();
  readonly stored = new Subject<Receipt>();
  /** The customer has been served, and the next receipt is on the counter. */
  readonly finished = new Subject<Receipt>();

  private readonly app = inject(AppServices);
  private readonly services = inject(ReceiptServices);
  private readonly contacts = inject(ContactServices);
  private readonly open = inject(OpenReceipts);
  private readonly turns = inject(Turns);
  private readonly date = inject(SaleDate);
  private readonly settings = inject(SaleSettings);
  private readonly display = inject(CustomerDisplayBridge);
  private readonly reports = inject(DayReports);
  private readonly sidebar = inject(SidebarService);
  private readonly modals = inject(ModalService);
  private readonly alerts = inject(AlertServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly locale = inject(LOCALE_ID);

  async pay(): Promise<void> {
    if (this.isPaying()) return;
    this.setPaying(true);
    try {
      await this.turns.allTaken();
      // The last scan may have ended in a refusal, which the cashier has yet to read.
      await this.turns.noAlertOpen();
      const receipt = this.open.current();
      const payment = this.open.paymentOf(receipt) ?? (await this.takePayment(receipt));
      if (payment && (await this.store(receipt, payment))) await this.finish(receipt);
    } catch (error) {
      Logger.error('payment', error);
      void this.toast.danger(this.i18n.text('pos.toast.notify_team_to_review'));
    } finally {
      this.setPaying(false);
    }
  }

  private setPaying(isPaying: boolean): void {
    this.isPaying.set((this.sidebar.isPaying = isPaying));
  }

  private async takePayment(receipt: Receipt): Promise<Payment | undefined> {
    if (!(await this.acceptsPrices(receipt))) return undefined;
    this.pricesAccepted.next();
    const refusal = this.refusalOf(receipt);
    if (refusal) return void this.toast.danger(refusal);

    this.date.readClock();
    const status = this.date.receiptDateStatus();
    const day = status === 'today' ? undefined : this.date.receiptDate();
    if (day && !(await this.receiptDateIsNotTodayConfirm(day, status === 'back'))) return undefined;

    const grandTotal = toNumber(receipt.grandTotal);
    if (toSatang(grandTotal) < 0) return void this.alerts.danger(this.i18n.text('pos.toast.min_grand_total'));
    const tender = toSatang(grandTotal) > 0 ? await this.openCalculatorModal(grandTotal) : NOTHING_DUE;
    if (!tender || (tender.payVia.qrcode > 0 && !(await this.confirmsTransfer(tender)))) return undefined;
    const paidAt = day ?? new Date();
    return { ...tender, grandTotal, paidAt: paidAt.toISOString(), documentNo: receipt.generateDocumentNo(paidAt) };
  }

  private async acceptsPrices({ items }: Receipt): Promise<boolean> {
    if (!items.some(line => line.isPriceLower)) return true;
    return this.alerts.ask({
      message: this.i18n.text('pos.toast.lower_price'),
      submit: this.i18n.text('pos.toast.lower_price_submit'),
      cancel: this.i18n.text('pos.toast.lower_price_cancel'),
    });
  }

  private refusalOf(receipt: Receipt): string | undefined {
    if (!receipt.hasItems) return this.i18n.text('pos.toast.not_found');
    const line = this.settings.rules().skipReportCustomer ? undefined : invalidReport(receipt);
    const reports = line?.reports?.map(getReportName).join(',');
    return line && this.i18n.text('pos.toast.report', { name: line.displayName, reports });
  }

  private receiptDateIsNotTodayConfirm(day: Date, isBack: boolean): Promise<boolean> {
    const values = { date: format(day, 'dd/MM/yy') };
    const [message, submit] = isBack
      ? ['pos.credit_sale_alert.back_message', 'pos.credit_sale_alert.back_submit']
      : ['pos.credit_sale_alert.forwards_message', 'pos.credit_sale_alert.forwards_submit'];
    return this.alerts.ask({ message: this.i18n.text(message, values), submit: this.i18n.text(submit) });
  }

  private async openCalculatorModal(grandTotal: number): Promise<Tender | undefined> {
    const dialog = { component: CalculatorModal, componentProps: { grandTotal }, ...AT_ONCE };
    const { submit, cash, payVia, ...answer } = await this.modals.create<PaymentAnswer>(dialog, 'calculator-modal');
    if (!submit || !payVia) return undefined;
    return { cash: toNumber(cash), payVia, isPromptpayQRWithGrandTotal: answer.isPromptpayQRWithGrandTotal === true };
  }

  /** The till can't see a transfer arrive: the cashier looks at the customer's telephone or the bank's message. */
  private async confirmsTransfer({ payVia, isPromptpayQRWithGrandTotal: autoAmount }: Tender): Promise<boolean> {
    const amount = toSatang(payVia.qrcode) / 100;
    this.display.presentQRCodeModal(await this.promptPayAccount(), { amount, autoAmount });
    try {
      await delay(BEFORE_TRANSFER_QUESTION);
      await this.turns.allTaken();
      return await this.alerts.ask({
        message: this.i18n.text('pos.transfer.message', { amount: formatCurrency(amount, this.locale, '฿') }),
        submit: this.i18n.text('pos.transfer.submit'),
        cancel: this.i18n.text('pos.transfer.cancel'),
      });
    } finally {
      this.display.dismissQRCodeModal();
    }
  }

  /** From the branch's record as it is now: the copy made when the shift began may name a former account. */
  private async promptPayAccount(): Promise<PromptPayAccount> {
    const branch = await firstValueFrom(this.contacts.getContact(this.app.branch?._id ?? ''));
    return (branch || {}) as PromptPayAccount;
  }

  private async store(receipt: Receipt, payment: Payment): Promise<boolean> {
    const { cash, payVia, isPromptpayQRWithGrandTotal, paidAt, documentNo } = payment;
    // Not waited for: the writes of open receipts keep their order, and this one must come before the sale's removal.
    void this.open.flush();
    receipt.documentNo = documentNo;
    receipt.pay(cash, payVia, isPromptpayQRWithGrandTotal, { paidAt: new Date(paidAt) });
    // The total may hold fractions of a satang; nobody can hand those over.
    receipt.change = (toSatang(cash) - toSatang(payment.grandTotal)) / 100;
    this.toast.dismiss();

    const storing = this.services.sync(receipt, this.app.appStage.stage, true);
    this.open.redraw();
    const { isStored } = await storing;
    this.open.redraw();
    if (!isStored) {
      this.open.keepPayment(receipt, payment);
      await this.alerts.error(this.i18n.text('pos.unstored.message', { documentNo }));
    }
    return isStored;
  }

  private async finish(receipt: Receipt): Promise<void> {
    try {
      this.open.forgetPayment(receipt);
      this.reports.sold(receipt);
      this.stored.next(receipt);
      void CacheStore.clearCacheDataByStartkey('find_receipts');
      this.display.presentThankyouModal(receipt);
      await this.turns.noAlertOpen();
      await this.modals.create({ component: ThankyouModal, componentProps: { receipt }, ...AT_ONCE }, 'thankyou-modal');
    } finally {
      // Whatever becomes of the dialog, a stored sale never stays open to be paid again.
      this.date.resetReceiptDate();
      this.open.findNextReceipt();
      this.open.resetReceipt(receipt);
      this.display.dismissThankyouModal();
      this.finished.next(receipt);
    }
  }
}
