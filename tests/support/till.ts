import { readdirSync } from 'node:fs';
import type { Page } from 'puppeteer-core';
import type { Listing, StoredDocument, WriteResult } from '../../contracts/database';
import { Person } from './person';
import type { PrintQueue } from './print-queue';
import { Savanto } from './savanto';
import type { Server } from './server';

export const OWNER = ['malee@shop.test', 'opensesame'] as const;
export const OWNER_PIN = '4821';

export interface TillOptions {
  /** Without one the program runs its own. */
  server?: Server;
  queue?: PrintQueue;
  /** The folder of an earlier run. */
  dataFolder?: string;
  env?: NodeJS.ProcessEnv;
  /** Behind the starter, for updates. */
  starter?: boolean;
}

/** One computer of a shop, in Thai and at 1280 × 720: the ways into it, and its database for a test's own records. */
export class Till extends Person {
  private constructor(
    page: Page,
    readonly savanto: Savanto,
    private readonly options: TillOptions,
  ) {
    super(page);
  }

  /** The program, wherever its start leads. */
  static async open(options: TillOptions = {}): Promise<Till> {
    const { server, queue, dataFolder, starter } = options;
    const env = { ...(server && { SAVANTO_SERVER: server.address }), ...queue?.env, ...options.env };
    const savanto = Savanto.start({ dataFolder, env, starter });
    const till = new Till(await savanto.ready(), savanto, options);
    await till.resize(1280, 720);
    return till;
  }

  /** The demo account with its sample products, at the sale screen. */
  static async demo(options?: TillOptions): Promise<Till> {
    const till = await Till.open(options);
    await till.press('หรือทดลองใช้งานก่อน');
    await till.waitFor(() => till.page.$('ion-alert .alert-button:focus'), 'the question before the demo');
    await till.key('Enter');
    await till.pick('เจ้าของร้าน', 'ร้านยาตัวอย่าง');
    await till.enterPin('1234', 'ระบุรหัส PIN');
    return till.atSaleScreen();
  }

  /** A shop that has just registered, with its owner at the sale screen. */
  static async newShop(options: TillOptions = {}): Promise<Till> {
    const till = await Till.open(options);
    await (options.server ?? till).register(...OWNER);
    await till.signIn(...OWNER);
    await till.beginAsOwner(OWNER_PIN);
    if (!options.server) await till.closeKeyHelp();
    return till.atSaleScreen();
  }

  /** A further computer of that shop. */
  static async join(options: TillOptions & { server: Server }, branch = 'ร้านค้า'): Promise<Till> {
    const till = await Till.open(options);
    await till.signIn(...OWNER);
    await till.pick('เจ้าของร้าน', branch);
    await till.enterPin(OWNER_PIN, 'ระบุรหัส PIN');
    return till.atSaleScreen();
  }

  /** Ends the program, in order or as a power cut does, and starts it again up to the sale screen. */
  async restart({ kill = false } = {}): Promise<Till> {
    if (kill) this.savanto.signal('SIGKILL');
    await this.savanto.stop();
    return (await Till.open({ ...this.options, dataFolder: this.savanto.dataFolder })).atSaleScreen();
  }

  /** Follows a program that ends and starts again by itself, after the `deed`, up to its sale screen. */
  async restartsAfter(deed: () => Promise<unknown>): Promise<Till> {
    await this.savanto.loseWindows(deed);
    const till = new Till(await this.savanto.ready(), this.savanto, this.options);
    await till.resize(1280, 720);
    return till.atSaleScreen();
  }

  /** Loads the pages anew, so that they read what `write` has stored. */
  async reload(): Promise<void> {
    await this.page.evaluate(() => {
      document.body.replaceChildren();
      history.replaceState(null, '', '#/preload');
      setTimeout(() => location.reload());
    });
    await this.atSaleScreen();
  }

