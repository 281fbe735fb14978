/*
 * Checks the purchase summary on small made-up histories, once with purchases, discounts and item
 * lines mixed and once with an empty list.
 */
import { expect, it } from 'vitest';
import { summaryOf } from './history-summary';

const line = (_id: string, unitName: string, total: number) => ({ _id, name: `${_id} ${unitName}`, unitName, total });

it('sums every purchase, and ranks each unit of a product by its value, the first met first', () => {
  const summary = summaryOf([
    { grandTotal: 100, discount: 10, items: [line('b', 'strip', 30), line('a', 'strip', 20), line('a', 'box', 50)] },
    { grandTotal: 50, discount: 5, receiptCanceledAt: '2026-03-12T03:00:00Z', items: [line('a', 'strip', 30)] },
    { grandTotal: 30, discount: -1, items: [line('a', 'box', -50)] },
  ]);
  // The discount of -1 counts as nothing, so 10 + 5 gives 15. The -50 line is skipped too, which
  // keeps "a box" at 50, level with "a strip" at 20 + 30.
  expect(summary).toMatchObject({ sumTotal: 180, sumDiscount: 15, sumOrders: 3, min: 30, max: 100, avg: 60 });
  expect(summary.sortedItems.map(({ name, total }) => `${name} ${total}`)).toEqual([
    'a strip 50',
    'a box 50',
    'b strip 30',
  ]);
});

it('has only zeros for a customer who has bought nothing', () => {
  expect(summaryOf([])).toEqual({ sumTotal: 0, sumDiscount: 0, sumOrders: 0, min: 0, max: 0, avg: 0, sortedItems: [] });
});
