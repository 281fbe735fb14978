import { Logger } from '../../core/logger';

export interface Removal<Product> {
  deleted: Product[];
  failed: Product[];
}

/** Deletes the products one after the other, and goes on after one that can't be. */
export async function removeEach<Product extends { _id: string }>(
  products: readonly Product[],
  remove: (id: string) => Promise<unknown>,
): Promise<Removal<Product>> {
  const outcome: Removal<Product> = { deleted: [], failed: [] };
  for (const product of products) {
    try {
      await remove(product._id);
      outcome.deleted.push(product);
    } catch (error) {
      Logger.warn('product not deleted', product._id, error);
      outcome.failed.push(product);
    }
  }
  return outcome;
}
