import { toNumber, type UnitRecord } from '../../../contracts/rules';
import type { DocumentLine } from '../../core/documents';
import type { PickedLine } from '../picker';

/** A line as the form hands it out. */
export type DocumentItemLine = DocumentLine;

/** A row of the form. It is never changed in place. */
export type FormLine = Readonly<
  DocumentLine & {
    /** Stays with the row through edits, sorting and picking. */
    key: string;
    /** The expiring lot that it was picked as. */
    stockId?: string;
    unit: UnitRecord;
    quantity: number;
    pricePerUnit: number;
  }
>;

/** The first line of a product's unit and its further lots have this in common. */
const goodsOf = ({ _id, unit }: DocumentLine): string => `${_id} ${unit?.name}`;

const positive = (amount: unknown): number => Math.max(0, toNumber(amount));

function formLine(picked: PickedLine, unit: UnitRecord, held: Partial<FormLine>, isFirst: boolean): FormLine {
  const lot = (field: 'lotNo' | 'manufacturedDate' | 'expiredDate') => held[field] || (isFirst && picked[field]) || '';
  // A price of 0 is a price too, unless the product has been picked anew.
  const keepsPrice = held.pricePerUnit !== undefined && (positive(held.pricePerUnit) > 0 || !picked.isNew);
  return {
    key: held.key ?? crypto.randomUUID(),
    _id: picked._id,
    childItem: !isFirst,
    unit: { ...unit, stocks: [] },
    unitName: unit.name ?? '',
    category: picked.category,
    displayName: picked.displayName ?? '',
    commonName: picked.commonName ?? '',
    itemType: picked.itemType || 'medicine',
    status: picked.status === 'private' ? 'private' : 'public',
    reports: picked.reports || [],
    manufacturer: picked.manufacturer,
    stockId: picked.stockId,
    vatType: held.vatType || picked.vatType || 'vat7',
    itemKey: held.itemKey || picked.itemKey || '',
    selectorType: held.selectorType || picked.selectorType || '',
    quantity: positive(held.quantity) || positive(picked.quantity) || 1,
    pricePerUnit: toNumber(keepsPrice ? held.pricePerUnit : picked.pricePerUnit),
    lotNo: lot('lotNo'),
    manufacturedDate: lot('manufacturedDate'),
    expiredDate: lot('expiredDate'),
  };
}

/** An expiring lot has been ticked in the place of these rows, or something else in the place of that lot. */
const replaces = (picked: PickedLine, [first]: readonly Partial<FormLine>[]): boolean =>
  !!picked.isNew &&
  [picked.selectorType, first.selectorType].includes('expired') &&
  (!picked.stockId || picked.stockId !== first.stockId);

/** The rows for what is picked, in its order. Goods that were there keep their rows, with all that was typed. */
export function linesFor(picked: readonly PickedLine[], earlier: readonly Partial<FormLine>[]): FormLine[] {
  const held = new Map<string, Partial<FormLine>[]>();
  for (const line of earlier) held.set(goodsOf(line), [...(held.get(goodsOf(line)) ?? []), line]);
  const done = new Set<string>();
  return picked.flatMap(line => {
    const [goods, unit] = [goodsOf(line), line.unit];
    if (!unit || done.has(goods)) return [];
    done.add(goods);
    const rows = held.get(goods);
    return (rows && !replaces(line, rows) ? rows : [{}]).map((row, index) => formLine(line, unit, row, index === 0));
  });
}

/** A further lot of the same goods, right below their row. */
export function withLot(lines: readonly FormLine[], key: string): FormLine[] {
  const blank = { key: crypto.randomUUID(), childItem: true, lotNo: '', manufacturedDate: '', expiredDate: '' };
  return lines.flatMap(line => (line.key === key ? [line, { ...line, ...blank }] : [line]));
}

/** When the first row of some goods goes, their next lot takes its place. */
export function withoutLine(lines: readonly FormLine[], key: string): FormLine[] {
  const rest = lines.filter(line => line.key !== key);
  return rest.map((line, index) =>
    line.childItem && (index === 0 || goodsOf(rest[index - 1]) !== goodsOf(line))
      ? { ...line, childItem: false }
      : line,
  );
}

export const itemLine = ({ key: _key, ...line }: FormLine): DocumentItemLine => ({
  ...line,
  costPerUnit: null,
  manufacturedDate: line.manufacturedDate || '',
  expiredDate: line.expiredDate || '',
});

export const categoryName = ({ category }: DocumentLine): string =>
  (typeof category === 'string' ? category : category?.name) ?? '';

/** Where the price of a picked line comes from: nobody sells at a supplier's price or buys at a customer's. */
export function priceSource(
  kind: string,
  { isNew, selectorType }: PickedLine,
): 'line' | 'unitCost' | 'productCost' | 'shop' {
  if (!isNew) return 'line';
  const wasBought = selectorType === 'purchaseOrder' || selectorType === 'goodsReceipt';
  if (kind === 'quotation' || kind === 'billingNote') return wasBought ? 'shop' : 'line';
  if (wasBought || !['purchaseOrder', 'goodsReceipt', 'purchaseReturnOrder'].includes(kind)) return 'line';
  return selectorType === 'quotation' ? 'productCost' : 'unitCost';
}
