import { Injectable, inject } from '@angular/core';
import type { Row } from '../../../contracts/database';
import { LocalDatabase } from '../../core/database';
import { Category, fillModel } from '../../core/records';
import { againOnConflict, CATEGORIES, editRecord, LAST, report, type Stored } from '../shared';

/** The fields of the category form. */
export type CategoryData = Partial<Pick<Category, 'name' | 'code' | 'shortDescription' | 'description'>> & {
  _id?: string;
  orderIndex?: number;
  slug?: string;
};

type StoredCategory = Stored<CategoryData & { $deletedAt?: string | null }>;

/** A category and its number of public products: `key` is "item:public:" followed by the category's id. */
export type CategoryCount = Pick<Row, 'key'> & { value: number };

/** A category that has not been put in order yet comes after the others. */
const placeOf = ({ orderIndex }: Category) => orderIndex ?? Number.MAX_SAFE_INTEGER;

/** The groups of products that the shop has made. */
@Injectable({ providedIn: 'root' })
export class CategoryServices {
  private readonly db = inject(LocalDatabase);

  async getCategories(find?: string | null): Promise<Category[]> {
    const stored = find
      ? (await this.db.find<StoredCategory>(['name', 'keywords'], find, CATEGORIES, 'find_categories')).docs
      : await this.all();
    return stored
      .filter(({ $deletedAt }) => !$deletedAt)
      .map(record => fillModel(new Category(), record))
      .sort((a, b) => placeOf(a) - placeOf(b));
  }

  getCategory(id: string): Promise<StoredCategory> {
    return this.db.one(id);
  }

  async createCategory(form: CategoryData): Promise<Category> {
    const record = { slug: form.name, type: 'category', ...form };
    const { id } = await this.db.add(CATEGORIES, record);
    return Object.assign(fillModel(new Category(), record), { _id: id, id });
  }

  async updateCategory(id: string, changes: CategoryData): Promise<StoredCategory> {
    const { record } = await editRecord(
      this.db,
      () => this.getCategory(id),
      stored => ({ record: { ...stored, ...changes, _id: stored._id, _rev: stored._rev } }),
    );
    return record;
  }

  /** Writes the places alone: the list may be older than a name. One that was deleted meanwhile is left out. */
  async updateCategoriesOrderIndex(categories: readonly CategoryData[]): Promise<object> {
    await againOnConflict(async () => {
      const stored = new Map((await this.all()).map(category => [category._id, category]));
      const changed = categories.flatMap(({ _id, orderIndex }) => {
        const before = stored.get(_id ?? '');
        return before && before.orderIndex !== orderIndex ? { ...before, orderIndex } : [];
      });
      await this.db.commit(changed);
    });
    return {};
  }

  async deleteCategory(id: string): Promise<StoredCategory> {
    const stored = await this.getCategory(id);
    await this.db.delete(stored);
    return stored;
  }

  /** Categories without a public product have no row; false when they can't be counted. */
  async getNumProductsCategory(): Promise<CategoryCount[] | false> {
    const startkey = 'item:public:categories:';
    try {
      const range = { startkey, endkey: startkey + LAST, reduce: true, group: true };
      const { rows } = await this.db.query('num_products_category', range);
      return rows.map(({ key, value }) => ({ key, value: Number(value) }));
    } catch (error) {
      report('[123.002]', error);
      return false;
    }
  }

  private async all(): Promise<StoredCategory[]> {
    const { rows } = await this.db.get<StoredCategory>(CATEGORIES);
    return rows.flatMap(({ doc }) => doc ?? []);
  }
}
