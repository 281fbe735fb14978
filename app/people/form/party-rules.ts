/*
 * Gives the forms of people three plain functions that share no state: one fills gaps in the
 * recorder with empty strings, one decides on editing, one words the message about a duplicate.
 */
import type { IdentifyingField } from '../../../contracts/rules';
import type { Branch, StaffUser } from '../../platform/host';

/** Who records somebody new, and where. */
export const recordedBy = ({ branch, user }: { branch?: Branch; user?: StaffUser }) => ({
  branch: { _id: branch?._id ?? '', branchName: branch?.name ?? '' },
  user: { _id: user?._id ?? '', name: user?.name ?? '' },
});

/** Staff may change suppliers and themselves; branches and colleagues are the owner's. */
export function mayEditContact(user: StaffUser | undefined, contact: { _id: string; contactType?: string }): boolean {
  // Decided before the contact is looked at, so a leader may change branches as well.
  if (user?.role === 'leader') return true;
  return contact.contactType === 'user' ? contact._id === user?._id : contact.contactType !== 'branch';
}

const CONTACT_FIELDS: Record<IdentifyingField, string> = {
  name: 'ชื่อผู้ติดต่อ',
  phoneNumber: 'โทรศัพท์ผู้ติดต่อ',
  email: 'อีเมลผู้ติดต่อ',
  taxId: 'เลขประจำตัวผู้เสียภาษี',
};

export function duplicateContactText(field: IdentifyingField, value: string, hasBranchName: boolean): string {
  // With a branch name the field plays no part in the text; otherwise its label stands before the
  // value.
  const what = hasBranchName ? `ข้อมูลผู้ติดต่อ "${value}" มีชื่อสาขา` : `${CONTACT_FIELDS[field]} "${value}"`;
  return `${what} ซ้ำกับที่มีในระบบ โปรดลองใหม่อีกครั้ง`;
}
