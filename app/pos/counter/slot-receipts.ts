import type { Party } from '../../../contracts/rules';
import {
  PosItem,
  Receipt,
  type BillPrice,
  type OpenReceiptEntry,
  type PriceType,
  type StoredLine,
} from '../../core/documents';
import { fillModel } from '../../core/records';
import type { ShopRules } from './sale-settings';

/** What every receipt of this till starts from. */
export interface Till {
  user: Party;
  branch: Party;
  rules: ShopRules;
  billPrices: readonly BillPrice[];
  discountKind?: PriceType;
  info?: object | null;
  deviceId?: string;
}

export function freshReceipt({ user, branch, rules, billPrices, discountKind, info, deviceId }: Till, index: number) {
  const receipt = new Receipt();
  receipt.index = index;
  receipt.setUser(user);
  receipt.setFrom(branch);
  receipt.setBranch(branch);
  receipt.updateFrontReceiptStoreId();
  receipt.thaiBahtCalculation = rules.thaiBahtCalculation;
  receipt.setVAT(rules.hasVAT, rules.includeVAT);
  receipt.setInfo(info, deviceId);
  for (const entry of receipt.setBillPrices(billPrices, true)) {
    if (entry.slug === 'vat7') entry.enabled = rules.defaultHasVAT;
    if (entry.slug === 'discount') entry.priceType = discountKind ?? entry.priceType;
  }
  return receipt;
}

/** Fills a fresh receipt with a sale that was held. */
export function restoreReceipt(receipt: Receipt, held: OpenReceiptEntry): Receipt {
  receipt._id = held._id || receipt._id;
  for (const field of ['refNo', 'refNo2', 'documentRemark', 'remark'] as const) receipt[field] = held[field] || null;
  receipt.setTo(held.to);
  for (const { _id, value, priceType } of held.billPrices ?? []) {
    const entry = receipt.billPrices.find(own => own._id === _id);
    if (entry) Object.assign(entry, { value, priceType: priceType ?? entry.priceType });
  }
  for (const line of held.items as StoredLine[])
    receipt.addItem(fillModel(new PosItem(), line), line.quantity ?? 0, line, true);
  recalculate(receipt);
  return receipt;
}

/** The sums of a receipt after any change of its lines, its buyer or its VAT. */
export function recalculate(receipt: Receipt): void {
  // The lock on the discount is VAT's: it goes when VAT is switched off.
  if (receipt.ifMultipleVATTypeInItemsThenSetDiscountBillPriceToZero() === null)
    for (const entry of receipt.billPrices) if (entry.slug === 'discount') entry.editable = true;
  receipt.calculate();
}
