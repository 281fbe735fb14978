import type { Party } from '../../../contracts/rules';

/** A customer or contact as a page holds it: the stored record, a row of a list, or the copy in a document. */
export type ShownParty = Party & { _rev?: string; contactType?: string; role?: string; avatar?: unknown };

export const isCustomer = (party: Pick<Party, '_id'> | null | undefined): boolean =>
  party?._id?.startsWith('customers:') ?? false;

/** The line under a name; empty when nothing is known. */
export const wayToReach = ({ phoneNumber, email, address }: Party): string => phoneNumber || email || address || '';
