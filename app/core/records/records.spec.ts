/*
 * Checks what the models share: ids, collection names, the picking and copying of fields, and the
 * fixed tables. The models are made directly and filled from literal records, so no storage is
 * involved.
 */
import { expect, it } from 'vitest';
import {
  BaseModel,
  Category,
  Contact,
  Customer,
  PLACEHOLDER_PICTURE,
  Promotion,
  TREATMENT_CLASSES,
  UNIT_NAMES,
  fillModel,
} from '.';

it('gives each new record an id of its own and the name of its collection', () => {
  // The 4 that opens the third group marks a random UUID.
  expect(new Category()._id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4/);
  expect(new Category()._id).not.toBe(new Category()._id);
  expect([new Category(), new Contact(), new Customer()].map(model => model.getBaseModelName)).toEqual([
    null,
    'contacts',
    'customers',
  ]);
});

it('picks the fields that hold something', () => {
  const source = { _id: undefined, name: 'A', phoneNumber: '', taxId: 0, email: null };
  const keys = ['_id', 'name', 'phoneNumber', 'taxId', 'email'] as const;
  // The 0 stays and the empty phone number goes; _id holds nothing but is in the list of kept
  // fields, so it becomes an empty text.
  expect(new BaseModel().getRawDataIfExists(source, keys, ['_id'])).toEqual({ name: 'A', taxId: 0, _id: '' });
  expect(new BaseModel().getRawDataIfExists(undefined as typeof source | undefined, keys, ['_id'])).toEqual({});
});

it('copies a stored record onto a model, but never over what the model computes', () => {
  // The stored statusText must be left out, as a getter without a setter can't be assigned.
  const promotion = fillModel(new Promotion(), { _id: 'promotions:1', status: 'active', statusText: 'stored' });
  expect([promotion._id, promotion.statusText]).toEqual(['promotions:1', 'promotion.status.active']);
  expect(fillModel(new Promotion(), { status: 'paused' }).statusText).toBe('paused');
});

it('keeps the tables whole', () => {
  expect([TREATMENT_CLASSES.length, UNIT_NAMES.length]).toEqual([16, 75]);
  // A set drops repeats, so an equal size proves that no unit name occurs twice.
  expect(new Set(UNIT_NAMES.map(({ name }) => name)).size).toBe(75);
  expect(TREATMENT_CLASSES[4]._id).toBe('treatment_classes:ยาปฏิชีวนะ ยาฆ่าเชื้อ');
  expect(atob(PLACEHOLDER_PICTURE.split(',')[1])).toHaveLength(70);
});
