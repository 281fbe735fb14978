/*
 * Turns paid receipts into the rows and totals of the daily report. The filter decides by buyer
 * and payment channel whether a receipt counts; DailySums then takes the accepted ones, keeps a
 * reduced row of each and adds to running sums for goods, money and channels. A receipt's payment
 * is either a split with an amount for each channel or the code of a single channel, and the
 * functions here handle both forms. The totals are derived from the running sums on reading, so
 * receipts can be added at any time before that.
 */
import { toNumber, toSatang, type PaymentSplit, type StoredReceipt } from '../../../../contracts/rules';
import { PaymentChannel } from '../../../core/records';
import {
  addGoods,
  billDiscount,
  billVAT,
  goodsName,
  noGoods,
  soldGoods,
  stored,
  type GoodsName,
  type GoodsSums,
  type SoldGoods,
} from '../takings/sold-goods';

export type ChannelName = keyof PaymentSplit;

export interface ReceiptFilter {
  customer: 'all' | 'customer' | 'no_customer';
  /** They count only with "customer". */
  customerTypes?: readonly string[];
  /**
   * A receipt passes when at least one of its channels is listed, so an empty list lets nothing
   * through.
   */
  paymentChannel: readonly ChannelName[];
}

/** One line of a receipt and one lot. */
export interface ReportedGoods extends GoodsName {
  vat: number;
  pricePerUnit: number;
  /** Of one piece, with its share of the bill's discount. */
  discountPrice: number;
  costPerUnit: number;
  quantity: number;
  total: number;
  profit: number;
}

export interface ReportedReceipt {
  documentNo: string;
  discountPercentage: number;
  /** The bill's discount, below 0. */
  discountPrice: number;
  grandTotal: number;
  subtotal: number;
  vatPrice: number | null;
  paidAt: string;
  status: string;
  change: number;
  paymentChannel: Partial<PaymentSplit> | number | null;
  fromName: string;
  toName: string;
  items: ReportedGoods[];
}

export interface DailyTotals extends GoodsSums {
  sumGrandTotal: number;
  sumVat: number;
  sumChange: number;
  minReceipt: number;
  maxReceipt: number;
  avgReceipt: number;
  /** What the sales have left in the drawer. */
  sumCash: number;
  sumCreditCard: number;
  sumQRCode: number;
  sumHalfHalf: number;
}

type Paid = Pick<StoredReceipt, 'paymentChannel' | 'grandTotal'>;

/**
 * Ties the names used in a split to the codes that a receipt with a single channel stores. The key
 * order also sets the order of CHANNEL_NAMES.
 */
const CHANNELS: Record<ChannelName, PaymentChannel> = {
  cash: PaymentChannel.CASH,
  credit: PaymentChannel.CREDIT,
  qrcode: PaymentChannel.QRCODE,
  halfHalf: PaymentChannel.HALFHALF,
};

export const CHANNEL_NAMES = Object.keys(CHANNELS) as ChannelName[];

/**
 * typeof null is "object" too, so a missing channel stored as null comes out as null here, the
 * same as a single code.
 */
const splitOf = ({ paymentChannel }: Paid) => (typeof paymentChannel === 'object' ? paymentChannel : null);

/** What was handed over through a channel. Split amounts hold the change; the total of a single channel doesn't. */
export const paidThrough = (receipt: Paid, channel: ChannelName): number =>
  toNumber(receipt.paymentChannel === CHANNELS[channel] ? receipt.grandTotal : splitOf(receipt)?.[channel]);

/**
 * The channels a receipt is filed under when it is filtered. A split of cash 100 and credit 0
 * counts as cash alone.
 */
function getPaymentChannels(receipt: Paid): ChannelName[] {
  const split = splitOf(receipt);
  const known = CHANNEL_NAMES.filter(name => split?.[name] !== undefined);
  // Without a split the stored code decides, and a code that is unknown or missing is filed under
  // cash.
  if (!known.length) return [CHANNEL_NAMES.find(name => CHANNELS[name] === receipt.paymentChannel) ?? 'cash'];
  const used = known.filter(name => paidThrough(receipt, name));
  // Goods that were given away belong to no channel more than to another.
  return used.length || known.length < CHANNEL_NAMES.length ? used : known;
}

