/*
 * Runs both filters of a report over tables of rows, each with the ticked choices and the expected
 * answer. The two differ when nothing is ticked: the category filter then refuses the row, while
 * the item type filter lets it pass.
 */
import { describe, expect, it } from 'vitest';
import { ReportItemFilter, type FilteredRow } from './report-item-filter';

const NONE = { _id: 'categories:none', name: '' };
const PAIN = { _id: 'categories:pain', name: 'แก้ปวด' };
const SKIN = { _id: 'categories:skin', name: 'ผิวหนัง' };
/**
 * Missing from each list of all categories below, which is what makes it a deleted one.
 */
const GONE = { _id: 'categories:gone', name: 'เลิกขาย' };
const MEDICINE = { name: 'ยารักษาโรค', value: 'medicine' };

describe('the filters of a report', () => {
  // A category matches by id or by name, so a renamed one still passes. Without the list of all, a
  // deleted category can't be told from an existing one that isn't ticked, and the row fails.
  it.each<[string, FilteredRow, (typeof PAIN)[], (typeof PAIN)[] | undefined, boolean]>([
    ['a ticked category', { category: PAIN }, [PAIN], undefined, true],
    ['a renamed one', { category: { ...PAIN, name: 'เดิม' } }, [PAIN], undefined, true],
    ['one of the same name', { category: { ...GONE, name: PAIN.name } }, [PAIN], undefined, true],
    ['another one', { category: SKIN }, [NONE, PAIN], [PAIN, SKIN], false],
    ['nothing ticked', { category: PAIN }, [], [PAIN], false],
    ['no category, "none" ticked', { category: { _id: null } }, [NONE], undefined, true],
    ['no category, "none" not ticked', {}, [PAIN], [PAIN], false],
    ['a deleted category counts as none', { category: GONE }, [NONE], [PAIN], true],
    ['but only against the list of all', { category: GONE }, [NONE], undefined, false],
    ['the product of a line comes first', { category: SKIN, product: { category: PAIN } }, [SKIN], undefined, false],
    ['else the line’s own', { category: SKIN, product: { name: 'ครีม' } }, [SKIN], undefined, true],
  ])('categories: %s', (_, row, selected, all, passes) => {
    expect(ReportItemFilter.isCategoryMethod(row, selected, all)).toBe(passes);
  });

  // The product's type outweighs the line's: food_drink is compared here although the line says
  // medicine. A row without a type fails a selection, unlike one marked "none".
  it.each<[string, FilteredRow, (typeof MEDICINE)[], boolean]>([
    ['by value', { itemType: 'medicine' }, [MEDICINE], true],
    ['by name', { itemType: 'ยารักษาโรค' }, [MEDICINE], true],
    ['another type', { itemType: 'medicine', product: { itemType: 'food_drink' } }, [MEDICINE], false],
    ['"none" is in every selection', { itemType: 'none' }, [MEDICINE], true],
    ['no type', {}, [MEDICINE], false],
    ['nothing ticked', { itemType: 'food_drink' }, [], true],
  ])('item types: %s', (_, row, selected, passes) => {
    expect(ReportItemFilter.isItemTypeMethod(row, selected)).toBe(passes);
  });
});
