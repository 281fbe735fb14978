import type { DatabaseHandle, Row, StoredDocument, ViewOptions } from '../../../contracts/database';
import { fieldContainsText } from '../utils';
import { CacheStore } from './cache-store';

export interface QueryOptions {
  /** The search starts here, followed by its text. */
  startkey: string;
  endkey?: string;
  limit?: number;
  /** The most rows that are kept, when more may be read. */
  filterLimit?: number;
  skip?: number;
  cache?: boolean;
  fields?: string[];
}

type ListOptions = Pick<ViewOptions, 'startkey' | 'endkey' | 'limit' | 'skip' | 'include_docs' | 'descending'>;

/** A text search over one view: it reads the names from the text on and keeps the documents that contain it. */
export class LocalQuery {
  constructor(
    private readonly database: Pick<DatabaseHandle, 'query'> | undefined,
    private readonly view: string,
  ) {}

  /** The order of the fields counts: the options are part of the cache key. */
  static createOptionsForList(collection: string, options: ListOptions = {}): ListOptions {
    return {
      startkey: options.startkey || `${collection}:`,
      endkey: `${options.endkey || `${collection}:`}\uffff`,
      limit: options.limit,
      skip: options.skip,
      include_docs: options.include_docs !== false,
      descending: options.descending === true,
    };
  }

  async find<Doc extends object = StoredDocument>(
    text: string,
    collection: string,
    filterText: string | null | undefined,
    options: QueryOptions,
  ): Promise<Row<Doc>[]> {
    const { startkey, endkey, limit, skip, fields = ['keywords'] } = options;
    const list = LocalQuery.createOptionsForList(collection, { startkey: startkey + text, endkey, limit, skip });
    const key = [this.view, collection, JSON.stringify(list)].join('->');
    const rows = options.cache ? await CacheStore.rows(key, () => this.read<Doc>(list)) : await this.read<Doc>(list);
    return this.filter(rows, filterText || text, fields, options.filterLimit || limit);
  }

  filter<Doc extends object>(rows: Row<Doc>[], text: string, fields: string[], maximum?: number): Row<Doc>[] {
    const kept: Row<Doc>[] = [];
    for (const row of rows) {
      if (maximum && kept.length >= maximum) break;
      const { doc } = row;
      if (doc && fields.some(field => fieldContainsText(doc, field, text))) kept.push(row);
    }
    return kept;
  }

  private async read<Doc>(options: ListOptions): Promise<Row<Doc>[]> {
    return (await this.database?.query<Doc>(this.view, options))?.rows ?? [];
  }
}
