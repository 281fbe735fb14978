import {
  shopDay,
  shopDayOf,
  type DocumentLink,
  type Party,
  type StockLot,
  type StoredReceipt,
  type StoredReceiptLine,
} from '../../contracts/rules';
import { soldLines } from './receipt-lots';

/** The registers of sales; the register of purchases, ข.ย.9, is filled from goods receipts. */
const SALE_REGISTERS = ['report10', 'report11', 'report12', 'report13'];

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
  stock: Pick<StockLot, 'lotNo' | 'addedQuantity' | 'date' | 'goodsReceipt'> | null;
  /** "deleted": the line is not printed. */
  status: '' | 'deleted';
  /** A line of a sale names its receipt; one of a purchase, its goods receipt and that one's order. */
  receipt?: DocumentLink;
  goodsReceipt?: DocumentLink;
  purchaseOrder?: DocumentLink;
}

export interface RegisterEntries {
  /** The register's slug, "report9" to "report13". */
  register: string;
  lines: RegisterLine[];
}

/** What a receipt enters into the registers. */
export function registerEntries(receipt: StoredReceipt): RegisterEntries[] {
  const lines = soldLines(receipt);
  return SALE_REGISTERS.map(register => ({
    register,
    lines: lines.filter(line => line.reports?.includes(register)).map(line => registerLine(receipt, line)),
  })).filter(entries => entries.lines.length);
}

function registerLine(receipt: StoredReceipt, line: StoredReceiptLine): RegisterLine {
  const { _id, name, weight, weightUnit } = line.unit ?? {};
  const lots = [line.useStocks, line.stocks, line.stock ? [line.stock] : []].find(some => some?.length) ?? [];
  const { to } = receipt;
  const [lot] = lots;
  return {
    date: receipt.paidAt ?? receipt.date,
    from: { _id: receipt.from?._id, name: receipt.from?.name ?? receipt.branch?.name },
    to: { _id: to?._id, name: to?.name, address: to?.address, province: to?.province, postalCode: to?.postalCode },
    itemId: line._id,
    displayName: line.displayName || line.name,
    unit: { _id, name, weight, weightUnit },
    lotNo: [...new Set(lots.map(lot => lot.lotNo).filter(Boolean))].join(', ') || (line.lotNo ?? ''),
    quantity: line.quantity ?? 0,
    manufacturer: line.manufacturer ?? '',
    stock: lot
      ? { lotNo: lot.lotNo, addedQuantity: lot.addedQuantity, date: lot.date, goodsReceipt: lot.goodsReceipt }
      : null,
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
    name: `ข.ย.${register.replace('report', '')} ${monthName.format(new Date(first))} ${day.slice(0, 4)}`,
  };
}
