import type { CustomerHistory } from '../../services/people';

export interface BestSeller {
  name?: string;
  barcode?: string;
  total: number;
}

export interface HistorySummary {
  sumTotal: number;
  sumDiscount: number;
  sumOrders: number;
  /** These three are 0 without a purchase. */
  min: number;
  max: number;
  avg: number;
  /** Each product and unit once, the largest value first. */
  sortedItems: BestSeller[];
}

/** Nothing for what is absent or below zero. */
export const amountOf = (value: number | null | undefined): number | undefined =>
  typeof value === 'number' && value >= 0 ? value : undefined;

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);

/** Of every purchase, delivery notes and cancelled receipts among them. */
export function summaryOf(histories: readonly CustomerHistory[]): HistorySummary {
  const totals = histories.map(({ grandTotal }) => amountOf(grandTotal) ?? 0);
  const sellers = new Map<string, BestSeller>();
  for (const { _id, name, barcode, unitName, total } of histories.flatMap(({ items }) => items ?? [])) {
    const amount = amountOf(total);
    if (amount === undefined) continue;
    const seller = sellers.get(`${_id}:${unitName}`) ?? { name, barcode, total: 0 };
    sellers.set(`${_id}:${unitName}`, { ...seller, total: seller.total + amount });
  }
  return {
    sumTotal: sum(totals),
    sumDiscount: sum(histories.map(({ discount }) => amountOf(discount) ?? 0)),
    sumOrders: totals.length,
    min: totals.length ? Math.min(...totals) : 0,
    max: Math.max(0, ...totals),
    avg: sum(totals) / (totals.length || 1),
    sortedItems: [...sellers.values()].sort((a, b) => b.total - a.total),
  };
}
