import type { PaymentSplit } from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';

/** Money that has been taken for a receipt. */
export interface Payment {
  documentNo: string;
  grandTotal: number;
  cash: number;
  payVia: PaymentSplit;
  isPromptpayQRWithGrandTotal: boolean;
  paidAt: string;
}

const keyOf = (receipt: Receipt) => `pos_payment:${receipt._id}`;

/**
 * The payments of sales that could not be stored. They outlast a restart, which is what most people try first, so that
 * no customer is asked to pay twice.
 */
export class KeptPayments {
  private readonly payments = new WeakMap<Receipt, Payment>();

  of(receipt: Receipt): Payment | undefined {
    return this.payments.get(receipt);
  }

  keep(receipt: Receipt, payment: Payment): void {
    this.payments.set(receipt, payment);
    try {
      localStorage.setItem(keyOf(receipt), JSON.stringify(payment));
    } catch (error) {
      Logger.warn('payment kept until the program ends only', error);
    }
  }

  /** A payment counts only while the receipt still comes to what was paid for. */
  restore(receipt: Receipt): void {
    try {
      const payment = JSON.parse(localStorage.getItem(keyOf(receipt)) ?? 'null') as Payment | null;
      if (payment && payment.grandTotal === receipt.grandTotal) this.payments.set(receipt, payment);
    } catch (error) {
      Logger.warn('kept payment not read', error);
    }
  }

  forget(receipt: Receipt): void {
    this.payments.delete(receipt);
    localStorage.removeItem(keyOf(receipt));
  }
}
