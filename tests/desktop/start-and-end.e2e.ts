/*
 * Starts and ends the whole program as a user, a signal or a second start would, and judges it by
 * its exit code, its log and its pages. Each test starts a program of its own. Where two have to
 * meet, the second gets the data folder of the first, and with it the same lock, storage and
 * browser profile.
 */
import { readlinkSync, symlinkSync } from 'node:fs';
import { get } from 'node:http';
import path from 'node:path';
import { launch } from 'puppeteer-core';
import { describe, expect, it } from 'vitest';
import { findBrowser } from '../../host/shell';
import { Savanto } from '../support/savanto';
import { until } from '../support/until';
import { pressClose } from '../support/windows';

/**
 * Called without its class from here on, so Savanto.start must not use this.
 */
const start = Savanto.start;

/** Reads an address as another program on this computer would. */
function readAddress(address: string): Promise<string> {
  const { host, port, pathname, search } = new URL(address);
  return new Promise((done, failed) => {
    const options = { host: '127.0.0.1', port, path: pathname + search, headers: { host } };
    get(
      options,
      response =>
        void response
          .setEncoding('utf8')
          .toArray()
          .then(pieces => done(pieces.join(''))),
    ).on('error', failed);
  });
}

describe('the start', () => {
  it('shows the picture first, then the main window over the whole screen', async () => {
    const savanto = start();
    const page = await savanto.ready();
    // The page asks for the picture only while its window is as small as that.
    const drawn = await page.evaluate(() =>
      (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
        .filter(({ initiatorType }) => initiatorType === 'css')
        .map(({ name }) => new URL(name).pathname),
    );
    expect(drawn).toContain('/host/splash.png');
    await until(() => page.evaluate(() => outerWidth === screen.availWidth), 'the whole screen');
    // The pattern is anchored at both ends, so the log must hold this one line and nothing else.
    expect(savanto.log()).toMatch(/^\[\d{4}-\d\d-\d\dT[\d:.]+Z\] startup: got single instance lock, starting app\n$/);
  });

  it('happens once: a second start brings the first one to the front and ends', async () => {
    const first = start();
    const page = await first.ready();
    const session = await page.createCDPSession();
    const { windowId } = await session.send('Browser.getWindowForTarget');
    // Minimized first, so that its return can be put down to the second start.
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });

    const second = start({ dataFolder: first.dataFolder });
    expect(await second.ended()).toBe(0);
    const state = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState;
    await until(async () => (await state()) !== 'minimized', 'the first window');
    expect(first.log()).toContain('requestSingleInstanceLock failed, an existing instance is still holding it');
    // No exit code means that the first program is still running.
    expect(first.exitCode).toBeUndefined();
  });

  it("finds the pages' storage again, on whatever port it is served", async () => {
    const first = start();
    await (await first.ready()).evaluate(() => localStorage.setItem('open-sale', 'two boxes'));
    await first.stop();
    expect(first.exitCode).toBe(0);

    // A sudden end under a former name of this computer has left the browser's profile locked.
    symlinkSync('former-name-1', path.join(first.dataFolder, 'browser/SingletonLock'));
    const second = start({ dataFolder: first.dataFolder });
    const page = await second.ready();
    // Storage belongs to an origin, which includes the port. The sale is found again only if the
    // page's origin stays the same from one start to the next.
    expect(await page.evaluate(() => [location.origin, localStorage.getItem('open-sale')])).toEqual([
      'http://savanto.localhost',
      'two boxes',
    ]);
  });

  it('waits until the browser of a killed program has gone', async () => {
    const first = start();
    await first.ready();
    // The lock is a link to the computer's name, a dash and the process id, as in till-2-4711. The
    // name may hold dashes itself, so the last piece is taken.
    const browser = Number(readlinkSync(path.join(first.dataFolder, 'browser/SingletonLock')).split('-').at(-1));
    // A stopped browser cannot react to the death of its program, so it keeps its hold on the
    // profile until it is continued.
    process.kill(browser, 'SIGSTOP');
    first.signal('SIGKILL');
    await first.ended();

    const second = start({ dataFolder: first.dataFolder });
    // Left to run while ready is awaited, so for two seconds the second program meets a browser
    // that is still there.
    setTimeout(() => process.kill(browser, 'SIGCONT'), 2_000);
    await second.ready();
  });

  it('works without a window of its own: the printed address opens the pages in any browser, once', async () => {
    const savanto = start({ args: ['--no-window'] });
    const address = await until(() => /http:\S+ticket=\S+/.exec(savanto.output)?.[0], 'the address');
    const browser = await launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
    const [page] = await browser.pages();
    await page!.goto(address);
    expect(await page!.$('meta[name="savanto-window"]')).not.toBeNull();
    // The browser above has used up the ticket, so a second reader gets no window. The order
    // matters: read first, the address would no longer work in the browser.
    expect(await readAddress(address)).not.toContain('savanto-window');

    savanto.signal('SIGTERM');
    expect(await savanto.ended()).toBe(0);
    await browser.close();
  });
});

