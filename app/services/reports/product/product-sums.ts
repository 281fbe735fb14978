import type { StoredReceipt } from '../../../../contracts/rules';
import { compareNames } from '../../../core/text';
import {
  addGoods,
  goodsName,
  noGoods,
  soldGoods,
  stored,
  type GoodsName,
  type GoodsSums,
  type SoldGoods,
  type SoldLine,
} from '../takings/sold-goods';

/** By name, or by what was sold: the most or the least first. */
export type ProductOrder = 'all' | 'high' | 'low';

type Figure = 'Cost' | 'Price' | 'Discount';

/** Prices are those after the discount. `cost`, `price` and `discount` are those of the first sale. */
type Amounts = Record<
  | `${'min' | 'max'}${Figure}`
  | Lowercase<Figure>
  | 'totalCost'
  | 'totalDiscount'
  | 'quantity'
  | 'total'
  | 'profit'
  | 'vat',
  number
>;

/** The sales of one product in one unit. */
export type ReportedProduct = GoodsName & Amounts & Record<`avg${Figure}`, number>;

export interface ProductTotals extends GoodsSums {
  sumVat: number;
}

/** Receipts are added one by one; only the sums of each product are kept. */
export class ProductSums {
  private readonly products = new Map<string | symbol, { name: GoodsName; amounts: Amounts }>();
  private readonly sums: ProductTotals = { ...noGoods(), sumVat: 0 };

  constructor(private readonly isChosen: (line: SoldLine) => boolean) {}

  add(receipt: StoredReceipt): void {
    for (const sold of soldGoods(receipt)) {
      const { line } = sold;
      // A line that was reduced to nothing has no price that anybody paid.
      if (!sold.quantity || !this.isChosen(line)) continue;
      addGoods(this.sums, sold);
      this.sums.sumVat += sold.vat;
      const key = line.unit?.name ? `${line._id} ${line.unit.name}` : Symbol();
      if (!this.products.has(key)) this.products.set(key, { name: goodsName(sold), amounts: firstAmounts(sold) });
      addSale(this.products.get(key)!.amounts, sold);
    }
  }

  get totals(): ProductTotals {
    return stored(this.sums);
  }

  rows(order: ProductOrder): ReportedProduct[] {
    const rows = [...this.products.values()].map(({ name, amounts }) => {
      const mean = (sum: number) => Math.max(0, sum) / amounts.quantity;
      const { totalCost, total, totalDiscount } = amounts;
      const means = { avgCost: mean(totalCost), avgPrice: mean(total), avgDiscount: mean(totalDiscount) };
      return { ...name, ...stored({ ...amounts, ...means }) };
    });
    if (order === 'high') return rows.sort((one, other) => other.total - one.total);
    if (order === 'low') return rows.sort((one, other) => one.total - other.total);
    return rows.sort((one, other) => compareNames(one.displayName, other.displayName));
  }
}

function firstAmounts({ cost, discount, price: listPrice }: SoldGoods): Amounts {
  const price = listPrice - discount;
  return {
    ...{ cost, minCost: cost, maxCost: cost, totalCost: 0 },
    ...{ price, minPrice: price, maxPrice: price, total: 0 },
    ...{ discount, minDiscount: 0, maxDiscount: 0, totalDiscount: 0 },
    ...{ quantity: 0, profit: 0, vat: 0 },
  };
}

function addSale(amounts: Amounts, { quantity, price, discount, cost, vat, total, profit }: SoldGoods): void {
  amounts.minCost = Math.min(amounts.minCost, cost);
  amounts.maxCost = Math.max(amounts.maxCost, cost);
  amounts.minPrice = Math.min(amounts.minPrice, price - discount);
  amounts.maxPrice = Math.max(amounts.maxPrice, price - discount);
  // The lowest of the discounts that were given.
  if (discount) amounts.minDiscount = Math.min(amounts.minDiscount || discount, discount);
  amounts.maxDiscount = Math.max(amounts.maxDiscount, discount);
  amounts.totalCost += cost * quantity;
  amounts.totalDiscount += discount * quantity;
  amounts.quantity += quantity;
  amounts.total += total;
  amounts.profit += profit;
  amounts.vat += vat;
}
