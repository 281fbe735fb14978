/*
 * Expands each bill price into labelled rows, in the order that `billPricesOf` gives.
 */
import { billPricesOf, joined, type DocumentPrintInput } from './print-input';

export type TotalRow = [label: string, amount: number | null | undefined];

const LABELS: Record<string, string> = { discount: 'ส่วนลดท้ายบิล', vat7: 'ภาษีมูลค่าเพิ่ม' };

/** The rows above the grand total: each bill price, with the sums that explain it. */
export function totalRows(input: DocumentPrintInput): TotalRow[] {
  const { totalBeforeDiscount: before, totalAfterDiscount: after, taxableValue, nonTaxableValue } = input;
  // Leaves out explanatory sums that are zero or missing; a bill price's own row is kept
  // regardless.
  const ifAny = (...rows: TotalRow[]) => rows.filter(([, amount]) => amount);
  return billPricesOf(input).flatMap(({ slug, name, priceType, value, price }) => {
    // Type 1 with a value of 7 gives "(7%)".
    const mark = priceType !== 1 ? '(฿)' : value ? `(${value}%)` : '';
    const own: TotalRow = [joined([LABELS[slug ?? ''] ?? name, mark]), price];
    if (slug === 'vat7')
      return [...ifAny(['มูลค่าไม่มีหรือยกเว้นภาษี', nonTaxableValue], [joined(['มูลค่าที่คำนวณภาษี', mark]), taxableValue]), own];
    // With 1000 before and 900 after, a discount gets three rows; with equal sums, just its own.
    if (slug !== 'discount' || before === after) return [own];
    return [...ifAny(['มูลค่าก่อนหักส่วนลด', before]), own, ...ifAny(['มูลค่าหลังหักส่วนลด', after])];
  });
}
