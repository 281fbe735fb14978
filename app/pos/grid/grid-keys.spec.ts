/*
 * Presses keys at a set pace under a fake clock and compares the handlers called with those
 * expected.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { GridKeys, type GridKey } from './grid-keys';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// Each row has a name, the keys, the pause after each in milliseconds, extra fields and the
// expected calls. In the short code, "+" waits 105 ms but "A" cancels it after 5.
it.each<[string, string[], number, Partial<GridKey>, string[]]>([
  ['a hand', ['ArrowDown', 'Enter', '+', 'F8'], 200, {}, ['ArrowDown', 'Enter', '+', 'F8']],
  ['quick arrows and Enter', ['ArrowDown', 'ArrowRight', 'Enter'], 20, {}, ['ArrowDown', 'ArrowRight', 'Enter']],
  ['a bouncing Enter', ['Enter', 'Enter'], 20, {}, ['Enter']],
  ['held keys', ['ArrowDown', 'Enter', '+'], 200, { repeat: true }, ['ArrowDown']],
  ['a short code with signs', ['+', 'A', '-', '1', 'Enter'], 5, {}, []],
  ['an empty search bar', ['Enter', 'a', 'ArrowRight', 'Enter'], 200, { fieldText: '' }, ['leave']],
  ['a search text', ['Enter', 'Enter', 'ArrowLeft', 'ArrowDown', 'ArrowDown'], 200, { fieldText: 'para' }, ['leave']],
  ['Backspace held in the search bar', ['Backspace', 'Backspace'], 200, { fieldText: '', repeat: true }, []],
])('%s', (_, pressed, pause, fields, expected) => {
  const done: string[] = [];
  const note = (key: string) => void done.push(key);
  const keys = new GridKeys({ isScanning: () => false, leaveField: () => note('leave'), move: note, act: note });
  for (const key of pressed) {
    // The fake clock also drives `Date.now()`, so time stamps grow by exactly the pause.
    keys.press({ key, timeStamp: Date.now(), ...fields });
    vi.advanceTimersByTime(pause);
  }
  // Lets a sign that is still waiting at the end be acted on.
  vi.runAllTimers();
  expect(done).toEqual(expected);
});
