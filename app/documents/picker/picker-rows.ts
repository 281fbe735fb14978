import { toNumber, type CategoryLink, type ItemRecord, type UnitRecord } from '../../../contracts/rules';
import type { DocumentLine, TradeDocument } from '../../core/documents';
import type { ItemRow } from '../../services/products';
import type { StockAlertEntry } from '../../services/stock';
import type { DocumentSourceKind } from '../../store';
import { stockKey, type PickedLine } from './picked-lines';

/** A row of a tab's table: one line, or a document's heading, which stands for all its lines. */
export interface PickerRow {
  _id: string;
  lines: PickedLine[];
  heading?: { texts: string[]; grandTotal: number };
}

type Product = Partial<
  Pick<
    ItemRecord,
    '_id' | 'displayName' | 'commonName' | 'shortName' | 'vatType' | 'status' | 'itemType' | 'reports' | 'manufacturer'
  >
> & { category?: unknown };

export const lineRow = (line: PickedLine): PickerRow => ({
  _id: `${line.itemKey} ${line.stockId ?? ''}`,
  lines: [line],
});

/** The category as it is called now. Old records hold a name in its place. */
function categoryOf(stored: unknown, categories: readonly CategoryLink[]): CategoryLink | null {
  const link = (typeof stored === 'string' ? { name: stored.trim() } : (stored ?? {})) as CategoryLink;
  const known = categories.find(({ _id, name }) => (link._id ? _id === link._id : !!name && name.trim() === link.name));
  return known ? { _id: known._id, name: known.name } : link._id ? link : null;
}

/** Tax and drug registers go with the product, from whichever tab it is taken. */
function goods(product: Product, unit: UnitRecord, categories: readonly CategoryLink[]): PickedLine {
  return {
    _id: product._id,
    itemId: product._id,
    unit: { ...unit },
    unitName: unit.name,
    displayName: product.displayName,
    commonName: product.commonName,
    shortName: product.shortName,
    manufacturer: product.manufacturer,
    category: categoryOf(product.category, categories),
    barcode: unit.barcode || unit.barcodes?.[0] || '',
    vatType: product.vatType || 'vat7',
    status: product.status === 'private' ? 'private' : 'public',
    itemType: product.itemType || 'medicine',
    reports: product.reports ?? [],
  };
}

const withoutRepeats = (lines: PickedLine[]): PickedLine[] => {
  const keys = new Set<string | undefined>();
  return lines.filter(({ itemKey }) => !keys.has(itemKey) && keys.add(itemKey));
};

export const stockLines = (products: readonly ItemRow[], categories: readonly CategoryLink[]): PickedLine[] =>
  withoutRepeats(
    products.flatMap(product =>
      (product.units ?? []).map(unit => ({
        ...goods({ ...product, displayName: product.displayName || product.name }, unit, categories),
        itemKey: stockKey(product._id, unit.name),
        selectorType: 'search',
        costPerUnit: unit.costPerUnit,
      })),
    ),
  );

/** An alert knows its product as it was then, and not its tax: the product's own record counts, where there is one. */
export function alertLines(
  source: 'outOfStock' | 'expired',
  alerts: readonly StockAlertEntry[],
  products: readonly ItemRecord[],
  categories: readonly CategoryLink[],
): PickedLine[] {
  const lines = alerts.map((alert): PickedLine => {
    const told = (alert['unit'] ?? { name: alert.unitName }) as UnitRecord;
    const product = products.find(({ _id }) => _id === alert.itemId);
    const unit = product?.units?.find(({ _id, name }) => (told._id ? _id === told._id : name === told.name)) ?? told;
    const line = goods(product ?? { ...alert, _id: alert.itemId, displayName: alert.itemName }, unit, categories);
    const key = `${alert.itemId}:${alert.unitName}`;
    const { sumQuantity, min, minInStockAt, quantity, lotNo, expiredDate } = alert as PickedLine;
    const own =
      source === 'outOfStock'
        ? { itemKey: `out_of_stocks:${key}`, sumQuantity, min, minInStockAt, costPerUnit: unit.costPerUnit }
        : {
            itemKey: `expired_items:${key}`,
            stockId: alert.stockId ?? alert._id,
            quantity,
            lotNo: lotNo || '',
            expiredDate,
          };
    return { ...line, selectorType: source, ...own };
  });
  return source === 'outOfStock' ? withoutRepeats(lines) : lines;
}

/** Each document's heading and then its lines; of several lots of one unit, the first. */
export function documentRows(
  source: DocumentSourceKind,
  documents: readonly TradeDocument[],
  categories: readonly CategoryLink[],
): PickerRow[] {
  return documents.flatMap(({ _id, documentNo, refNo, to, from, grandTotal, items }) => {
    const offered = (line: DocumentLine, unit: UnitRecord): PickedLine => ({
      ...goods(line, unit, categories),
      itemKey: `${_id}:${line._id}:${unit.name}`,
      selectorType: source,
      [`${source}Id`]: _id,
      lotNo: line.lotNo || '',
      manufacturedDate: line.manufacturedDate || '',
      expiredDate: line.expiredDate || '',
      pricePerUnit: line.pricePerUnit,
      quantity: line.quantity,
      total: line.total,
    });
    const lines = withoutRepeats(items.flatMap(line => (line.unit ? offered(line, line.unit) : [])));
    // Goods come from a supplier to the shop itself: there the recipient's name tells no document from another.
    const party = source === 'purchaseOrder' || source === 'goodsReceipt' ? from?.name || to?.name : to?.name;
    const heading = { texts: [documentNo, refNo, party].flatMap(text => text || []), grandTotal: toNumber(grandTotal) };
    return lines.length ? [{ _id, lines, heading }, ...lines.map(lineRow)] : [];
  });
}
