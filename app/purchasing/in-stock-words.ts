import type { GoodsReceipt } from '../core/documents';
import { dateInWords } from '../core/utils';

const DEEDS = { edit: 'แก้ไข', cancel: 'ยกเลิก', add: 'นำเข้าซ้ำ' };

/** Why nothing more is done with a goods receipt whose goods are in stock. */
export function inStockWords({ addedAt }: Pick<GoodsReceipt, 'addedAt'>, deed: keyof typeof DEEDS): string {
  const moment = dateInWords(addedAt, 'dd/MM/yyyy, HH:mm', '-');
  return `ใบรับสินค้านี้ ได้นำเข้าสต๊อกสินค้าแล้ว เมื่อวันที่ "${moment}" จึงไม่อนุญาตให้${DEEDS[deed]}`;
}
