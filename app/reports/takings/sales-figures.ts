/*
 * Holds the period limits, facts and summary rows that the sales reports have in common. The facts
 * and the summary are built from the same sums, and both take their profit percentage from one
 * function, so they differ only in rounding.
 */
import { addMonths } from 'date-fns';
import type { DailyReport } from '../../core/reports';
import { figureText, type FactForms, type PeriodLimits, type ReportFact, type SummaryTable } from '../frame';

/** The sums that both sales reports have. */
type GoodsSums = Pick<DailyReport, 'sumSubtotal' | 'sumDiscount' | 'sumVat' | 'sumCost' | 'sumProfit'>;

/**
 * A function rather than a constant, so that the upper limit moves with the current date on each
 * call.
 */
export const salesPeriodLimits = (): PeriodLimits => ({
  minDate: new Date(2022, 0, 1),
  maxDate: addMonths(new Date(), 6),
});

/**
 * Profit is measured against cost, not against sales: 223 on 777 gives 28.7. With a cost of zero
 * or none it answers 100, which avoids a division by zero.
 */
const profitPercentage = ({ sumProfit = 0, sumCost = 0 }: GoodsSums): number =>
  sumCost > 0 ? (100 * sumProfit) / sumCost : 100;

/**
 * Zero and a missing amount count as 'danger' too.
 */
export const toneOf = (amount = 0): ReportFact['tone'] => (amount > 0 ? 'success' : 'danger');

export const periodFacts = ({ date }: Pick<DailyReport, 'date'>, forms: FactForms): ReportFact[] => [
  { label: 'start_date', value: forms.date(date?.start) },
  { label: 'end_date', value: forms.date(date?.end) },
];

export const goodsFacts = (sums: GoodsSums, { baht }: FactForms): ReportFact[] => [
  { label: 'subtotal', value: baht(sums.sumSubtotal), tone: 'primary' },
  { label: 'discount', value: baht(sums.sumDiscount), tone: 'primary' },
  { label: 'vat', value: baht(sums.sumVat), tone: 'primary' },
  { label: 'cost', value: baht(sums.sumCost), tone: 'primary', isCost: true },
  {
    label: 'profit',
    suffix: ` (${figureText(profitPercentage(sums), '.0-2')}%)`,
    value: baht(sums.sumProfit),
    tone: toneOf(sums.sumProfit),
    isCost: true,
  },
];

export const sumText = (sum = 0): string => figureText(sum, '.2-4');

const costSummary = (sums: GoodsSums): SummaryTable['rows'] => [
  ['เฉพาะต้นทุน', sumText(sums.sumCost)],
  [`กำไร/ขาดทุน (${sumText(profitPercentage(sums))}%)`, sumText(sums.sumProfit), 'bold'],
];

/**
 * Costs are left out of these rows here, whereas `goodsFacts` only marks them with `isCost`.
 */
export const goodsSummary = (sums: GoodsSums, hidesCosts: boolean): SummaryTable['rows'] => [
  ['เฉพาะสินค้า', sumText(sums.sumSubtotal)],
  ['เฉพาะส่วนลด', sumText(sums.sumDiscount)],
  ['เฉพาะภาษีขาย', sumText(sums.sumVat)],
  ...(hidesCosts ? [] : costSummary(sums)),
];
