/*
 * Keeps single products in the local database, together with the picture attached to them. A new
 * or changed product has its slug, barcodes and keywords worked out from its name and units, and
 * is written along with a history. Pictures live as attachments: the stored `pictureURL` stays
 * empty, and reading a product turns the attachment into an address for the page. Taking a picture
 * away needs a second step after the product is written, which gives the record another revision.
 * Lookups by name and the count share one index, whose keys are lower-case names behind `item:`.
 */
import { Injectable, inject } from '@angular/core';
import { keyOf, type ItemRecord, type UnitRecord } from '../../../contracts/rules';
import { AttachmentService, PictureCache, ProductPriceCache, type PicturedRecord } from '../../core/attachments';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { PosItem } from '../../core/documents';
import { fillModel } from '../../core/records';
import { editRecord, failure, ITEMS, report, reported, requireRecord, timeStamp, type Stored } from '../shared';
import { defaultPrice } from './default-price';
import { ItemHistories } from './item-histories';
import { PICTURE, picturesAfter } from './item-pictures';
import { derivedFields, itemSlug, keywordsOf } from './item-texts';
import { prepareItemDoc } from './list-rows';
import type { ItemData } from './records';

/** Creating, reading, changing and deleting single products. */
@Injectable({ providedIn: 'root' })
export class ItemRecords {
  private readonly db = inject(LocalDatabase);
  private readonly cloud = inject(CloudDatabase);
  private readonly attachments = inject(AttachmentService);
  private readonly histories = inject(ItemHistories);

  /** The product, its walk-in price and its first history stand together or not at all. */
  async createItem(data: ItemData, openingQuantity?: number): Promise<PosItem> {
    // One time stamp goes into the ids of product and unit, the slug and the default price. With
    // time `T` the product is `items:T` and its unit `item_units:items:T:T:0`.
    const now = timeStamp();
    const _id = `items:${now}`;
    const unit = firstUnit(_id, data, now);
    const barcodes = [data.defaultBarcode || ''];
    // Fields of `data` replace the units, slug and barcodes above them; what follows the spread
    // can't be replaced. The keywords come from the name and the default barcode: `Para` with
    // `885` gives `para:885`.
    const record = {
      units: [unit],
      slug: itemSlug(data, now),
      barcodes,
      ...data,
      pictureURL: '',
      type: 'item',
      _id,
      keywords: keywordsOf(data.name, barcodes),
    };
    const named = unit.name ? ` (${unit.name}/฿${data.defaultPrice ?? 0})` : '';
    const history = this.histories.entry({
      item: record,
      title: 'เพิ่มสินค้าใหม่เข้าระบบ',
      remark: `ชื่อสินค้า ${data.name || data.displayName || ''}${named}`,
      historyType: 'item:create',
      sumInStock: openingQuantity && openingQuantity > 0 ? openingQuantity : null,
    });
    // The picture's content goes into the stored copy alone, so the model returned below doesn't
    // carry it.
    const stored = { ...record, _attachments: picturesAfter(data.pictureURL, undefined) };
    try {
      await this.db.commit([stored, defaultPrice(record, unit, data.defaultPrice, now)], [history]);
    } catch (error) {
      report('[112.010]', error, { itemId: _id });
      throw error;
    }
    ProductPriceCache.ClearProductPrices();
    return Object.assign(fillModel(new PosItem(), record), { id: _id });
  }

  /** Data without a `pictureURL` leaves the picture as it is; an empty one removes it. */
  async updateItem(data: ItemData): Promise<Stored<ItemRecord>> {
    const history = this.histories.entry({ item: data, title: 'แก้ไขข้อมูลทั่วไป', historyType: 'item:update' });
    const notFound = failure('not_found_item', 'updateItem', { item: data });
    // Set while the edit is being prepared and read after it has been written, because the
    // attachment is removed in a separate step.
    let losesPicture = false;
    const edit = editRecord<ItemRecord>(
      this.db,
      () => requireRecord(this.db, data._id, notFound),
      stored => {
        const merged = { ...stored, ...data, _id: stored._id, _rev: stored._rev };
        // The presence of the key decides, not its value: `pictureURL: undefined` also removes the
        // picture. A page-local address keeps the stored attachments.
        const _attachments =
          'pictureURL' in data ? picturesAfter(data.pictureURL, stored._attachments) : { ...stored._attachments };
        losesPicture = PICTURE in (stored._attachments ?? {}) && !(PICTURE in _attachments);
        // Worked out from the merged record, so that a new name or changed units reach the slug,
        // barcodes and keywords. They are spread after `merged` and therefore win over barcodes
        // sent in `data`.
        const derived = derivedFields(merged, timeStamp());
        return { record: { ...merged, ...derived, categories: [], pictureURL: '', _attachments }, cloud: [history] };
      },
    );
    const { record } = await reported('[113.012]', { itemId: data._id }, edit);
    return losesPicture ? this.removePicture(record) : record;
  }

