import { execFile } from 'node:child_process';
import path from 'node:path';
import { promisify } from 'node:util';
import puppeteer, { type Page } from 'puppeteer-core';
import { PAGE_HOST } from '../../contracts/deployment';
import { PageServer } from '../../host/pages/page-server';
import { findBrowser } from '../../host/shell';
import { rootNeeds } from '../../host/shell/browser-process';
import { opened } from '../support/opened';
import { Person } from '../support/person';

const ROOT = path.resolve(import.meta.dirname, '../..');

/** The pages of `gallery/`, built as the program's are and served by the host's own page server. */
export class Gallery extends Person {
  /** What the console has shown as errors or warnings; whatever a test leaves here fails it. */
  readonly complaints: string[] = [];

  private constructor(
    page: Page,
    private readonly port: number,
  ) {
    super(page);
    page.on('pageerror', error => this.complaints.push(String(error)));
    page.on('console', message => /error|warn/.test(message.type()) && this.complaints.push(message.text()));
  }

  static async build(): Promise<void> {
    const command = ['scripts/ng.mjs', 'build', '--configuration', 'gallery'];
    await promisify(execFile)(process.execPath, command, { cwd: ROOT });
  }

  static async open(): Promise<Gallery> {
    const server = new PageServer({ root: path.join(ROOT, 'dist/.cache/gallery'), services: [] });
    await server.listen();
    opened.push(server);
    const browser = await puppeteer.launch({ executablePath: findBrowser(), args: rootNeeds(), pipe: true });
    const gallery = new Gallery(await browser.newPage(), server.port);
    opened.push({ close: () => browser.close(), takeErrors: () => gallery.complaints.splice(0) });
    await gallery.resize(1024, 600);
    return gallery;
  }

  /** Loads one of the pages anew. */
  async show(name: 'fields' | 'list' | 'import', language = 'th-TH'): Promise<void> {
    await this.page.goto('about:blank');
    await this.page.goto(`http://${PAGE_HOST}:${this.port}/?language=${language}#/${name}`);
    await this.page.waitForSelector('#state');
  }

  /** What the widgets have handed to the page. */
  async state(): Promise<unknown> {
    return JSON.parse(await this.page.$eval('#state', ({ textContent }) => textContent));
  }

  typedIn(selector: string): Promise<string> {
    return this.page.$eval(selector, field => (field as HTMLInputElement).value);
  }

  async popoverIsOpen(): Promise<void> {
    await this.page.waitForSelector('ion-popover:not(.overlay-hidden)');
  }

  async popoverIsGone(): Promise<void> {
    await this.waitFor(async () => !(await this.page.$('ion-popover')), 'the popover to go');
  }

  /** A day of the open calendar, by its English name: "March 15". */
  async pickDay(name: string): Promise<void> {
    const day = this.page.locator(`calendar-month >>> button[aria-label="${name}"]`);
    await day.click();
  }

  /** Presses the mouse on one element and lets go on another. */
  async drag(from: string, to: string): Promise<void> {
    await this.page.waitForSelector(from, { visible: true });
    await this.page.waitForFunction(() => !document.getAnimations().some(({ playState }) => playState === 'running'));
    await this.page.locator(from).hover();
    const { x, y } = await (await this.page.$(to))!.clickablePoint();
    await this.page.mouse.down();
    await this.page.mouse.move(x, y, { steps: 12 });
    // A dragged row follows the mouse frame by frame.
    await this.page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))));
    await this.page.mouse.up();
  }
}
