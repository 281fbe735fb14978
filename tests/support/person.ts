import { tmpdir } from 'node:os';
import path from 'node:path';
import type { KeyInput, Page } from 'puppeteer-core';
import { until } from './until';

const CONTROLS = [
  'button, a, label, ion-button, ion-item, ion-toggle, ion-checkbox, ion-radio, [tabindex="0"]',
  ...['button', 'tab', 'option', 'menuitem', 'switch', 'checkbox', 'radio', 'link', 'row'].map(
    role => `[role=${role}]`,
  ),
].join(', ');

// Six keys in one go would be taken for a scanner's burst.
const KEYS_IN_ONE_GO = 5;
const BREATH = 120;

/** What a scanner's keys type while the computer's keyboard is set to Thai. */
const THAI_DIGITS = 'จๅ/-ภถุึคต';

type Aiming = Window & { aim?: AbortController; hasMissed?: boolean };

/** What a person does in a window, with real clicks and keys. Every step waits until it can be done. */
export class Person {
  private typedAt = 0;

  constructor(readonly page: Page) {}

  /** Clicks the control that bears this text or label, can be seen and is enabled. */
  async press(text: string, within = 'body'): Promise<void> {
    await this.click(`:is(${within}) :is(${CONTROLS})`, text);
  }

  /** Clicks what fits the selector, and bears the text if one is given. */
  async click(selector: string, text = ''): Promise<void> {
    await this.hit(selector, text, (x, y) => this.page.mouse.click(x, y));
  }

  /** The same with a finger. */
  async tap(selector: string, text = ''): Promise<void> {
    await this.hit(selector, text, (x, y) => this.page.touchscreen.tap(x, y));
  }

  async key(...keys: KeyInput[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key);
  }

  /** Types into whatever has the keyboard, like a very quick hand. */
  async type(text: string): Promise<void> {
    for (let start = 0; start < text.length; start += KEYS_IN_ONE_GO) {
      await new Promise(done => setTimeout(done, BREATH));
      await this.page.keyboard.type(text.slice(start, start + KEYS_IN_ONE_GO));
      this.typedAt = Date.now();
    }
  }

  /** Clicks into each field and types over what it holds. */
  async fill(fields: Record<string, string>): Promise<void> {
    for (const [selector, text] of Object.entries(fields)) {
      await this.click(selector);
      await this.page.keyboard.down('Control');
      await this.page.keyboard.press('KeyA');
      await this.page.keyboard.up('Control');
      await (text ? this.type(text) : this.key('Backspace'));
    }
  }

