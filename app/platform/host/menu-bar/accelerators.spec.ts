/*
 * Checks that key events match accelerators, and how those are written out, on a Mac and
 * elsewhere.
 */
import { expect, it } from 'vitest';
import { acceleratorText, isAccelerator } from './accelerators';

const keys = (key: string, held: Partial<KeyboardEvent> = {}) =>
  ({
    code: `Key${key.toUpperCase()}`,
    ctrlKey: false,
    metaKey: false,
    shiftKey: false,
    altKey: false,
    ...held,
  }) as KeyboardEvent;

// Columns: accelerator, event, whether it is a Mac, expected match. Held keys must fit exactly: an
// extra Shift spoils CmdOrCtrl+Z.
it.each([
  ['Command+Q', keys('q', { metaKey: true }), true, true],
  ['Command+Q', keys('q', { ctrlKey: true }), false, false],
  ['Shift+CmdOrCtrl+Z', keys('Z', { ctrlKey: true, shiftKey: true }), false, true],
  ['CmdOrCtrl+Z', keys('Z', { ctrlKey: true, shiftKey: true }), false, false],
  ['CmdOrCtrl+Z', keys('z', { metaKey: true }), true, true],
])('%s', (accelerator, event, isMac, isPressed) => expect(isAccelerator(event, accelerator, isMac)).toBe(isPressed));

it('shows the keys that the keyboard has', () => {
  expect(acceleratorText('Shift+CmdOrCtrl+Z', false)).toBe('Ctrl+Shift+Z');
  expect(acceleratorText('Shift+CmdOrCtrl+Z', true)).toBe('⇧⌘Z');
  // Command exists only on a Mac, so elsewhere there is nothing to show.
  expect(acceleratorText('Command+Q', false)).toBe('');
});
