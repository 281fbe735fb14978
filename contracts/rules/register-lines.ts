import { toNumber, withoutNoise } from './numbers';
import type { DocumentLink, LotArrival, Party, StockLot, StoredReceipt, StoredReceiptLine } from './records';
import { shopDay, shopDayOf } from './shop-day';
import { soldLines } from './sold-lines';

/** The register of purchases, ข.ย.9, is filled from goods receipts; the others from receipts. */
export const PURCHASE_REGISTER = 'report9';
export const SALE_REGISTERS = ['report10', 'report11', 'report12', 'report13'];
/** Their forms name the lot, so each lot of a sale has a line of its own. */
const BY_LOT = ['report10', 'report11'];

/** A register as the law calls it: "report11" is form ข.ย.11. Any other slug is its own name. */
export const getReportName = (slug: string): string => slug.replace(/^report(9|1[0-3])$/, 'ข.ย.$1');

/** One line of a drug register. */
export interface RegisterLine {
  date: string;
  from: Pick<Party, '_id' | 'name'>;
  to: Pick<Party, '_id' | 'name' | 'address' | 'province' | 'postalCode'>;
  itemId?: string;
  displayName: string;
  unit: { _id?: string; name?: string; weight?: number | null; weightUnit?: string };
  lotNo: string;
  quantity: number;
  manufacturer: string;
  /** Of the lot, what the register prints: a day's record is written anew with every sale in it. */
  stock: (Pick<StockLot, 'lotNo'> & LotArrival) | null;
  /** "deleted": the line is not printed. */
  status: '' | 'deleted';
  /** A line of a sale names its receipt; one of a purchase, its goods receipt and that one's order. */
  receipt?: DocumentLink;
  goodsReceipt?: DocumentLink;
  purchaseOrder?: DocumentLink;
}

/** What a month's register and the records that it is made of have in common. */
export interface RegisterHead {
  _id: string;
  name: string;
  branch: { _id: string; name?: string };
  /** Start of the month. */
  date: string;
  /** The month as "YYYYMM". */
  timeFormat: string;
  $updatedAt?: string;
}

/** A record of "reports": the lines of one day, in the order of time. */
export interface RegisterRecord extends RegisterHead {
  /** The register's slug. */
  type: string;
  items: RegisterLine[];
}

/** A record of "report_list": one register of one branch and month. */
export interface RegisterMonth extends RegisterHead {
  reportType: string;
  /** Ids of its records in reading order: the register itself, then one for each day. */
  list: string[];
}

export interface RegisterEntries {
  /** The register's slug, "report9" to "report13". */
  register: string;
  lines: RegisterLine[];
}

/** Goods of a line that came from one lot, as far as that is known. */
interface Share {
  quantity: number;
  lot?: StockLot | null;
}

/** A return is no delivery: goods that came back stay on the sheet of the lot that they were first sold from. */
export const arrivalOf = ({ arrival, addedQuantity, date, goodsReceipt }: StockLot): LotArrival =>
  arrival ?? { addedQuantity, date, goodsReceipt };

/** What a receipt enters into the registers. */
export function registerEntries(receipt: StoredReceipt): RegisterEntries[] {
  const sold = soldLines(receipt).filter(line => toNumber(line.quantity));
  return SALE_REGISTERS.map(register => ({
    register,
    lines: sold
      .filter(line => line.reports?.includes(register))
      .flatMap(line => {
        const shares = BY_LOT.includes(register) ? sharesOf(line) : [{ quantity: toNumber(line.quantity) }];
        // A number typed into a billing note counts only where the stock knows none.
        const typed = shares.some(({ lot }: Share) => lot?.lotNo) ? '' : (line.lotNo ?? '');
        return shares.map(share => saleLine(receipt, line, share, typed));
      }),
  })).filter(entries => entries.lines.length);
}

/** They add up to the line's quantity. Until the sale is settled, all of it counts to the lot that the till showed. */
function sharesOf(line: StoredReceiptLine): Share[] {
  let left = toNumber(line.quantity);
  if (!line.useStocks?.length) return [{ quantity: left, lot: line.stock ?? line.stocks?.[0] }];
  const shares: Share[] = [];
  // What was sold beyond the stock came from no lot.
  for (const lot of line.useStocks.filter(({ negative }) => !negative)) {
    const quantity = Math.min(left, toNumber(lot.quantity));
    if (quantity <= 0) continue;
    shares.push({ quantity, lot });
    left = withoutNoise(left - quantity);
  }
  return left ? [...shares, { quantity: left }] : shares;
}

function saleLine(
  receipt: StoredReceipt,
  line: StoredReceiptLine,
  { quantity, lot }: Share,
  typed: string,
): RegisterLine {
  const { _id, name, weight, weightUnit } = line.unit ?? {};
  const { to } = receipt;
  return {
    date: receipt.paidAt || receipt.date,
    from: { _id: receipt.from?._id, name: receipt.from?.name ?? receipt.branch?.name },
    to: { _id: to?._id, name: to?.name, address: to?.address, province: to?.province, postalCode: to?.postalCode },
    itemId: line._id,
    displayName: line.displayName || line.name,
    unit: { _id, name, weight, weightUnit },
    lotNo: lot?.lotNo || typed,
    quantity,
    manufacturer: line.manufacturer ?? '',
    stock: lot ? { lotNo: lot.lotNo, ...arrivalOf(lot) } : null,
    status: receipt._deleted || String(receipt.status).startsWith('canceled') ? 'deleted' : '',
    receipt: { _id: receipt._id ?? '', documentNo: receipt.documentNo },
  };
}

const monthName = new Intl.DateTimeFormat('th-TH', { month: 'long', timeZone: 'UTC' });

/** Where the lines of a moment stand: the lines of a day make one record, the records of a month one register. */
export function registerPlace(register: string, moment: Date, utcOffsetMinutes?: number) {
  const day = shopDay(moment, utcOffsetMinutes).name;
  const first = `${day.slice(0, 7)}-01`;
  return {
    day,
    timeFormat: day.slice(0, 7).replace('-', ''),
    date: shopDayOf(first, utcOffsetMinutes).start.toISOString(),
    name: `${getReportName(register)} ${monthName.format(new Date(first))} ${day.slice(0, 4)}`,
  };
}
