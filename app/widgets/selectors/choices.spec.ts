/*
 * Checks that ticks follow their entries, not their positions.
 */
import { FormGroup } from '@angular/forms';
import { expect, it } from 'vitest';
import { Choices } from './choices';

it('keeps a tick with its entry when the list is put in another order, shrinks or grows', () => {
  const group = new FormGroup({});
  const choices = new Choices<string>('category_', name => name);
  choices.addTo(group, ['a', 'b', 'c'], name => name === 'b');
  expect(group.value).toEqual({ category_1: false, category_2: true, category_3: false });

  group.patchValue({ category_3: true });
  // 'new' was never given a control, so it is passed over; 'a' below has one, but unticked.
  expect(choices.ticked(['new', 'c', 'b'])).toEqual(['c', 'b']);
  expect(choices.ticked(['c', 'a'])).toEqual(['c']);
});
