/*
 * Gives stored records the form in which pages hold and edit them. The interfaces describe stored
 * fields for the compiler only: recordModel returns the plain BaseModel, so such a field exists on
 * an object only once something assigns it, for instance fillModel or a clear method. Fields
 * declared in the classes themselves belong to the model. Contact hands its collection name up to
 * BaseModel, and Customer passes its own through Contact.
 */
import type { BranchLink, PersonLink, PriceRecord, UnitRecord } from '../../../contracts/rules';
import { recordModel } from './base-model';

export interface CategoryFields {
  id?: string;
  name?: string;
  code?: string;
  shortDescription?: string;
  description?: string;
  orderIndex?: number;
  $deletedAt?: string | null;
}

export class Category extends recordModel<CategoryFields>() {
  type = 'category';
  children: Category[] = [];

  /** An empty form. */
  clear(): void {
    // The _id stays, so the emptied form still stands for the same record.
    this.name = this.code = this.shortDescription = this.description = '';
    // Undefined rather than 0, because isPresent takes 0 for a value.
    this.orderIndex = undefined;
    this.children = [];
  }
}

export interface ContactFields {
  docId?: string;
  /** "user" for a member of staff, "branch" for a branch. */
  contactType?: string;
  role?: string;
  name?: string;
  avatar?: string;
  phoneNumber?: string;
  email?: string;
  taxId?: string;
  address?: string;
  province?: string;
  postalCode?: string;
  branchName?: string;
  branchCode?: string;
  pharmacistName?: string;
  licenseNo?: string;
  keywords?: string;
  slug?: string;
  _rev?: string;
  _key?: string;
  $createdAt?: string | null;
  $updatedAt?: string | null;
  $syncedAt?: string | null;
  $deletedAt?: string | null;
}

/** `index` and `charIndex` are the place and the index letter in the list that shows the record. */
export class Contact extends recordModel<ContactFields>() {
  type = 'contact';
  index?: number;
  charIndex?: string | null;

  /**
   * The default replaces undefined only; an explicit null stays and leaves the contact without a
   * collection name.
   */
  constructor(baseModelName: string | null = 'contacts', index?: number, charIndex?: string | null) {
    super(baseModelName);
    this.index = index;
    this.charIndex = charIndex;
  }

  setCharIndex(charIndex: string | null): void {
    this.charIndex = charIndex;
  }
}

export class Customer extends Contact {
  /**
   * Set after the Contact constructor has run, so 'customer' replaces 'contact'.
   */
  override type = 'customer';
  customerType?: string;
  remark?: string | null;

  constructor(index?: number, charIndex?: string | null) {
    super('customers', index, charIndex);
  }
}

export class ItemUnit extends recordModel<UnitRecord>() {
  /**
   * A stored unit without this field keeps the empty list when fillModel copies it.
   */
  override prices: PriceRecord[] = [];

  /** An empty form. */
  clear(): void {
    this.name = '';
    // Undefined numbers drop out of JSON text, whereas the null barcode below is written.
    this.contains = this.relateContains = this.sumQuantity = undefined;
    this.barcode = null;
    this.barcodes = [];
    this.prices = [];
  }
}

export interface PromotionFields {
  type?: string;
  name?: string;
  branchId?: string;
  promotionType?: string;
  status?: string;
  startDate?: string;
  endDate?: string;
  date?: string;
  user?: PersonLink;
  branch?: BranchLink;
  customerTypes?: string[];
  orderIndex?: number;
  _rev?: string;
  $deletedAt?: string | null;
}

const PROMOTION_STATUS = ['pending', 'active', 'expired', 'completed'];

/** Its lines and settings are those of the promotion forms. */
export class Promotion<Item = Record<string, unknown>, Data = unknown> extends recordModel<PromotionFields>() {
  items?: Item[];
  secondaryItems?: Item[] | null;
  data?: Data | null;

  constructor() {
    super('promotions');
  }

  /** A translation key; an unknown status comes back as it is. */
  get statusText(): string | undefined {
    // 'active' gives 'promotion.status.active', 'paused' stays 'paused'. There is no setter, so
    // fillModel must skip a stored statusText: assigning it would throw.
    return this.status && PROMOTION_STATUS.includes(this.status) ? `promotion.status.${this.status}` : this.status;
  }
}
