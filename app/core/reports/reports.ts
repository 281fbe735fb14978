/*
 * Holds finished reports and answers what their pages and files ask of them. A stored report is
 * copied onto a model by fillModel; its totals stay as they came, while the three counts of daily
 * sales are worked out from the receipts at each reading. Titles, dates and filter lines are left
 * to the functions of report-texts, so the models only choose which field to hand over. The lists
 * that start empty can be looped over before anything is filled in.
 */
import { toNumber, type Party, type PersonLink, type RecordDate } from '../../../contracts/rules';
import { recordModel } from '../records';
import {
  addressOf,
  channelFilterText,
  chosenNames,
  customerFilterText,
  momentText,
  periodTitle,
  plainTitle,
  type NamedChoice,
  type Period,
} from './report-texts';

export interface ReportFields {
  docId?: string;
  type?: string;
  name?: string;
  requestedAt?: string;
  /** The next part of a long report. */
  nextItemPageId?: string;
  options?: Record<string, unknown>;
  user?: PersonLink;
  branch?: PersonLink;
}

/** The part of a reported receipt that its counts need; the rest belongs to the report itself. */
export interface CountedReceipt {
  status?: string;
  toName?: string;
  items?: { quantity?: number | null }[];
}

/** What a reported receipt bears for the name of a walk-in customer. */
const NO_BUYER = '-';

/**
 * Both ways of cancelling count, whether or not the goods came back.
 */
const isCanceled = ({ status }: CountedReceipt) =>
  status === 'canceled_and_return' || status === 'canceled_and_no_return';

/** Daily sales. */
export class DailyReport<
  Row extends CountedReceipt = CountedReceipt,
  Item = Record<string, unknown>,
> extends recordModel<ReportFields>() {
  items: Item[] = [];
  receipts: Row[] = [];
  date?: Period;
  customer?: string;
  customerTypes?: string[];
  paymentChannel?: string[];
  /**
   * The sums and the receipt figures from here down come with the record; nothing in this class
   * adds them up, so changing the receipts doesn't change them.
   */
  sumGrandTotal?: number;
  sumSubtotal?: number;
  sumDiscount?: number;
  sumVat?: number;
  sumCost?: number;
  sumProfit?: number;
  sumChange?: number;
  minReceipt?: number;
  maxReceipt?: number;
  avgReceipt?: number;
  sumCash?: number;
  sumCreditCard?: number;
  sumQRCode?: number;
  sumHalfHalf?: number;

  /**
   * Filtered afresh at each reading, so the counts follow a replaced or changed list. All three
   * counts start from here and so agree on what is cancelled.
   */
  private get counted(): Row[] {
    return this.receipts.filter(receipt => !isCanceled(receipt));
  }

  /**
   * A getter without a setter: fillModel passes over a stored numReceipts, and toJSON leaves the
   * count out because it isn't a field of the object itself.
   */
  get numReceipts(): number {
    return this.counted.length;
  }

  get numCustomers(): number {
    // Counts receipts that bear a name, not different people: a customer who buys twice in the day
    // counts twice.
    return this.counted.filter(({ toName }) => !!toName && toName !== NO_BUYER).length;
  }

  get numItems(): number {
    // A receipt without a list of items adds no lines.
    const lines = this.counted.flatMap(({ items }) => items ?? []);
    // Adds quantities, not lines: 2 and 2.5 make 4.5. The starting 0 is the result for a day
    // without receipts.
    return lines.reduce((sum, { quantity }) => sum + toNumber(quantity), 0);
  }

  getTitle(): string {
    return periodTitle(this.name, this.date);
  }

  getCustomer(): string {
    return customerFilterText(this.customer);
  }

  getPaymentChannel(): string {
    return channelFilterText(this.paymentChannel);
  }
}

/** Sales by product. */
export class ProductReport<Row = Record<string, unknown>> extends recordModel<ReportFields>() {
  products: Row[] = [];
  date?: Period;
  categories?: NamedChoice[];
  itemTypes?: NamedChoice[];
  orderType?: string;
  sumSubtotal?: number;
  sumDiscount?: number;
  sumVat?: number;
  sumCost?: number;
  sumProfit?: number;

  getTitle(): string {
    return periodTitle(this.name, this.date);
  }

  getCategories(): string[] {
    return chosenNames(this.categories);
  }

  getItemTypes(): string[] {
    return chosenNames(this.itemTypes);
  }
}

/** Inventory. */
export class InventoryDailyReport<Row = Record<string, unknown>> extends recordModel<ReportFields>() {
  items: Row[] = [];
  date?: RecordDate;
  notice?: number | null;
  categories?: NamedChoice[];
  itemTypes?: NamedChoice[];
  numStocks?: number;
  /**
   * A stored field here, unlike the getter of the same name in DailyReport, so fillModel copies
   * it.
   */
  numItems?: number;
  sumQuantity?: number;
  numExpireds?: number;
  numAlmostExpireds?: number;
  numEmptyStocks?: number;
  numMinStocks?: number;
  sumAddedCost?: number;
  sumCost?: number;
  sumPrice?: number;

  getTitle(): string {
    // The date here is a single moment, not a period, so it stays out of the title and getDate
    // writes it.
    return plainTitle(this.name);
  }

  getDate(): string {
    return momentText(this.date);
  }

  getCategories(): string[] {
    return chosenNames(this.categories);
  }

  getItemTypes(): string[] {
    return chosenNames(this.itemTypes);
  }
}

/** Goods receipts. */
export class GoodsReceiptDailyReport<
  Row = Record<string, unknown>,
  Item = Record<string, unknown>,
> extends recordModel<ReportFields>() {
  items: Item[] = [];
  goodsReceipts?: Row[];
  date?: RecordDate | Period;
  /**
   * The three parties may be an empty text as well as null; the methods below turn it into null
   * before they read a field.
   */
  to?: Party | '' | null;
  from?: Party | '' | null;
  contact?: Party | '' | null;
  numGoodsReceipts?: number;
  numItems?: number;
  sumQuantity?: number;
  sumCost?: number;
  sumGrandTotal?: number;
  minGoodsReceipt?: number;
  maxGoodsReceipt?: number;
  avgGoodsReceipt?: number;

  getTitle(): string {
    return plainTitle(this.name);
  }

  getDate(): string {
    return momentText(this.date as RecordDate);
  }

  getToDetail(): string {
    return (this.to || null)?.name || '';
  }

  getToAddress(): string {
    return addressOf(this.to || null);
  }

  getContactDetail(): string {
    // The contact's name goes first, and the sender's is used where the contact is missing or
    // nameless.
    return (this.contact || null)?.name || (this.from || null)?.name || '';
  }

  getContactAddress(): string {
    // Chosen by _id, not by name: a contact without an _id is passed over for the sender. One with
    // an _id but no address gives an empty text, and the sender isn't asked.
    return addressOf(this.contact || null, this.from || null);
  }
}

/** Sale prices. */
export class SalePriceReport<Row = Record<string, unknown>> extends recordModel<ReportFields>() {
  /**
   * Has no empty list to start with, so readers must allow for undefined.
   */
  items?: Row[];
  date?: RecordDate;

  getTitle(): string {
    return plainTitle(this.name);
  }

  getDate(): string {
    return momentText(this.date);
  }
}