  /** Its prices, lots and histories stay: documents of the past refer to them. */
  async deleteItem(itemId: string): Promise<string> {
    // The record is read first because deleting needs its current revision; an unknown id ends in
    // `not_found_item`.
    await this.db.delete(await requireRecord(this.db, itemId, failure('not_found_item', 'deleteItem', { itemId })));
    return itemId;
  }

  async getItem(itemId: string, withPicture = true): Promise<PosItem> {
    const notFound = failure('not_found_item', 'getItem(2)', { itemId });
    const stored = await requireRecord<ItemRecord>(this.db, itemId, notFound);
    const docId = keyOf(itemId);
    const item = fillModel(new PosItem(), { ...prepareItemDoc(stored), docId });
    // A missing or zero-length attachment isn't loaded. If loading fails, `loadProductPicture`
    // answers with empty text and the product is still returned.
    if (withPicture && stored._attachments?.[PICTURE]?.length)
      item.pictureURL = await this.loadProductPicture({ _id: itemId, docId, baseModelName: ITEMS, _rev: stored._rev });
    return item;
  }

  /** Another product that bears this name, whatever its letter case and the blanks around it. */
  async findItemNamed(name: string, exceptId?: string): Promise<ItemRecord | undefined> {
    return (await this.findItemsNamed([name])).find(({ _id }) => _id !== exceptId);
  }

  /** The products that bear one of these names. */
  async findItemsNamed(names: readonly string[]): Promise<Stored<ItemRecord>[]> {
    // Blank names drop out and repeated ones are asked for once: ` Para `, `PARA` and an empty
    // name become the single key `item:para`.
    const keys = [...new Set(names.flatMap(name => name.trim().toLowerCase() || []))].map(key => `item:${key}`);
    if (!keys.length) return [];
    const { rows } = await this.db.query<Stored<ItemRecord>>('item_name_index2', { keys, include_docs: true });
    return rows.flatMap(({ doc }) => doc ?? []);
  }

  async countItems(): Promise<number> {
    try {
      const { rows } = await this.db.query('item_name_index2', { reduce: true });
      // An empty index gives no reduced row, hence 0. A failed query gives 0 as well, so 0 alone
      // doesn't prove that there are no products.
      return Number(rows[0]?.value ?? 0);
    } catch (error) {
      report('[112.007]', error);
      return 0;
    }
  }

  /** A page-local address of the picture, or empty text. */
  async loadProductPicture(model: PicturedRecord): Promise<string> {
    try {
      const picture = await this.attachments.getAttachment(model, PICTURE, 'image/jpg');
      if (!picture || typeof picture === 'string') return picture ?? '';
      const file = picture instanceof Blob ? picture : new Blob([picture]);
      // An empty file counts as no picture. The address keeps the file in memory until it is
      // revoked or the page goes, and that is left to whoever receives it.
      return file.size ? URL.createObjectURL(file) : '';
    } catch (error) {
      report('[112.008]', error, { modelId: model._id });
      return '';
    }
  }

  /** Those of the products that exist. */
  async getItemRecords(ids: readonly string[]): Promise<Stored<ItemRecord>[]> {
    const { rows } = await this.db.instance!.allDocs<Stored<ItemRecord>>({
      keys: [...new Set(ids)],
      include_docs: true,
    });
    // Unknown and deleted ids come back as rows without a document and are dropped, so the answer
    // can be shorter than `ids`.
    return rows.flatMap(({ doc }) => doc ?? []);
  }

  loadProductPictures(products: PicturedRecord[], options: object = {}, isDownloading?: boolean) {
    const pictures = PictureCache.ProductPictures;
    return this.attachments.loadAttachment(pictures, PICTURE, 'image/jpg', products, options, isDownloading);
  }

  private async removePicture(record: Stored<ItemRecord>): Promise<Stored<ItemRecord>> {
    const itemId = record._id;
    // Not awaited: the local removal goes on meanwhile, and a failure in the cloud is reported
    // without stopping it.
    this.cloud
      .deleteAttachment(`items/${keyOf(itemId)}/${PICTURE}`)
      .catch((error: unknown) => report('[113.011]', error, { itemId }));
    try {
      // A copy that was fetched from the cloud is kept when the document is written without it.
      const removed = await this.db.instance?.removeAttachment(itemId, PICTURE, record._rev ?? '');
      // Removing an attachment makes a new revision. The caller needs that one, or its next write
      // of this record would conflict.
      return { ...record, _rev: removed?.rev ?? record._rev };
    } catch (error) {
      report('[113.010]', error, { itemId });
      return record;
    }
  }
}

/** The unit that a new product begins with. */
function firstUnit(itemId: string, data: ItemData, now: string): UnitRecord {
  // The first unit is the base one and contains 1. A default price of `25` as text becomes 25,
  // while 0, a missing price or one that isn't a number becomes empty text; a cost of 0 stays 0.
  return {
    _id: `item_units:${itemId}:${now}:0`,
    name: data.defaultUnitName || '',
    sku: data.sku || '',
    contains: 1,
    relateContains: 1,
    isDefault: true,
    stocks: [],
    barcode: data.defaultBarcode || null,
    pricePerUnit: Number(data.defaultPrice) || '',
    costPerUnit: data.costPerUnit ?? '',
  };
}
