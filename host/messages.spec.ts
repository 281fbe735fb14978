/*
 * Checks that the readers turn doubtful page messages into null or into cleaned fields.
 */
import { expect, it } from 'vitest';
import { readers, type ServedChannel } from './messages';

// Each row holds a channel, what the page said and what must come out. `toEqual` skips properties
// that are undefined, so { message: 'Sold' } matches although the reader also returns `type` and
// `title` without a value.
it.each<[ServedChannel, unknown, unknown]>([
  ['app-external-window', { url: 'https://a.example/?q=a "b"&c' }, { url: 'https://a.example/?q=a%20%22b%22&c' }],
  ['app-external-window', { url: 'file:///etc/passwd' }, null],
  ['app-external-window', { url: '-h https://a.example' }, null],
  ['app-alert', { message: '' }, null],
  ['app-alert', { message: 'Sold', type: 'bomb' }, { message: 'Sold' }],
  ['app-language', { code: 'de-DE' }, null],
  ['main-confirm-before-close', { isConfirmBeforeClose: 'yes' }, { isConfirmBeforeClose: false, options: {} }],
  [
    'main-confirm-before-close',
    { options: { buttons: [{ toString: 1 }] } },
    { isConfirmBeforeClose: false, options: {} },
  ],
  ['app-print', { action: 'ready-to-print' }, null],
  ['app-cash-drawer', { action: 'open', byUSB: 1 }, { action: 'open', byUSB: false }],
])('%s reads %j', (channel, said, read) => expect(readers[channel](said)).toEqual(read));
