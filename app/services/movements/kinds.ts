/** What moved the goods. */
export enum MovementType {
  OPENING_BALANCE = 'opening_balance',
  GOODS_RECEIPT_RECEIVE = 'goods_receipt_receive',
  RETURN_IN = 'return_in',
  ADJUSTMENT_IN = 'adjustment_in',
  TRANSFER_IN = 'transfer_in',
  DIRECT_STOCK_IN = 'direct_stock_in',
  /**
   * In neither list below, so the sign of the quantity decides.
   */
  IMPORT_STOCK = 'import_stock',
  /**
   * Counts as inward: taking away a shortfall raises the stock.
   */
  REMOVE_NEGATIVE_STOCK = 'remove_negative_stock',
  SALE = 'sale',
  RETURN_OUT = 'return_out',
  ADJUSTMENT_OUT = 'adjustment_out',
  TRANSFER_OUT = 'transfer_out',
  DIRECT_STOCK_OUT = 'direct_stock_out',
  REMOVE_STOCK = 'remove_stock',
  DELIVERY_NOTE_OUT = 'delivery_note_out',
  /**
   * In neither list below. MovementMapper.toMovement settles it as inward before it asks
   * directionOf, which alone would call a quantity of -3 outward.
   */
  SALE_CANCEL = 'sale_cancel',
  STOCK_COUNT_ADJUSTMENT = 'stock_count_adjustment',
}

export enum MovementDirection {
  IN = 'in',
  OUT = 'out',
}

export enum MovementReferenceType {
  RECEIPT = 'receipt',
  DELIVERY_NOTE = 'delivery_note',
  PURCHASE_ORDER = 'purchase_order',
  GOODS_RECEIPT = 'goods_receipt',
  BILLING_NOTE = 'billing_note',
  MANUAL_ADJUSTMENT = 'manual_adjustment',
  STOCK_COUNT = 'stock_count',
  TRANSFER = 'transfer',
  SYSTEM = 'system',
  STOCK = 'stock',
  PRODUCT = 'product',
}

export enum MovementSource {
  DIRECT_STOCK = 'direct_stock',
  POS = 'pos',
  ADMIN = 'admin',
  IMPORT = 'import',
  MOBILE = 'mobile',
  SYSTEM = 'system',
  API = 'api',
}

/**
 * Typed as plain strings so that includes accepts any text. A new kind that goes one way must be
 * added here or to OUTWARD, or else its sign decides.
 */
const INWARD: readonly string[] = [
  MovementType.OPENING_BALANCE,
  MovementType.GOODS_RECEIPT_RECEIVE,
  MovementType.RETURN_IN,
  MovementType.ADJUSTMENT_IN,
  MovementType.TRANSFER_IN,
  MovementType.DIRECT_STOCK_IN,
  MovementType.REMOVE_NEGATIVE_STOCK,
];

const OUTWARD: readonly string[] = [
  MovementType.SALE,
  MovementType.RETURN_OUT,
  MovementType.ADJUSTMENT_OUT,
  MovementType.TRANSFER_OUT,
  MovementType.DIRECT_STOCK_OUT,
  MovementType.REMOVE_STOCK,
  MovementType.DELIVERY_NOTE_OUT,
];

/** Most kinds go one way; the others go the way of their quantity's sign. An import may open with stock below zero. */
export function directionOf(type: string | undefined, quantity: number): MovementDirection {
  // The lists go before the sign: a sale of +2 is still outward. A missing type becomes an empty
  // string, which is in neither list.
  if (INWARD.includes(type ?? '')) return MovementDirection.IN;
  if (OUTWARD.includes(type ?? '')) return MovementDirection.OUT;
  // Zero counts as inward, as for a stock count that finds what the book says.
  return quantity < 0 ? MovementDirection.OUT : MovementDirection.IN;
}
