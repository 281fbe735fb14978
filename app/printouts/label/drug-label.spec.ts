/*
 * Checks how doses are read and how they become the sentences and the dosage table of a label, in
 * the built-in Thai words and in the English table. The sentence tests share one usual label,
 * whose amounts mix numbers and numeric texts on purpose of the comparison: both must read alike.
 */
import { expect, it } from 'vitest';
import english from '../../../assets/i18n/en-US/label_template.json';
import { type DrugLabel, doseOf, labelWords, mealsOf, takeDescription1, takeDescription2 } from './drug-label';

/**
 * An empty table leaves the built-in words in place.
 */
const thai = labelWords({});
const usual = {
  dosage: 1,
  unit: 'เม็ด',
  afterMeals: true,
  numBreakfast: 1,
  numDinner: '1',
  times: '2',
  exp: '01/01/2031',
};

it.each([
  ['2', 2],
  [1.5, 1.5],
  [' ครึ่ง ', 'ครึ่ง'],
  ['1/2', '1/2'],
  ['0', ''],
  [NaN, ''],
  [null, ''],
])('reads the dose %j as %j', (typed, dose) => expect(doseOf(typed)).toBe(dose));

// A dosage that already names its unit gets neither prefix nor a second unit, while "1-2" without
// a unit takes the general word. A meal with a dose of 0 is left out.
it.each<[DrugLabel, string, string]>([
  [usual, 'ใช้ครั้งละ 1 เม็ด หลังอาหาร เช้า เย็น', 'วันละ 2 ครั้ง (EXP: 01/01/2031)'],
  [{ dosage: '2 เม็ด', unit: 'เม็ด', hours: 6 }, '2 เม็ด', 'ทานทุกๆ 6 ชั่วโมง'],
  [{ dosage: '1-2', times: 'เมื่อมีอาการ' }, '1-2 หน่วย', 'เมื่อมีอาการ'],
  [{ dosage: 'ครึ่ง', unit: 'เม็ด', numLunch: 'ครึ่ง' }, 'ครึ่ง เม็ด กลางวัน', ''],
  [{ dosage: 0, numLunch: 0, afterMeals: true, immediatelyAfterMeals: true }, 'หลังอาหาร', ''],
])('says how to take %j', (label, first, second) =>
  expect([takeDescription1(label, thai), takeDescription2(label, thai)]).toEqual([first, second]),
);

it('speaks the label language', () => {
  const say = labelWords(english);
  expect(takeDescription1(usual, say)).toBe('Take 1 เม็ด After Meals Breakfast Dinner');
  expect(takeDescription2(usual, say)).toBe('Times per Day 2 Times (EXP: 01/01/2031)');
});

// The cells come in the order breakfast, lunch, dinner, bedtime; a meal without a dose shows a
// dash.
it('puts the unit behind numbers only in the dosage table', () => {
  const amounts = mealsOf({ ...usual, numLunch: 'ครึ่งเม็ด' }, thai).map(({ amount }) => amount);
  expect(amounts).toEqual(['1 เม็ด', 'ครึ่งเม็ด', '1 เม็ด', '-']);
});