  /** A scanner's burst with its Enter. */
  async scan(code: string, layout: 'en' | 'th' = 'en'): Promise<void> {
    // The hand needs a moment from the keyboard to the scanner.
    if (Date.now() - this.typedAt < BREATH) await new Promise(done => setTimeout(done, BREATH));
    const session = await this.page.createCDPSession();
    const began = Date.now() / 1000;
    const keys = [...[...code].map(character => keyOf(character, layout)), keyOf('\r', layout)];
    // The keys carry their own times and don't wait for one another, so a busy computer slows no scanner.
    const sent = keys.flatMap(({ text, ...key }, index) => {
      const timestamp = began + index / 1000;
      return [
        session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key, text, timestamp }),
        session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key, timestamp }),
      ];
    });
    await Promise.all(sent);
    await session.detach();
  }

  /** Waits for the alert, presses one of its buttons, and gives what it said. */
  async answer(button: string): Promise<string> {
    const alert = await this.page.waitForSelector('ion-alert:not(.overlay-hidden) .alert-button:focus');
    const question = await this.text('ion-alert');
    await this.press(button, 'ion-alert');
    await until(() => alert!.evaluate(({ isConnected }) => !isConnected), 'the alert to go');
    return question;
  }

  /** The words of everything that fits the selector and is shown, at this moment: for `expect.poll`. */
  texts(selector: string): Promise<string[]> {
    return this.page.$$eval(selector, elements =>
      elements
        .filter(element => element.checkVisibility({ visibilityProperty: true }))
        .map(element => (element as HTMLElement).innerText.replace(/\s+/g, ' ').trim()),
    );
  }

  async text(selector = 'body'): Promise<string> {
    return (await this.texts(selector)).join('\n');
  }

  async sees(text: string, within = 'body'): Promise<void> {
    await this.waitFor(async () => (await this.text(within)).includes(text), `"${text}" in ${within}`);
  }

  async noLongerSees(text: string, within = 'body'): Promise<void> {
    await this.waitFor(async () => !(await this.text(within)).includes(text), `"${text}" to leave ${within}`);
  }

  /** Until a dialog has gone, with its answer and its keys. One that is on its way in or out can't be seen either. */
  async isGone(selector: string): Promise<void> {
    await this.page.waitForFunction(selector => !document.querySelector(selector), {}, selector);
  }

  async reaches(route: string): Promise<void> {
    await this.waitFor(async () => (await this.page.evaluate(() => location.hash)) === `#${route}`, route);
  }

  /** By its address, as no user can. */
  async goTo(route: string): Promise<void> {
    await this.page.evaluate(route => void (location.hash = `#${route}`), route);
  }

  async resize(width: number, height: number): Promise<void> {
    await this.page.setViewport({ width, height });
  }

  async picture(path: `${string}.png`): Promise<void> {
    await this.page.evaluate(() => {
      const ending = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations !== Infinity);
      return Promise.allSettled([document.fonts.ready, ...ending.map(({ finished }) => finished)]).then(() => {});
    });
    await this.page.screenshot({ path });
  }

  /** A failure says what the window showed instead. A page that is being loaded anew counts as "not yet". */
  protected async waitFor<Result>(condition: () => Promise<Result>, what: string): Promise<NonNullable<Result>> {
    try {
      return await until(() => condition().catch(() => undefined), what);
    } catch (error) {
      const shown = await this.text().catch(String);
      const picture = path.join(tmpdir(), `savanto-failure-${Date.now()}.png`);
      await this.page.screenshot({ path: picture }).catch(() => undefined);
      throw new Error(
        `${(error as Error).message} At ${this.page.url()} the window shows (${picture}): ${shown.slice(0, 1500)}`,
      );
    }
  }

  /** A target may move between the look and the press. Such a press reaches nobody, and is made again. */
  private async hit(selector: string, text: string, press: (x: number, y: number) => Promise<void>): Promise<void> {
    for (let tries = 0; tries < 10; tries++) {
      const { x, y } = await this.aim(selector, text);
      await press(x, y);
      // A press that has the page loaded anew has hit.
      if (!(await this.page.evaluate(() => (window as Aiming).hasMissed).catch(() => false))) return;
    }
    throw new Error(`${text || selector} doesn't stand still.`);
  }

  /** The middle of the target, once it stands still and nothing lies over it. */
  private aim(selector: string, text: string): Promise<{ x: number; y: number }> {
    const find = () =>
      this.page.evaluate(
        async (selector, text) => {
          const words = (element: HTMLElement) => (element.innerText ?? '').replace(/\s+/g, ' ').trim();
          const label = (element: HTMLElement) =>
            (element.shadowRoot?.querySelector('[aria-label]') ?? element).getAttribute('aria-label');
          const shown = [...document.querySelectorAll<HTMLElement>(selector)].filter(
            element =>
              element.checkVisibility({ visibilityProperty: true }) &&
              (words(element).includes(text) || label(element) === text),
          );
          const innermost = shown.filter(outer => !text || !shown.some(one => one !== outer && outer.contains(one)));
          const exact = innermost.filter(element => words(element) === text || label(element) === text);
          const dialog = [...document.querySelectorAll('ion-alert, ion-modal, ion-popover, ion-action-sheet')]
            .filter(overlay => !overlay.matches('.overlay-hidden'))
            .at(-1);
          const candidates = [...(text ? exact : []), ...innermost];
          const target = candidates.find(element => dialog?.contains(element)) ?? candidates[0];
          if (!target || target.matches(':disabled, [aria-disabled=true], [data-arriving] *')) return undefined;
          const middle = () => {
            const { left, top, width, height } = target.getBoundingClientRect();
            return { x: left + width / 2, y: top + height / 2 };
          };
          const before = middle();
          await new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)));
          const { x, y } = middle();
          if (!target.contains(document.elementFromPoint(x, y)))
            return void target.scrollIntoView({ block: 'nearest', inline: 'nearest' });
          if (x !== before.x || y !== before.y) return undefined;

          const aiming = window as Aiming;
          aiming.aim?.abort();
          const aim = (aiming.aim = new AbortController());
          aiming.hasMissed = false;
          const judge = (event: Event) => {
            if (event.type === 'pointerdown' && event.composedPath().includes(target)) return aim.abort();
            aiming.hasMissed = true;
            event.preventDefault();
            event.stopImmediatePropagation();
          };
          for (const type of ['pointerdown', 'pointerup', 'touchstart', 'touchend', 'click'])
            addEventListener(type, judge, { capture: true, passive: false, signal: aim.signal });
          return { x, y };
        },
        selector,
        text,
      );
    return this.waitFor(async () => (await find()) || undefined, text ? `"${text}" to be pressed` : selector);
  }
}

function keyOf(character: string, layout: 'en' | 'th') {
  if (character === '\r') return { key: 'Enter', code: 'Enter', text: '\r', windowsVirtualKeyCode: 13 };
  const upper = character.toUpperCase();
  const isDigit = /\d/.test(character);
  const sign = { '-': 'Minus', ' ': 'Space', '.': 'Period' }[character];
  const key = isDigit && layout === 'th' ? THAI_DIGITS[Number(character)] : character;
  return {
    key,
    text: key,
    code: sign ?? (isDigit ? `Digit${character}` : `Key${upper}`),
    windowsVirtualKeyCode: sign ? 0 : upper.charCodeAt(0),
    modifiers: /[A-Z]/.test(character) ? 8 : 0,
  };
}
