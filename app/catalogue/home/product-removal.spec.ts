/*
 * Checks that a failed deletion neither stops the next one nor gets lost: of a, b and c, only b
 * fails, and c is still deleted.
 */
import { expect, it, vi } from 'vitest';
import { Logger } from '../../core/logger';
import { removeEach } from './product-removal';

it('goes on after a product that can’t be deleted, and knows which it was', async () => {
  // Keeps the expected warning out of the test output.
  vi.spyOn(Logger, 'warn').mockImplementation(() => {});
  const [first, gone, last] = ['a', 'b', 'c'].map(_id => ({ _id }));
  const remove = (id: string) => (id === gone._id ? Promise.reject(new Error('gone')) : Promise.resolve());
  expect(await removeEach([first, gone, last], remove)).toEqual({ deleted: [first, last], failed: [gone] });
});
