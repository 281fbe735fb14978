import { Injectable, inject } from '@angular/core';
import { barcodeKey, type ItemRecord } from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { PosItem } from '../../core/documents';
import { fillModel } from '../../core/records';
import { LAST, report } from '../shared';
import { rowsFrom, type Range } from './item-rows';
import { filterItemsByOptions, prepareItemDoc, rowMaker, type ItemRow, type RowOptions } from './list-rows';

/** Where a list goes on: behind so many of the rows that stand under a key. Several products can share a name. */
export interface Place {
  startkey?: string | null;
  skip?: number | null;
}

export interface PageOptions extends Place, RowOptions {
  endkey?: string | null;
  limit?: number;
}

/** How a page was found; the list hands it back when it asks for the next one. */
export type MethodType = 'by_name_index_0' | 'by_name_index_1' | 'by_db_method' | 'by_name_default';

export interface ItemPage extends Place {
  items: ItemRow[];
  methodType: MethodType;
}

const NAME_VIEWS: Record<string, string> = {
  displayName: 'item_name_index2',
  name: 'item_name_index2',
  shortName: 'item_short_name_index',
  commonName: 'item_common_name_index',
};

/** Products page by page, in the order of a name or within a category. A list that can't be read rejects. */
@Injectable({ providedIn: 'root' })
export class ItemLists {
  private readonly db = inject(LocalDatabase);

  /** One range of products as it was read, less those that don't pass the filters. */
  async getItems(
    seenLetters?: readonly string[] | null,
    categoryId?: string | null,
    statuses?: readonly string[] | string | null,
    sortField = 'displayName',
    itemTypes?: readonly string[] | null,
    noticeDays?: readonly number[] | null,
    options: PageOptions = {},
    isPlain?: boolean,
    _withDocuments?: boolean,
  ): Promise<{ items: ItemRow[]; latest?: string }> {
    const view = viewOf(categoryId, sortField);
    try {
      const { rows } = await this.db.query<ItemRecord>(view, {
        ...rangeOf(categoryId, options),
        limit: options.limit,
        include_docs: true,
      });
      const makeRow = rowMaker(rowField(sortField), isPlain, { ...options, charIndexes: seenLetters });
      const items = rows
        .filter(({ doc }) => filterItemsByOptions(doc!, itemTypes, noticeDays, statuses))
        .map(({ key, doc }) => makeRow(doc!, key));
      return { items, latest: rows.at(-1)?.key };
    } catch (error) {
      report('[113.008]', error, { queryName: view });
      throw error;
    }
  }

  /** Reads on until the page is full, however many products the filters leave out. */
  async getItems_parseValidReturnObject(
    seenLetters?: readonly string[] | null,
    categoryId?: string | null,
    statuses?: readonly string[] | string | null,
    sortField = 'displayName',
    itemTypes?: readonly string[] | null,
    noticeDays?: readonly number[] | null,
    options: PageOptions = {},
    isPlain?: boolean,
    _withDocuments?: boolean,
    mode?: 'pos',
  ): Promise<ItemPage> {
    const view = viewOf(categoryId, sortField);
    const makeRow = rowMaker(rowField(sortField), isPlain, { ...options, charIndexes: seenLetters });
    const page: ItemPage = { items: [], methodType: 'by_name_default' };
    try {
      for await (const { row, place } of rowsFrom(this.db, view, rangeOf(categoryId, options), options.limit)) {
        const record = row.doc!;
        Object.assign(page, place);
        if (!filterItemsByOptions(record, itemTypes, noticeDays, statuses)) continue;
        if (mode === 'pos' && !record.units?.some(unit => unit.unitPOSDisplay !== false)) continue;
        page.items.push(makeRow(record, row.key));
        if (page.items.length === options.limit) break;
      }
    } catch (error) {
      report('[113.008]', error, { queryName: view });
      throw error;
    }
    return page;
  }

  /** The products that bear exactly this barcode. Rejects when they can't be read: that is not "none". */
  async getItemsByBarcode(barcode: string, isRaw: true): Promise<ItemRecord[]>;
  async getItemsByBarcode(barcode: string, isRaw?: false): Promise<PosItem[]>;
  async getItemsByBarcode(barcode: string, isRaw?: boolean): Promise<ItemRecord[] | PosItem[]> {
    const { rows } = await this.db
      .query<ItemRecord>('item_barcodes', { keys: [`item:${barcodeKey(barcode)}`], include_docs: true })
      .catch((error: unknown) => {
        report('[113.017]', error);
        throw error;
      });
    const records = rows.flatMap(({ doc }) => (doc ? prepareItemDoc(doc) : []));
    return isRaw ? records : records.map(record => fillModel(new PosItem(), record));
  }
}

const viewOf = (categoryId: string | null | undefined, sortField: string) =>
  categoryId ? 'products_by_category' : (NAME_VIEWS[sortField] ?? sortField);

function rangeOf(categoryId: string | null | undefined, { startkey, endkey, skip }: PageOptions): Range {
  const prefix = categoryId ? `item:${categoryId}:` : 'item:';
  return { startkey: startkey || prefix, endkey: endkey || prefix + LAST, skip: skip || 0 };
}

const rowField = (sortField: string) => (sortField === 'displayName' ? 'name' : sortField);
