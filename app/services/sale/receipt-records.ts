import { format } from 'date-fns';
import { increment, type CloudWrite } from '../../../contracts/cloud';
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

const counterKey = ({ branch, branchId, paidAt }: CountedReceipt): string =>
  counterKeyOf(branch?._id || branchId || MAIN_BRANCH, new Date(paidAt ?? Date.now()));

/** Counts the receipt where all tills of the branch see it. It travels with the sale, so that each counts once. */
export const countingWrite = (receipt: CountedReceipt): CloudWrite => ({
  collection: WATCH_LIST,
  key: counterKey(receipt),
  kind: 'merge',
  fields: { size: increment(1) },
});
