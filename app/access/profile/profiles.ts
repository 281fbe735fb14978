/*
 * Holds the limits on profiles and the rule for who leads and in which order records are shown.
 */
import { MAIN_BRANCH } from '../../../contracts/rules';
import type { StaffOrBranch } from '../../store';

export const MAX_USERS = 5;
export const MAX_BRANCHES = 3;

export const isLeader = (record: Partial<StaffOrBranch>) => record.role === 'leader';

/** The owner or the main branch first, then the newest. */
export function inDisplayOrder(records: readonly StaffOrBranch[]): StaffOrBranch[] {
  const first = (record: StaffOrBranch) => isLeader(record) || record._id === MAIN_BRANCH;
  // Sorts a copy, leaving the caller's array untouched. Ids 'a', 'c', 'b' with 'a' as leader come
  // out as 'a', 'c', 'b'.
  return [...records].sort((a, b) => Number(first(b)) - Number(first(a)) || (a._id < b._id ? 1 : -1));
}