export function passes(receipt: StoredReceipt, { customer, customerTypes, paymentChannel }: ReceiptFilter): boolean {
  const { _id, customerType } = receipt.to ?? {};
  // The types narrow the choice only where both sides name one: a buyer without a customerType
  // passes whatever types are asked for.
  const isOfType = !customerTypes?.length || !customerType || customerTypes.includes(customerType);
  // A buyer is known by the _id. A receipt with just a name in "to" belongs to no_customer.
  const isBuyer = { all: true, customer: !!_id && isOfType, no_customer: !_id }[customer];
  return isBuyer && getPaymentChannels(receipt).some(name => paymentChannel.includes(name));
}

/** Receipts are added one by one, and only what the report shows of them is kept. */
export class DailySums {
  readonly receipts: ReportedReceipt[] = [];
  private readonly goods = noGoods();
  private readonly money = { sumGrandTotal: 0, sumVat: 0, sumChange: 0 };
  /**
   * Channel amounts are summed in satang, hundredths of a baht, and divided by 100 in totals.
   */
  private readonly satang: PaymentSplit = { cash: 0, credit: 0, qrcode: 0, halfHalf: 0 };
  /**
   * Infinity lets the first receipt set the minimum, whatever its amount. It must not get out when
   * there are no receipts, which totals sees to.
   */
  private readonly range = { minReceipt: Infinity, maxReceipt: 0 };

  /**
   * The lots are worked out once and serve both the row and the sums, so the two agree.
   */
  add(receipt: StoredReceipt): void {
    const goods = soldGoods(receipt);
    const entry = reportedReceipt(receipt, goods);
    this.receipts.push(entry);
    for (const sold of goods) addGoods(this.goods, sold);

    const { money, satang, range } = this;
    const [grandTotal, change] = [positive(receipt.grandTotal), positive(receipt.change)];
    money.sumGrandTotal += grandTotal;
    money.sumVat += positive(billVAT(receipt));
    money.sumChange += change;
    range.minReceipt = Math.min(range.minReceipt, grandTotal);
    range.maxReceipt = Math.max(range.maxReceipt, grandTotal);
    // A split of cash 100 for a bill of 80 adds 100 here and loses the change of 20 below, which
    // leaves 80. With a single channel the bill of 80 is added and nothing is taken off. If a card
    // paid the 100, credit gets 100 and cash goes down by 20.
    for (const name of CHANNEL_NAMES) satang[name] += toSatang(paidThrough(receipt, name));
    // Change comes out of the drawer, also when a card or a transfer has paid too much.
    if (splitOf(receipt)) satang.cash -= toSatang(change);
  }

  get totals(): DailyTotals {
    // With no receipts the length of 0 stands in for the minimum and the average, which avoids
    // Infinity and a division by zero. Bills of 80 and 120 give an average of 100.
    const { goods, money, satang, range, receipts } = this;
    return stored({
      ...goods,
      ...money,
      minReceipt: receipts.length && range.minReceipt,
      maxReceipt: range.maxReceipt,
      avgReceipt: receipts.length && money.sumGrandTotal / receipts.length,
      sumCash: satang.cash / 100,
      sumCreditCard: satang.credit / 100,
      sumQRCode: satang.qrcode / 100,
      sumHalfHalf: satang.halfHalf / 100,
    });
  }
}

/**
 * Amounts below 0 count as 0, so a negative bill can't lower the sums or the minimum.
 */
const positive = (amount: unknown): number => Math.max(0, toNumber(amount));

/**
 * The VAT stays null where billVAT gives null, so such a receipt can be told from one whose VAT is
 * 0.
 */
function reportedReceipt(receipt: StoredReceipt, goods: readonly SoldGoods[]): ReportedReceipt {
  const vat = billVAT(receipt);
  return {
    documentNo: receipt.documentNo ?? '',
    ...billDiscount(receipt),
    ...stored({ grandTotal: positive(receipt.grandTotal), subtotal: positive(receipt.subtotal) }),
    ...(vat === null ? { vatPrice: null } : stored({ vatPrice: vat })),
    paidAt: receipt.paidAt || receipt.date,
    status: receipt.status ?? '',
    change: toNumber(receipt.change),
    paymentChannel: receipt.paymentChannel || null,
    fromName: receipt.from?.name ?? '',
    toName: receipt.to?.name || '-',
    items: goods.map(sold => {
      const { vat, price, discount, cost, quantity, total, profit } = sold;
      const amounts = { vat, pricePerUnit: price, discountPrice: discount, costPerUnit: cost, quantity, total, profit };
      return { ...goodsName(sold), ...stored(amounts) };
    }),
  };
}
