import type { DocumentItemMode, Party } from '../../../contracts/rules';
import { BillingNote, PosItem, Receipt, type DeliveryNote, type DocumentLine } from '../../core/documents';
import { fillModel, isPresent } from '../../core/records';

const TOTALS = ['materialTotal', 'subtotal', 'grandTotal', 'vat'];

/** A copy of a stored receipt as the model takes it: its totals lie behind accessors. */
export function fixReceiptVariablesInNewVersion<Fields extends object>(record: Fields): Fields {
  const fields = Object.entries(record).map(([name, value]) => [TOTALS.includes(name) ? `_${name}` : name, value]);
  return Object.fromEntries(fields) as Fields;
}

export function receiptModel(record: object | undefined): Receipt {
  const { itemType } = (record ?? {}) as { itemType?: DocumentItemMode };
  return fillModel(new Receipt(itemType), fixReceiptVariablesInNewVersion(record ?? {}));
}

/** An unpaid receipt over what a billing note or delivery note lists. */
export function createReceiptInstance(
  document: BillingNote | DeliveryNote,
  itemType: DocumentItemMode,
  user: Party | null | undefined,
  _branch?: unknown,
  options: { date?: Date | string | null } = {},
): Receipt {
  const receipt = new Receipt(itemType);
  const date = options.date || document.date || new Date();
  receipt.generateDocumentNo(date);
  receipt.date = date instanceof Date ? date.toISOString() : date;
  receipt.refNo = document.documentNo;
  receipt.refNo2 = [document.refNo, document.refNo2].filter(isPresent).join(', ');
  receipt.documentRemark = document.documentRemark;
  receipt.remark = document.remark;

  receipt.setFrom(document.from);
  receipt.setFromContact(document.fromContact);
  receipt.setTo(document.to);
  if (document.toContact) receipt.setToContact(document.toContact);
  if (document.shipTo) receipt.setShipTo(document.shipTo);
  if (document.shipBy) receipt.setShipBy(document.shipBy);
  const { dueDate, sentDate, creditSaleDays } = document;
  if (dueDate || sentDate || creditSaleDays) Object.assign(receipt, { dueDate, sentDate, creditSaleDays });

  const billPrices = document.getBillPriceData();
  const vat = billPrices.find(({ slug }) => slug === 'vat7');
  // A merged note has a VAT line even when none of its notes has VAT; its receipt is no tax invoice then.
  const isTaxed = itemType !== 'document' || document.documents.some(({ hasVAT }) => hasVAT);
  receipt.setVAT(isTaxed && vat?.enabled === true, vat?.isInclude);
  receipt.setBillPrices(billPrices);
  receipt.inventoryUpdatedAt = receipt.reportUpdatedAt = '';

  const lines = document.getItemData();
  if (itemType === 'document') receipt.items = lines as DocumentLine[];
  else
    for (const line of lines as DocumentLine[]) {
      if (!line._id) continue;
      const item = fillModel(new PosItem(), line);
      // Line for line: two lines of one product may differ in price, and may stand in any order.
      receipt.addItem(item, line.quantity, line, true);
    }
  receipt.ifMultipleVATTypeInItemsThenSetDiscountBillPriceToZero();
  receipt.calculate();

  receipt.setBranch(document.branch);
  receipt.setUser(user);
  receipt._id = receipt.getReceiptId(document.branch?._id ?? '');
  return receipt;
}
