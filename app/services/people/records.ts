import type { Bookkeeping, BranchLink, PersonLink } from '../../../contracts/rules';
import { type ContactFields, type Customer } from '../../core/records';
import type { Avatar } from './avatars';

export type PartyFields = Omit<ContactFields, 'avatar'> &
  Bookkeeping & {
    avatar?: Avatar | null;
    /** Who recorded it, and where. */
    user?: PersonLink;
    branch?: BranchLink;
  };

/** A supplier or another party of the documents; also the shop itself, its branches and its staff. */
export type ContactRecord = PartyFields & {
  mainBranch?: boolean;
  /** The PIN's hash, or the four digits of a record from before PINs were hashed. */
  pin?: string;
};

export type CustomerRecord = PartyFields & Pick<Customer, 'customerType' | 'remark'>;

/** What somebody bought on one bill. */
export type CustomerHistory = {
  _id?: string;
  customerId?: string;
  branch?: BranchLink;
  createdAt?: string;
  title?: string;
  grandTotal?: number | null;
  discount?: number | null;
  /** Missing from the history of a delivery note. */
  receipt?: { _id?: string; documentNo?: string };
  receiptCanceledAt?: string | null;
  items?: {
    _id?: string;
    barcode?: string;
    name?: string;
    unitName?: string;
    quantity?: number | null;
    pricePerUnit?: number | null;
    subtotal?: number | null;
    total?: number | null;
  }[];
  _deleted?: boolean;
};
