import type { Rounding } from '../../core/documents';
import { isNumeric } from '../../core/utils';

/** A branch's contact record, which holds its options as plain fields. */
export type BranchRecord = Readonly<Record<string, unknown>>;

/** The `configFlag` of a branch that has saved settings of its own. */
export const OWN_SETTINGS = 2;

export const hasOwnSettings = (branch: BranchRecord | undefined): boolean => branch?.['configFlag'] === OWN_SETTINGS;

/** What the settings pages show. Only they borrow from the main shop: everybody else reads one record as it is. */
export function effectiveRecord(branch: BranchRecord | undefined, mainShop: BranchRecord): BranchRecord {
  return hasOwnSettings(branch) ? { ...branch } : { ...branch, ...mainShop, _id: branch?.['_id'] };
}

type Options = Record<string, boolean | string>;

/** The fields of a group, each as its default says: a switch leaves its default only for the exact opposite. */
export function optionsOf<Group extends Options>(defaults: Group, record: BranchRecord): Group {
  const read = (stored: unknown, usual: boolean | string) => {
    if (typeof usual === 'boolean') return stored === !usual ? !usual : usual;
    return typeof stored === 'string' || typeof stored === 'number' ? String(stored).trim() : usual;
  };
  return Object.fromEntries(
    Object.entries(defaults).map(([name, usual]) => [name, read(record[name], usual)]),
  ) as Group;
}

export const POS_SETTINGS = {
  displayPricePerUnit: true,
  displayCostPerUnit: true,
  disallowNegativeStockInventory: false,
  skipReportCustomer: false,
};

export const STOCK_NOTIFICATION_SETTINGS = { inventoryStockMin: false };

export const PERMISSION_SETTINGS = {
  rememberStaff: true,
  inventory: false,
  toggleCostItem: false,
  displayCostItemInStaff: false,
};

export const RECEIPT_SETTINGS = {
  displayCustomerInfo: true,
  displayStockInfo: false,
  posId: '',
  receiptMessage: '',
  displayQRCode: true,
  displayQRCodeWhenQRCodePaymentChannel: false,
  qrName: '',
  qrCode: '',
  refQRCode: '',
  rawQRCode: '',
  // No page shows the bank account; it travels with the group.
  accountNo: '',
  accountName: '',
  bankName: '',
  bankBranch: '',
};

export type CalculationSettings = { thaiBahtCalculation: Rounding; hasVAT: boolean; includeVAT: boolean };

export function calculationOf({ thaiBahtCalculation, hasVAT, includeVAT }: BranchRecord): CalculationSettings {
  return { thaiBahtCalculation: roundingIn(thaiBahtCalculation), hasVAT: !!hasVAT, includeVAT: includeVAT !== false };
}

/** Records from before there were three rules hold true, or a number. */
function roundingIn(stored: unknown): Rounding {
  if (stored === 'satang' || stored === 'roundUp' || stored === 'roundDown') return stored;
  return stored === true || (isNumeric(stored) && Number(stored) >= 0) ? 'satang' : '';
}
