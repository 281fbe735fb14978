/*
 * Defines the views that list products by name, category and barcode. Each one turns a document
 * into keys that begin with its type, so that one type forms one stretch of the list, and a
 * document lacking a needed field gets no key. The lists meant for display share one summary as
 * their value.
 */
import type { StoredDocument } from '../../../contracts/database';
import { barcodeKey } from '../../../contracts/rules';
import { list, nameKey, record, text, type View } from './view';

const byName = (field: string): View => ({
  version: 1,
  // An item without the field is still listed, under the bare key "item:", ahead of the named
  // ones.
  keys: doc => (doc['type'] === 'item' ? [`item:${nameKey(doc[field])}`] : []),
  value: doc => ({ ...summary(doc), manufacturer: text(doc['manufacturer']) }),
});

export const itemViews: Record<string, View> = {
  item_name_index2: byName('name'),
  item_short_name_index: byName('shortName'),
  item_common_name_index: {
    version: 1,
    keys: doc => (doc['type'] && doc['commonName'] ? [`${text(doc['type'])}:${nameKey(doc['commonName'])}`] : []),
    value: 'document',
  },
  products_by_category: {
    version: 1,
    keys: doc => {
      // A category that is missing or no object ends as empty text here, which leaves the document
      // out.
      const category = text(record(doc['category'])['_id']);
      return doc['type'] && category ? [`${text(doc['type'])}:${category}:${nameKey(doc['name'])}`] : [];
    },
    value: summary,
  },
  /** The scanner's way to a product: "item:" and the exact barcode of one of its units. */
  item_barcodes: {
    version: 2,
    keys: doc => {
      if (doc['type'] !== 'item') return [];
      const units = list(doc['units']).map(unit => record(unit)['barcode']);
      // Empty codes are dropped after the conversion, so those that `barcodeKey` turns into
      // nothing go too. The set then keeps a code found both on the product and on one of its
      // units from giving the same key twice.
      const codes = [...list(doc['barcodes']), ...units].map(code => barcodeKey(text(code))).filter(Boolean);
      return [...new Set(codes)].map(code => `item:${code}`);
    },
  },
  /** Counted by the category pages: type, status and category of every product. */
  num_products_category: {
    version: 1,
    keys: doc => {
      const category = text(record(doc['category'])['_id']);
      return doc['type'] && doc['status'] && category
        ? [`${text(doc['type'])}:${text(doc['status'])}:${category}`]
        : [];
    },
  },
};

/** What a product list shows, without the parts that only the product's own page needs. */
function summary(doc: StoredDocument) {
  // Missing fields get an empty value of their kind, so readers needn't check for them. Label
  // printing counts as on unless the document says exactly `false`.
  return {
    name: doc['name'] ?? '',
    displayName: doc['displayName'] ?? '',
    commonName: doc['commonName'] ?? '',
    shortName: doc['shortName'] ?? '',
    _rev: doc._rev,
    status: doc['status'] ?? '',
    isPrintLabelAfterPaid: doc['isPrintLabelAfterPaid'] !== false,
    units: list(doc['units']),
    reports: doc['reports'] ?? [],
    barcodes: doc['barcodes'] ?? [],
    category: doc['category'] ?? '',
    content: doc['content'] ?? {},
    dosageUnitName: doc['dosageUnitName'] ?? '',
    itemType: doc['itemType'] ?? '',
    noticeExpireBeforeDays: doc['noticeExpireBeforeDays'] ?? '',
    remarks: doc['remarks'] ?? {},
    treatmentClasses: doc['treatmentClasses'] ?? [],
    vatType: doc['vatType'] ?? '',
  };
}
