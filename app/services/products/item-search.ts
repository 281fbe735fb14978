import { Injectable, inject } from '@angular/core';
import type { ItemRecord } from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { LAST, normalizedSearch, report } from '../shared';
import type { ItemPage, PageOptions } from './item-lists';
import { rowsFrom } from './item-rows';
import { filterItemsByOptions, rowMaker, type ItemFilters, type ItemRow } from './list-rows';

const SEARCHED = ['name', 'commonName', 'shortName', 'displayName', 'barcodes', 'keywords'];

export interface SearchOptions extends PageOptions {
  /** The products that the list shows already: the next page holds others. */
  listed?: readonly string[];
}

/**
 * Products by what was typed: first the names that begin with it, then those that begin with its first word and
 * contain the others, then everything that contains every word somewhere. A number is looked for in names before
 * barcodes: nearly every barcode has some "50" in it.
 */
@Injectable({ providedIn: 'root' })
export class ItemSearch {
  private readonly db = inject(LocalDatabase);

  async findProductsV1(
    typed: string,
    options: SearchOptions = {},
    filters: ItemFilters = {},
    isPlain?: boolean,
  ): Promise<ItemPage> {
    const found = new FoundItems(options, filters);
    const [first, ...others] = wordsOf(typed);

    await this.addNames(found, typed);
    if (found.isEnough) return { items: found.rows(isPlain), methodType: 'by_name_index_0' };

    if (first && others.length) await this.addNames(found, first, others);
    if (found.isEnough) return { items: found.rows(isPlain), methodType: 'by_name_index_1' };

    await this.addTexts(found, typed);
    return { items: found.rows(isPlain), methodType: 'by_db_method' };
  }

  async findProductByNameIndex(
    typed: string,
    filterText?: string | null,
    options: SearchOptions = {},
    isPlain?: boolean,
  ): Promise<ItemRow[]> {
    const found = new FoundItems(options, {});
    await this.addNames(found, typed, wordsOf(filterText));
    return found.rows(isPlain);
  }

  async findProductsV0(
    typed: string,
    options: SearchOptions = {},
    filters: ItemFilters = {},
    isPlain?: boolean,
  ): Promise<ItemRow[]> {
    const found = new FoundItems(options, filters);
    await this.addTexts(found, typed);
    return found.rows(isPlain);
  }

  async findProductsV0_parseValidReturnObject(...search: Parameters<ItemSearch['findProductsV0']>): Promise<ItemPage> {
    return { items: await this.findProductsV0(...search), methodType: 'by_db_method' };
  }

  /** Products whose names begin with the text and contain the words, in the order of names. */
  private async addNames(found: FoundItems, text: string, words: readonly string[] = []): Promise<void> {
    const startkey = `item:${text.trim().toLowerCase()}`;
    const range = { startkey, endkey: startkey + LAST, skip: 0, contains: words };
    for await (const { row } of rowsFrom(this.db, 'item_name_index2', range, found.options.limit)) {
      const name = String(row.doc!.name).toLowerCase();
      if (words.every(word => name.includes(word))) found.add(row.doc!, row.key);
      if (found.isFull) return;
    }
  }

  /** Products that contain every word of the text anywhere. */
  private async addTexts(found: FoundItems, typed: string): Promise<void> {
    const text = normalizedSearch(typed);
    if (!text) return;
    const limit = found.reach;
    try {
      for (let skip = 0; ; skip += limit!) {
        const { docs } = await this.db.find<ItemRecord>(SEARCHED, text, 'items', 'find_items', { skip, limit });
        for (const doc of docs) found.add(doc, doc._id!);
        if (!limit || docs.length < limit || found.isFull) return;
      }
    } catch (error) {
      report('[113.018]', error);
      throw error;
    }
  }
}

const wordsOf = (text: string | null | undefined) => normalizedSearch(text).split(' ').filter(Boolean);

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

  get isFull(): boolean {
    return this.options.limit !== undefined && this.entries.length >= this.options.limit;
  }

  /** Whether the next source is spared. A search without a limit takes all of the first source that has any. */
  get isEnough(): boolean {
    return this.isFull || (this.options.limit === undefined && this.entries.length > 0);
  }

  add(record: ItemRecord, key: string): void {
    const { itemTypes, itemNoticeExpireBeforeDays, itemStatus } = this.filters;
    if (this.isFull || this.known.has(record._id!)) return;
    if (!filterItemsByOptions(record, itemTypes, itemNoticeExpireBeforeDays, itemStatus)) return;
    this.known.add(record._id!);
    this.entries.push({ record, key });
  }

  rows(isPlain?: boolean): ItemRow[] {
    const makeRow = rowMaker('name', isPlain, this.options);
    return this.entries.map(({ record, key }) => makeRow(record, key));
  }
}
