import type { FieldChoice } from '../../../../contracts/field-choice';

const whole = (...names: string[]): FieldChoice => Object.fromEntries(names.map(name => [name, true]));

const LOT = whole('lotNo', 'quantity', 'costPerUnit', 'unitName', 'fromUnitName', 'negative');
const FOOT = whole('slug', 'price', 'enabled');
const LINE: FieldChoice = {
  ...whole('_id', 'name', 'displayName', 'itemType', 'barcode', 'stockStatus'),
  ...whole('quantity', 'pricePerUnit', 'discountPrice', 'subtotal', 'vat', 'total'),
  category: whole('_id', 'name'),
  product: whole('category', 'itemType'),
  unit: whole('name', 'barcode', 'costPerUnit'),
  stock: LOT,
  stocks: LOT,
  useStocks: LOT,
};

/** All that the sales reports get to see of a receipt. A month of whole ones is some 70 MB. */
export const COUNTED_FIELDS: FieldChoice = {
  ...whole('_id', '_deleted', 'status', 'documentNo', 'paidAt', 'date', 'itemType'),
  ...whole('subtotal', 'grandTotal', 'change', 'paymentChannel'),
  from: whole('name'),
  to: whole('_id', 'name', 'customerType'),
  billPrices: FOOT,
  // Lines, or billing notes with lines and a foot of their own.
  items: { ...LINE, items: LINE, billPrices: FOOT },
};