  async inEnglish(): Promise<void> {
    await this.write({ _id: 'app_config::language', app: 'en-US', label: 'th-TH' });
    const own = (await this.records('app_config:')).filter(({ _id }) => _id.endsWith(':language'));
    await this.write(...own.map(({ _id }) => ({ _id, app: 'en-US' })));
    await this.page.evaluate(() => localStorage.setItem('app_config_language', 'en-US'));
    await this.reload();
  }

  get account(): string {
    const folder = readdirSync(this.savanto.dataFolder).find(name => name.startsWith('savanto-'));
    if (!folder) throw new Error('The shop has no local database.');
    return folder.slice('savanto-'.length);
  }

  /** The local records whose ids begin so. */
  async records<Record = StoredDocument>(prefix: string): Promise<Record[]> {
    const range = { prefixes: [prefix], include_docs: true };
    const { rows } = await this.savanto.call<Listing>('database', 'allDocs', this.account, range);
    return rows.map(({ doc }) => doc as Record);
  }

  /** Stores records, or lays fields over stored ones, here and in the cloud. The pages aren't told: see `reload`. */
  async write<Record extends { _id: string }>(...records: Record[]): Promise<void> {
    const keys = { keys: records.map(({ _id }) => _id), include_docs: true };
    const { rows } = await this.savanto.call<Listing>('database', 'allDocs', this.account, keys);
    const docs = records.map(record => ({ ...rows.find(({ id }) => id === record._id)?.doc, ...record }));
    const results = await this.savanto.call<WriteResult[]>('database', 'write', this.account, docs, { sync: true });
    const refused = results.filter(({ ok }) => !ok);
    if (refused.length) throw new Error(`Not stored: ${JSON.stringify(refused)}`);
  }

  async register(email: string, password: string): Promise<void> {
    await this.press('สมัครสมาชิกฟรี');
    const [first, second] = ['password', 'passwordConfirmation'].map(name => `sv-join-modal [formcontrolname=${name}]`);
    await this.fill({ 'sv-join-modal [type=email]': email, [first]: password, [second]: password });
    await this.key('Enter');
    await this.sees('สมัครสมาชิกสำเร็จ');
    await this.page.waitForSelector('sv-join-modal', { hidden: true });
  }

  async signIn(email: string, password: string): Promise<void> {
    await this.fill({ 'sv-auth-modal [type=email]': email, 'sv-auth-modal [type=password]': password });
    await this.key('Enter');
  }

  /** Types the four digits once the boxes are ready for them. */
  async enterPin(pin: string, title: string): Promise<void> {
    const isReady = (title: string) => {
      const entry = document.activeElement?.closest('sv-pin-component');
      return entry?.textContent.includes(title);
    };
    await this.waitFor(() => this.page.evaluate(isReady, title), `the PIN entry "${title}"`);
    await this.type(pin);
  }

  /** A shop without a PIN yet: the owner, the branch, a PIN and the same again. */
  async beginAsOwner(pin: string): Promise<void> {
    await this.pick('เจ้าของร้าน', 'ร้านค้า');
    await this.enterPin(pin, 'ตั้งรหัส PIN');
    await this.enterPin(pin, 'ระบุรหัส PIN');
    await this.reaches('/pos');
  }

  async pick(user: string, branch: string): Promise<void> {
    await this.press(user);
    await this.press(branch);
  }

  /** It greets a shop that has just registered. */
  async closeKeyHelp(): Promise<void> {
    await this.page.waitForSelector('sv-pos-tooltip-modal', { visible: true });
    await this.key('Escape');
    await this.page.waitForSelector('ion-modal', { hidden: true });
  }

  /** The busy sign is gone and the window takes clicks again. */
  async isFree(): Promise<void> {
    const isFree = () =>
      !!document.querySelector('sv-sidebar') && !document.querySelector('sv-root > .spinner, sv-preloader .cover');
    await this.waitFor(() => this.page.evaluate(isFree), 'the window to be free');
  }

  private async atSaleScreen(): Promise<Till> {
    await this.reaches('/pos');
    await this.isFree();
    await this.waitFor(() => this.page.$('sv-pos[aria-busy=false]'), 'the sale screen to be ready');
    return this;
  }
}
