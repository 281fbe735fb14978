import { SALE_REGISTERS } from '../../../contracts/rules';
import type { DocumentLine, Receipt } from '../../core/documents';

/** The first line that may not be sold to a nameless buyer. */
export function invalidReport(receipt: Pick<Receipt, 'to' | 'items'>): DocumentLine | undefined {
  if (receipt.to?._id) return undefined;
  return receipt.items.find(({ reports }) => reports?.some(slug => SALE_REGISTERS.includes(slug)));
}
