/*
 * Checks how a record's change is worked out and laid down again. `changedFields` turns two states
 * into the fields of a merge, and `applyWrite` puts such fields, or those of another kind of
 * write, onto a record. The first groups run both in a row, also with two writes made from the
 * same starting record, as when two tills change it unaware of each other. The last group gives
 * `applyWrite` its fields directly.
 */
import { describe, expect, it } from 'vitest';
import { increment, removal } from './cloud';
import { applyWrite, changedFields } from './record-changes';

describe('changed fields', () => {
  it.each([
    ['a new value', { a: 1, b: 2 }, { a: 1, b: 3 }, { b: 3 }],
    ['a removed one', { a: 1, b: 2 }, { a: 1 }, { b: removal() }],
    ['one deep down', { a: { b: 1, c: { d: 1, e: 2 } } }, { a: { b: 1, c: { d: 1 } } }, { a: { c: { e: removal() } } }],
    ['an emptied record', { a: { b: 1 } }, { a: {} }, { a: { b: removal() } }],
    ['a record in the place of a text', { a: 'b' }, { a: { b: 1 } }, { a: { b: 1 } }],
    ['a text in the place of a record', { a: { b: 1 } }, { a: null }, { a: null }],
    [
      'another record, as a whole',
      { a: { _id: 1, b: 1 } },
      { a: { _id: 2, b: 1 } },
      { a: { $replace: { _id: 2, b: 1 } } },
    ],
    ['a list, as a whole', { a: [1, { b: 1 }] }, { a: [1, { b: 2 }] }, { a: [1, { b: 2 }] }],
    ['nothing', { a: [1, { b: 1 }], c: null }, { a: [1, { b: 1 }], c: null }, undefined],
  ])('are %s, and lead from one record to the other', (_, before, after, fields) => {
    expect(changedFields(before, after)).toEqual(fields);
    // Equal records give undefined instead of fields; the empty merge that stands in for it must
    // leave the record as it was.
    expect(applyWrite(before, { kind: 'merge', fields: fields ?? {} })).toEqual(after);
  });
});

it('never mix two records that two tills put into the same field', () => {
  const before = { category: { _id: 'a', name: 'A', color: 'red' } };
  const states = [
    { category: { _id: 'b', name: 'B', color: 'red' } },
    { category: { _id: 'c', name: 'C', color: 'blue', icon: 'c' } },
  ];
  for (const [one, last] of [states, [...states].reverse()] as (typeof states)[]) {
    // Both changes start from `before`, so the later one can't know of the earlier. With b last,
    // its colour is still the red of `before`: a field-by-field merge would omit it and keep c's
    // blue and icon.
    const writes = [one, last].map(state => ({ kind: 'merge' as const, fields: changedFields(before, state!)! }));
    expect(writes.reduce(applyWrite, before)).toEqual(last);
  }
});

describe('units', () => {
  const [a, b, c] = ['a', 'b', 'c'].map(_id => ({ _id, min: 1 }));
  const more = { ...a, min: 5 };
  it.each([
    ['one added, another changed', [a, b, c], [more, b], [more, b, c]],
    ['one removed, another added', [a], [a, b, c], [a, c]],
    ['one removed and changed', [b], [more, b], [b]],
    ['two fields of one', [more, b], [{ ...a, sku: 'x' }, b], [{ ...more, sku: 'x' }, b]],
    ['another order', [b, a], [a, b], [b, a]],
    ['entries without an id', [a, b, { min: 2 }], [a, b], [a, b, { min: 2 }]],
  ])('of two tills merge by their id, whoever comes first: %s', (_, one, other, units) => {
    // Only a and b are known beforehand, so c counts as added and a list without a as a removal.
    // When one till drops a and the other sets its min to 5, [b] remains in either order.
    const before = { units: [a, b] };
    const writes = [one, other].map(units => ({
      kind: 'merge' as const,
      fields: changedFields(before, { units }) ?? {},
    }));
    for (const order of [writes, writes.toReversed()]) expect(order.reduce(applyWrite, before)).toEqual({ units });
  });
});

describe('a write', () => {
  const record = { a: 1, b: { c: 2, d: 3 } };
  it.each([
    ['replaces', 'set', { b: { c: 1 } }, { b: { c: 1 } }],
    [
      'counts and removes',
      'merge',
      { a: increment(2), b: { c: removal(), e: increment(1) } },
      { a: 3, b: { d: 3, e: 1 } },
    ],
    [
      'changes dotted fields and replaces whole ones',
      'update',
      { 'b.c': 1, a: { x: 1 } },
      { a: { x: 1 }, b: { c: 1, d: 3 } },
    ],
    ['makes the way to a dotted field', 'update', { 'a.b.c': 1 }, { a: { b: { c: 1 } }, b: { c: 2, d: 3 } }],
    ['leaves what is there', 'create', { a: 9 }, record],
    ['takes the record away', 'delete', {}, undefined],
  ] as const)('%s', (_, kind, fields, expected) => {
    expect(applyWrite(record, { kind, fields })).toEqual(expected);
    // All rows share `record`, and the `create` row even expects that very object, so only this
    // comparison with fresh values shows a change made in place.
    expect(record).toEqual({ a: 1, b: { c: 2, d: 3 } });
  });

  it('makes a record that is missing, except by an update', () => {
    const made = (['set', 'merge', 'create', 'update'] as const).map(kind =>
      applyWrite(undefined, { kind, fields: { a: 1 } }),
    );
    expect(made).toEqual([{ a: 1 }, { a: 1 }, { a: 1 }, undefined]);
  });

  it('can’t reach beyond the record', () => {
    // `JSON.parse` makes "__proto__" an ordinary own field; in an object literal it would set the
    // prototype and never reach the loop over fields.
    const fields = JSON.parse('{"__proto__":{"admin":true},"a":{"__proto__":{"admin":true}}}');
    for (const kind of ['set', 'merge', 'update'] as const) applyWrite({}, { kind, fields });
    applyWrite({}, { kind: 'update', fields: { '__proto__.admin': true, 'constructor.prototype.admin': true } });
    // A new object would inherit `admin` if a write had reached the shared prototype.
    expect(({} as { admin?: boolean }).admin).toBeUndefined();
  });
});
