import { Injectable, inject } from '@angular/core';
import type { ItemRecord } from '../../../contracts/rules';
import { LocalDatabase, LocalQuery } from '../../core/database';
import { report } from '../shared';
import type { ItemPage, PageOptions } from './item-lists';
import { filterItemsByOptions, rowMaker, type ItemFilters, type ItemRow } from './list-rows';

const SEARCHED = ['name', 'commonName', 'shortName', 'displayName', 'barcodes', 'keywords'];
const NAME_FIELDS = ['name', 'barcodes', 'keywords'];

export interface SearchOptions extends PageOptions {
  fields?: string[];
  /** The products that the list shows already: the next page holds others. */
  listed?: readonly string[];
}

/** Products by what was typed: names that begin with it come first, then everything that contains it. */
@Injectable({ providedIn: 'root' })
export class ItemSearch {
  private readonly db = inject(LocalDatabase);

  async findProductsV1(
    typed: string,
    options: SearchOptions = {},
    filters: ItemFilters = {},
    isPlain?: boolean,
  ): Promise<ItemPage> {
    const text = searched(typed);
    const [first = '', ...others] = text.split(' ');
    const found = new FoundItems(options, filters);

    await this.addNames(found, text, text, { limit: found.reach });
    if (found.isEnough) return { items: found.rows(isPlain), methodType: 'by_name_index_0' };

    await this.addNames(found, first, others.join(' ') || first, { endkey: `item:${first}` });
    if (found.isEnough) return { items: found.rows(isPlain), methodType: 'by_name_index_1' };

    await this.addTexts(found, text);
    return { items: found.rows(isPlain), methodType: 'by_db_method' };
  }

  async findProductByNameIndex(
    typed: string,
    filterText?: string | null,
    options: SearchOptions = {},
    isPlain?: boolean,
  ): Promise<ItemRow[]> {
    const found = new FoundItems(options, {});
    const text = searched(typed);
    await this.addNames(found, text, filterText || text, { limit: found.reach, endkey: options.endkey ?? undefined });
    return found.rows(isPlain);
  }

  async findProductsV0(
    typed: string,
    options: SearchOptions = {},
    filters: ItemFilters = {},
    isPlain?: boolean,
  ): Promise<ItemRow[]> {
    const found = new FoundItems(options, filters);
    await this.addTexts(found, searched(typed));
    return found.rows(isPlain);
  }

  async findProductsV0_parseValidReturnObject(...search: Parameters<ItemSearch['findProductsV0']>): Promise<ItemPage> {
    return { items: await this.findProductsV0(...search), methodType: 'by_db_method' };
  }

  /** Products whose names stand at or behind the text in the order of names, and that contain the filter text. */
  private async addNames(
    found: FoundItems,
    text: string,
    filterText: string,
    range: { limit?: number; endkey?: string },
  ) {
    const query = new LocalQuery(this.db.instance, 'item_name_index2');
    const fields = found.options.fields ?? NAME_FIELDS;
    const rows = await query.find<ItemRecord>(text, 'item', filterText, { startkey: 'item:', fields, ...range });
    for (const { key, doc } of rows) found.add(doc!, key);
  }

  /** Products that contain every word of the text anywhere. */
  private async addTexts(found: FoundItems, text: string): Promise<void> {
    const limit = found.reach;
    try {
      for (let skip = 0; ; skip += limit!) {
        const { docs } = await this.db.find<ItemRecord>(SEARCHED, text, 'items', 'find_items', { skip, limit });
        for (const doc of docs) found.add(doc, doc._id!);
        if (!limit || docs.length < limit || found.isEnough) return;
      }
    } catch (error) {
      report('[113.018]', error);
    }
  }
}

/** Names are kept in lower case, and a blank at the end is only on the way to the next word. */
const searched = (typed: string) => typed.toLowerCase().trim();

/** The page that a search fills from one source after the other, each product once. */
class FoundItems {
  private readonly entries: { record: ItemRecord; key: string }[] = [];
  private readonly known: Set<string>;

  constructor(
    readonly options: SearchOptions,
    private readonly filters: ItemFilters,
  ) {
    this.known = new Set(options.listed);
  }

  /** How many rows to read so that a page is left when the products listed already are among them. */
  get reach(): number | undefined {
    return this.options.limit && this.options.limit + (this.options.listed?.length ?? 0);
  }

  get isEnough(): boolean {
    return this.entries.length > 0 && this.entries.length >= (this.options.limit ?? 0);
  }

  add(record: ItemRecord, key: string): void {
    const { itemTypes, itemNoticeExpireBeforeDays, itemStatus } = this.filters;
    const isFull = this.options.limit !== undefined && this.entries.length >= this.options.limit;
    if (isFull || this.known.has(record._id!)) return;
    if (!filterItemsByOptions(record, itemTypes, itemNoticeExpireBeforeDays, itemStatus)) return;
    this.known.add(record._id!);
    this.entries.push({ record, key });
  }

  rows(isPlain?: boolean): ItemRow[] {
    const { startIndex = 0, charIndexes, assignCategories } = this.options;
    const makeRow = rowMaker(startIndex, charIndexes, 'name', isPlain, assignCategories);
    return this.entries.map(({ record, key }) => makeRow(record, key));
  }
}
