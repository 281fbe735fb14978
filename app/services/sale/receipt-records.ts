import { format } from 'date-fns';
import { MAIN_BRANCH } from '../../../contracts/rules';

export const RECEIPTS = 'receipts';
export const WATCH_LIST = 'watch_list';

export interface CountedReceipt {
  branch?: { _id?: string };
  branchId?: string;
  paidAt?: string | null;
}

/** The document that counts the receipts of a branch on one day. */
export const counterKeyOf = (branchId: string, day: Date): string => `${branchId}_${format(day, 'yyyyMMdd')}_receipt`;

export const counterKey = ({ branch, branchId, paidAt }: CountedReceipt): string =>
  counterKeyOf(branch?._id || branchId || MAIN_BRANCH, new Date(paidAt ?? Date.now()));
