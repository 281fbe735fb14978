import { PosItem, type DocumentLine, type TradeDocument } from '../../core/documents';
import type { DocumentFooterData } from './foot-rules';

/**
 * Gives a new model the form's lines and bill prices, and calculates it. The foot of the form is drawn from such a
 * model too, so what is shown is what is stored. Lines without a quantity are left out.
 */
export function priceDocument<Model extends TradeDocument>(
  model: Model,
  lines: readonly DocumentLine[],
  { billPrices }: Pick<DocumentFooterData, 'billPrices'>,
): Model {
  const vat = billPrices.find(({ slug, enabled }) => slug === 'vat7' && enabled);
  model.setVAT(!!vat, vat?.isInclude);
  model.setBillPrices(billPrices);
  for (const line of lines)
    model.addItem(Object.assign(new PosItem(), line), line.quantity ?? 0, { unit: line.unit }, true);
  model.ifMultipleVATTypeInItemsThenSetDiscountBillPriceToZero();
  model.calculate();
  return model;
}
