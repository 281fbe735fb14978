/*
 * Checks that the browser underneath stays out of sight. Shortcuts and mouse buttons go to the
 * display itself, and the state taken before them must equal the one after them, while ordinary
 * editing still works in a field; this runs once for each keyboard layout. A last test drops a
 * file on the window and checks that the page refuses it.
 */
import { execFileSync } from 'node:child_process';
import { expect, it } from 'vitest';
import { Till, until } from '../support';

// Through the display itself: keys that come by the browser's own protocol never reach its shortcuts.
const xdotool = (...args: string[]) => execFileSync('xdotool', args, { encoding: 'utf8' });

// By their places on the keyboard, which stay the same under the Thai layout.
const PLACES = { q: 24, w: 25, e: 26, r: 27, t: 28, u: 30, i: 31, o: 32, p: 33, a: 38, s: 39, d: 40, f: 41, g: 42 };
const MORE_PLACES = { h: 43, j: 44, l: 46, x: 53, c: 54, v: 55, b: 56, n: 57, m: 58, minus: 20, plus: 21 };
const key = { ...PLACES, ...MORE_PLACES };
/**
 * The tool takes both forms: a number is a key's place, a word is the name of a key.
 */
const SHORTCUTS = [
  ...Object.values(key).flatMap(place => [`ctrl+${place}`, `ctrl+shift+${place}`]),
  ...[key.d, key.e, key.f].map(place => `alt+${place}`),
  ...['ctrl+shift+Delete', 'ctrl+F4', 'ctrl+F5', 'shift+Escape', 'alt+Left', 'alt+Home', 'Menu', 'shift+F10'],
  ...['F1', 'F3', 'F5', 'F6', 'F7', 'F10', 'F11', 'F12', 'XF86Back', 'XF86Reload'],
];
const EMAIL = 'sv-auth-modal [type=email]';

/** Every window on the display, the browser's menus and bubbles among them. */
const windows = () => xdotool('search', '--onlyvisible', '--name', '').trim().split('\n').length;

it.each([
  ['us', 'as'],
  ['th', 'ฟห'],
])('shows nothing of the browser, and edits as ever, with the keyboard layout %s', async (layout, letters) => {
  const till = await Till.open();
  execFileSync('setxkbmap', [layout]);
  const { page } = till;
  // Lifts the fixed page size that puppeteer sets, so that the page follows its real window.
  await page.setViewport(null);
  await until(() => page.evaluate(() => outerWidth === screen.availWidth), 'the whole screen');
  await till.click(EMAIL);
  // A reload or a move to another page would lose this mark, so finding it later proves that the
  // page is the same one.
  await page.evaluate(() => Object.assign(window, { isTheSamePage: true }));
  // Each value gives away another effect: a menu or new window, a new tab, a reload, another
  // address, a zoom, or a changed window height.
  const state = async () => ({
    windows: windows(),
    pages: page
      .browser()
      .targets()
      .filter(target => target.type() === 'page').length,
    page: await page.evaluate(() => ['isTheSamePage' in window, location.href, devicePixelRatio, outerHeight]),
  });
  const before = await state();

  // Outside a field, then within one.
  await page.$eval(EMAIL, field => (field as HTMLElement).blur());
  xdotool('key', ...SHORTCUTS);
  // Button 3 is the right one, 8 goes back, and 4 is the wheel turned up, which zooms in while
  // ctrl is held.
  xdotool('mousemove', '200', '400', 'click', '3', 'click', '8', 'keydown', 'ctrl', 'click', '4', 'keyup', 'ctrl');
  const { x, y } = await page.$eval(EMAIL, field => {
    const { left, top } = field.getBoundingClientRect();
    // Turns a place in the page into one on the screen. With screenY 0, an outer height of 900, an
    // inner one of 860 and a top of 300, y is 0 + 40 + 300 + 20 = 360.
    return { x: screenX + left + 20, y: screenY + outerHeight - innerHeight + top + 20 };
  });
  xdotool('mousemove', String(Math.round(x)), String(Math.round(y)), 'click', '1', 'click', '3', 'key', ...SHORTCUTS);

  // These come last and in order: when they have arrived, the browser has had all the others.
  const edits = [`ctrl+${key.a}`, 'BackSpace', key.a, key.s, `ctrl+${key.a}`, `ctrl+${key.x}`];
  // Clears the field, types two letters, cuts them and pastes them twice, so the us layout ends
  // with asas.
  xdotool('key', ...[...edits, `ctrl+${key.v}`, `ctrl+${key.v}`].map(String));
  await expect.poll(() => page.$eval(EMAIL, field => (field as HTMLInputElement).value)).toBe(letters.repeat(2));
  expect(await state()).toEqual(before);
});

it('opens no file that is dropped on the window', async () => {
  const { page } = await Till.open();
  // Added last and on the window, this listener runs after the page's own and sees whether they
  // have prevented the default, which would be to open the file.
  await page.evaluate(() =>
    addEventListener('drop', event => (document.body.dataset['isRefused'] = String(event.defaultPrevented))),
  );
  const session = await page.createCDPSession();
  const data = { items: [], files: [import.meta.filename], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x: 100, y: 300, data });
  await expect.poll(() => page.evaluate(() => document.body.dataset['isRefused'])).toBe('true');
});
