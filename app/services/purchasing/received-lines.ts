import {
  PURCHASE_REGISTER,
  toNumber,
  type DocumentLink,
  type ItemRecord,
  type UnitRecord,
} from '../../../contracts/rules';
import type { DocumentLine, GoodsReceipt } from '../../core/documents';
import { dateInWords } from '../../core/utils';
import type { LotData } from '../stock';

/** What is told of a line's goods as they enter the stock. */
export interface LotEntry {
  isRegistered: boolean;
  lotNo: string;
  manufacturedDate: string;
  expiredDate: string;
}

/** A line keeps what was typed in the document; what was told at the adding stands in its `stock`. */
export type GoodsReceiptStockLine = DocumentLine & {
  goodsReceipt?: DocumentLink;
  purchaseOrder?: DocumentLink;
  originalReports?: string[];
};

/** What the document itself says of a line's goods. */
export const lotEntryOf = ({ reports, lotNo, manufacturedDate, expiredDate }: DocumentLine): LotEntry => ({
  isRegistered: !!reports?.includes(PURCHASE_REGISTER),
  lotNo: lotNo ?? '',
  manufacturedDate: manufacturedDate ?? '',
  expiredDate: expiredDate ?? '',
});

/** The document's lines as they are added, one entry for each. */
export function stockLines(
  { _id, documentNo, purchaseOrder, items }: Pick<GoodsReceipt, '_id' | 'documentNo' | 'purchaseOrder' | 'items'>,
  entries: readonly LotEntry[],
): GoodsReceiptStockLine[] {
  return items.map((line, index) => {
    const { isRegistered, ...lot } = entries[index];
    const reports = line.reports ?? [];
    return {
      goodsReceipt: { _id, documentNo },
      purchaseOrder: purchaseOrder ?? {},
      ...line,
      stock: { ...line.stock, ...lot },
      reports: isRegistered ? [...new Set([...reports, PURCHASE_REGISTER])] : [],
      originalReports: reports,
    };
  });
}

export const bringsGoods = ({ _id, unit, quantity }: DocumentLine): boolean =>
  !!_id && !!unit?.name && toNumber(quantity) !== 0;

/** The line's unit as the product has it today. One that was deleted and made anew is known by its name. */
export const unitOfLine = ({ units = [] }: ItemRecord, { unit }: DocumentLine): UnitRecord | undefined =>
  units.find(({ _id }) => _id && _id === unit?._id) ?? units.find(({ name }) => name === unit?.name);

function receivedRemark({ from, documentNo }: Pick<GoodsReceipt, 'from' | 'documentNo'>, date: string): string {
  const source = `${from?.name ?? ''} "${documentNo}"`.trim();
  return `ใบรับสินค้า ${source}, วันที่นำเข้า ${dateInWords(date, 'dd/MM/yy', '-')}`;
}

export function lotData(
  received: GoodsReceipt,
  { quantity, pricePerUnit, stock }: DocumentLine,
  date: string,
): LotData {
  const { _id, documentNo, from, purchaseOrder } = received;
  return {
    date,
    addedQuantity: toNumber(quantity),
    costPerUnit: pricePerUnit ?? '',
    remark: receivedRemark(received, date),
    lotNo: stock?.lotNo ?? '',
    manufacturedDate: stock?.manufacturedDate ?? '',
    expiredDate: stock?.expiredDate ?? '',
    purchaseOrder: { _id: purchaseOrder?._id ?? null, documentNo: purchaseOrder?.documentNo ?? null },
    goodsReceipt: { _id, documentNo, from: { _id: from?._id || null, name: from?.name || null } },
  };
}
