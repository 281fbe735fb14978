import {
  billedNotes,
  productLines,
  toNumber,
  withoutNoise,
  type DocumentSummary,
  type StoredReceipt,
  type StoredReceiptLine,
} from '../../../../contracts/rules';
import { takenLots, type TakenLot } from '../../../core/documents';
import { ITEM_TYPES } from '../../../core/records';

/** A line of a receipt, or of a billing note inside one: those have no `name` and no `vat`. */
export type SoldLine = Partial<StoredReceiptLine>;

/** What one line has sold out of one lot. Both sales reports are sums of these, and so agree with each other. */
export interface SoldGoods {
  line: SoldLine;
  lotNo?: string;
  quantity: number;
  /** Price, discount and cost are of one piece. The discount is the line's own with its share of the bill's. */
  price: number;
  discount: number;
  cost: number;
  /** Their share of the bill's VAT. */
  vat: number;
  total: number;
  profit: number;
}

/** How the rows of both reports name their goods. */
export interface GoodsName {
  _id?: string;
  itemType?: string;
  category?: string;
  barcode?: string;
  displayName?: string;
  unitName?: string;
  lotNo?: string;
}

export interface GoodsSums {
  sumSubtotal: number;
  sumDiscount: number;
  sumCost: number;
  sumProfit: number;
}

/** Lines with the foot that belongs to them. */
type Bill = Pick<DocumentSummary, 'items' | 'billPrices'>;

/** The foot of a receipt over merged notes lacks some of their discounts: each note's own foot counts. */
const billsOf = (receipt: StoredReceipt): Bill[] =>
  receipt.itemType === 'document' ? billedNotes(receipt) : [receipt];

/** A receipt is stored as it came: one that can't be read must not fail the report of all others. */
const footOf = ({ billPrices }: Bill) => (Array.isArray(billPrices) ? billPrices.filter(Boolean) : []);

const footPrice = (bill: Bill, slug: string) => footOf(bill).find(entry => entry.slug === slug)?.price;

function discountOf(bill: Bill): number {
  const discount = footOf(bill).find(({ slug, enabled }) => slug === 'discount' && enabled !== false);
  return Math.abs(toNumber(discount?.price));
}

const lineDiscount = (line: SoldLine): number => Math.abs(toNumber(line.discountPrice));

const lineAmount = (line: SoldLine): number =>
  (toNumber(line.pricePerUnit) - lineDiscount(line)) * toNumber(line.quantity);

const lineVAT = (line: SoldLine): number => Math.max(0, line.vat ?? toNumber(line.total) - toNumber(line.subtotal));

const linesOf = (bill: Bill): SoldLine[] => productLines(bill) ?? [];

const sumOf = <Entry>(entries: readonly Entry[], amount: (entry: Entry) => number): number =>
  entries.reduce((sum, entry) => sum + amount(entry), 0);

const shareOf = (part: number, whole: number): number => (whole > 0 ? Math.min(1, Math.max(0, part / whole)) : 0);

/** What was taken off the receipt as a whole: below 0, and in percent of the goods that it was taken from. */
export function billDiscount(receipt: StoredReceipt): { discountPrice: number; discountPercentage: number } {
  const bills = billsOf(receipt);
  const discount = sumOf(bills, discountOf);
  const share = shareOf(discount, sumOf(bills.flatMap(linesOf), lineAmount));
  return { discountPrice: withoutNoise(0 - discount), discountPercentage: withoutNoise(100 * share) };
}

/** Null for a receipt without VAT. */
export const billVAT = (receipt: StoredReceipt): number | null => footPrice(receipt, 'vat7') ?? null;

/** The goods of a receipt. Their discounts add up to those that were given, and their VAT to what was charged. */
export function soldGoods(receipt: StoredReceipt): SoldGoods[] {
  return billsOf(receipt).flatMap(bill => {
    const lines = linesOf(bill);
    // Of the goods after their own discounts. The grand total won't do: it may be rounded, and hold VAT on top.
    const discountShare = shareOf(discountOf(bill), sumOf(lines, lineAmount));
    const vatShare = shareOf(toNumber(footPrice(bill, 'vat7')), sumOf(lines, lineVAT));
    return lines.flatMap(line => {
      const price = toNumber(line.pricePerUnit);
      const discount = lineDiscount(line) + (price - lineDiscount(line)) * discountShare;
      return lotsOf(line).map(({ lot, quantity, costPerUnit: cost }) => {
        const total = (price - discount) * quantity;
        const vat = lineVAT(line) * vatShare * shareOf(quantity, toNumber(line.quantity));
        const profit = total - cost * quantity;
        return { line, lotNo: lot?.lotNo, quantity, price, discount, cost, vat, total, profit };
      });
    });
  });
}

/** Whatever its lots say, a line has sold its own quantity: no more and no less. */
function lotsOf(line: SoldLine): TakenLot[] {
  const lots = takenLots(line);
  let left = toNumber(line.quantity);
  return lots.flatMap((lot, place) => {
    if (place && left <= 0) return [];
    const quantity = place === lots.length - 1 ? left : Math.min(lot.quantity, left);
    left = withoutNoise(left - quantity);
    return { ...lot, quantity };
  });
}

/** Only the fields that have a value. */
export function goodsName({ line, lotNo }: SoldGoods): GoodsName {
  const name: GoodsName = {
    _id: line._id,
    itemType: ITEM_TYPES.find(({ value }) => value === line.itemType)?.name ?? line.itemType,
    category: line.category?.name,
    barcode: line.barcode || line.unit?.barcode || undefined,
    displayName: line.name || line.displayName,
    unitName: line.unit?.name,
    lotNo,
  };
  return Object.fromEntries(Object.entries(name).filter(([, value]) => value));
}

export const noGoods = (): GoodsSums => ({ sumSubtotal: 0, sumDiscount: 0, sumCost: 0, sumProfit: 0 });

export function addGoods(sums: GoodsSums, { quantity, price, discount, cost, profit }: SoldGoods): void {
  sums.sumSubtotal += price * quantity;
  sums.sumDiscount += discount * quantity;
  sums.sumCost += cost * quantity;
  sums.sumProfit += profit;
}

/** Amounts as they are stored. Sums are made of the exact ones, and lose their noise last. */
export const stored = <Name extends string>(amounts: Record<Name, number>): Record<Name, number> =>
  Object.fromEntries(
    Object.entries<number>(amounts).map(([name, amount]) => [name, withoutNoise(amount) || 0]),
  ) as Record<Name, number>;