describe('the end', () => {
  it('comes when the page has closed its database', async () => {
    const savanto = start();
    await savanto.ready();
    await pressClose('^Savanto$');
    expect(await savanto.ended()).toBe(0);
    // Takes the time stamp off each line, so that the whole log can be compared, the order of the
    // steps included. The space after "closed" is part of that line, and the empty last item
    // stands for the final line break.
    expect(savanto.log().replace(/^\[.*?\] /gm, '')).toBe(
      [
        'startup: got single instance lock, starting app',
        'shutdown: begin safe shutdown sequence',
        'shutdown: renderer confirmed database closed ',
        'shutdown: finalizing, exiting app',
        '',
      ].join('\n'),
    );
  });

  it('is not brought about by a page that loads anew', async () => {
    const savanto = start();
    const page = await savanto.ready();
    // The first round reloads from within the page; undefined stands for the round that presses F5
    // and then reloads from outside.
    for (const reload of [() => location.reload(), undefined]) {
      // Set up before the reload, because a navigation that had already finished would be missed.
      const loaded = page.waitForNavigation();
      if (reload) await page.evaluate(reload);
      else await page.keyboard.press('F5').then(() => page.reload());
      await loaded;
      await until(() => page.evaluate(() => document.body.innerText.includes('Customer Display')), 'the menu');
    }
    expect(savanto.log()).not.toContain('shutdown');
  });

  it('can be put off while the pages want to be asked', async () => {
    const savanto = start();
    await savanto.ready();
    await savanto.say('main-confirm-before-close', { isConfirmBeforeClose: true });
    await savanto.say('app-language', { code: 'en-US' });
    // Twice, because a refusal must leave the question in force for the next attempt.
    for (let time = 0; time < 2; time++) {
      await pressClose('^Savanto$');
      expect(await savanto.answerMessage('Continue using')).toContain('Do you want to close Savanto?');
    }
    expect(savanto.log()).not.toContain('shutdown');

    // The menu's "Quit" never asks.
    void savanto.say('app-menu', { id: 'quit' }).catch(() => 'the page goes with its answer');
    expect(await savanto.ended()).toBe(0);
  });

  it('can be forced when the page hangs', async () => {
    const savanto = start();
    const page = await savanto.ready();
    await savanto.say('app-language', { code: 'en-US' });
    // The endless loop starts from a timer, so that evaluate can return first; run directly, it
    // would block this call for good.
    await page.evaluate(() => {
      setTimeout(() => {
        for (;;);
      });
    });
    savanto.signal('SIGTERM');
    const closing = await savanto.smallWindow('closing');
    await until(
      () => closing.evaluate(() => document.body.innerText.includes('Please wait, the program is saving your data')),
      'the closing window',
    );
    await until(() => closing.evaluate(() => innerWidth === 380 && innerHeight === 220), 'its size');
    await pressClose('^Savanto$');
    expect(await savanto.answerMessage('Close program')).toContain('Closing now may damage or lose data.');
    // A forced end gives exit code 0 as well, so only the log line below tells it from an ordinary
    // one.
    expect(await savanto.ended()).toBe(0);
    expect(savanto.log()).toContain('shutdown: user forced quit from closing screen (risk accepted)');
  });
});
