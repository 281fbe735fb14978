/*
 * Builds the documents and the cloud write of one test sale from its number and the current stock
 * document.
 */
import type { CloudWrite } from '../../../contracts/cloud';
import type { NewDocument, StoredDocument } from '../../../contracts/database';

export const FIRST_STOCK = 1_000_000;

/** Everything that one sale writes: it stands or falls together. */
export function sale(number: number, stock: StoredDocument): { docs: NewDocument[]; cloud: CloudWrite[] } {
  // Padding makes ids sort by number: 12 becomes "00000012".
  const key = String(number).padStart(8, '0');
  // The remark's length jumps between 0 and 19,999 characters, so records fall on both sides of
  // the 8192-byte page: sale 1 has 7,919, sale 2 has 15,838.
  return {
    docs: [
      { _id: `receipts:${key}`, documentNo: key, remark: 'x'.repeat((number * 7919) % 20_000) },
      { _id: `inventory_stocks:pending:${key}`, quantity: -1 },
      { ...stock, quantity: Number(stock['quantity']) - 1 },
    ],
    cloud: [{ collection: 'item_histories', key, kind: 'set', fields: { quantity: 1 } }],
  };
}
