import type { Bookkeeping } from '../../../contracts/rules';
import { BaseModel, type ContactFields } from '../../core/records';

/** A supplier or another party of the documents; also the shop itself, its branches and its staff. */
export type ContactRecord = ContactFields &
  Bookkeeping & {
    mainBranch?: boolean;
    /** The PIN's hash, or the four digits of a record from before PINs were hashed. */
    pin?: string;
  };

export const docIdOf = (id: string): string => BaseModel.convertIdToDocId(id);
