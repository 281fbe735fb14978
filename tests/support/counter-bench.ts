import path from 'node:path';
import type { CDPSession } from 'puppeteer-core';
import type { StoredReceipt, StoredReceiptLine } from '../../contracts/rules';
import { openDesktop } from './desktop';
import { closeOpened } from './opened';
import { Till } from './till';

/** What is waited for: the `count`th element that fits the selector, with the text and plainly to be seen. */
interface Sight {
  selector: string;
  text?: string;
  count?: number;
}

const LINE = 'sv-selected-items .selected-item-row';
const PAYMENT = { selector: 'sv-calculator-modal .sv-entry' };
const CHANGE = { selector: 'sv-thankyou-modal .change' };
const CART_LINES = 30;
const SCAN_INTERVAL = 1000 / 3;
const EXAMINED = 'out_of_stocks_and_expired_date_stocks_contacts:profile';

const pause = (ms: number) => new Promise(done => setTimeout(done, ms));

/** The sale screen of a full shop in a real window. Times are the page's own, from the key to the painted result. */
export class CounterBench {
  private next = 0;

  private constructor(
    readonly till: Till,
    private readonly session: CDPSession,
    private readonly barcodes: readonly string[],
  ) {}

  static async open(fill: (accountFolder: string) => void, barcodes: readonly string[]): Promise<CounterBench> {
    await openDesktop();
    const first = await Till.newShop();
    const { dataFolder } = first.savanto;
    await first.savanto.stop();
    fill(path.join(dataFolder, `savanto-${first.account}`));
    const till = await first.restart();
    return new CounterBench(till, await till.page.createCDPSession(), barcodes);
  }

  close(): Promise<void> {
    return closeOpened();
  }

  /** From the first key of a scan to its new line, in a cart that is long already. */
  async scans(slowdown: number): Promise<number[]> {
    const times: number[] = [];
    await this.session.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
    for (let cart = 0; cart < 4; cart++) {
      for (let count = 1; count <= CART_LINES + 10; count++) {
        if (count > CART_LINES) await pause(SCAN_INTERVAL);
        const time = await this.timed({ selector: LINE, count }, () => this.till.scan(this.barcode()));
        if (count > CART_LINES) times.push(time);
      }
      await this.pay();
    }
    await this.session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
    return times;
  }

  /**
   * Scans for as long as the examination of the stock goes on that began with the sale screen, and tells how long that
   * was. Afterwards it is due again.
   */
  async scansWhileExamined(): Promise<{ time: number; scans: number[] }> {
    const began = Date.now();
    const endedAt = () => this.till.page.evaluate(key => localStorage.getItem(key), EXAMINED);
    const scans: number[] = [];
    do {
      if (Date.now() - began > 300_000) throw new Error('The examination of the stock does not end.');
      const count = (scans.length % CART_LINES) + 1;
      scans.push(await this.timed({ selector: LINE, count }, () => this.till.scan(this.barcode())));
      await (count === CART_LINES ? this.pay() : pause(SCAN_INTERVAL));
    } while (!(await endedAt()));
    const time = Date.parse((await endedAt())!) - began;
    if (scans.length % CART_LINES) await this.pay();
    await this.till.page.evaluate(key => localStorage.removeItem(key), EXAMINED);
    return { time, scans };
  }

  /** Scans by the clock, whether or not the till keeps up, and holds the stored receipt against what was scanned. */
  async steadyScans(scans: number): Promise<{ lost: number; extra: number }> {
    const codes = Array.from({ length: 40 }, () => this.barcode());
    const open = new Map<string | null, number>();
    const sent: Promise<void>[] = [];
    const began = performance.now();
    for (let scan = 0; scan < scans; scan++) {
      await pause(began + scan * SCAN_INTERVAL - performance.now());
      // Every third scan repeats the one before: two of a kind must count as two.
      const code = codes[(scan - Math.floor((scan + 1) / 3)) % codes.length];
      open.set(code, (open.get(code) ?? 0) + 1);
      sent.push(this.till.scan(code));
    }
    await Promise.all(sent);
    const since = new Date().toISOString();
    await this.pay();
    const receipts = await this.till.records<StoredReceipt>(`receipts:contacts:profile:${since.slice(0, 4)}`);
    const lines = receipts
      .filter(({ paidAt }) => paidAt! >= since)
      .flatMap(({ items }) => items as StoredReceiptLine[]);
    for (const { barcode, quantity } of lines) open.set(barcode, (open.get(barcode) ?? 0) - (quantity ?? 0));
    const total = (sign: number) => [...open.values()].reduce((sum, rest) => sum + Math.max(0, sign * rest), 0);
    return { lost: total(1), extra: total(-1) };
  }

  /** Enter ends the typing pause at once. Each search must find tiles that the one before has not. */
  async searches(searches: readonly (readonly [typed: string, found: string])[]): Promise<number[]> {
    const times: number[] = [];
    for (const [typed, text] of searches) {
      await this.till.key('F3', 'F3');
      await this.till.page.keyboard.sendCharacter(typed);
      await pause(200);
      const firstTile = { selector: 'sv-item-list[aria-busy=false] #item-selector-0', text };
      times.push(await this.timed(firstTile, () => this.till.key('Enter')));
    }
    await this.till.key('F3', 'F3', 'Backspace', 'Enter', 'F10');
    return times;
  }

  /** From reaching the end of the tiles, or of another list, until there are more. */
  async pages(pages: number, within = 'sv-item-list'): Promise<number[]> {
    const times: number[] = [];
    for (let page = 0; page < pages; page++) {
      await pause(300);
      const time = await this.till.page.$eval(`${within} cdk-virtual-scroll-viewport`, async list => {
        const [began, height] = [performance.now(), list.scrollHeight];
        list.scrollTop = height;
        while (list.scrollHeight === height && performance.now() - began < 10_000)
          await new Promise(requestAnimationFrame);
        await new Promise(painted => setTimeout(painted));
        return performance.now() - began;
      });
      times.push(time);
    }
    return times;
  }

  /** Sales of one to three lines, paid in cash. */
  async sales(sales: number): Promise<{ dialog: number; change: number }[]> {
    const times = [];
    for (let sale = 0; sale < sales; sale++) {
      for (let count = 1; count <= 1 + (sale % 3); count++)
        await this.timed({ selector: LINE, count }, () => this.till.scan(this.barcode()));
      times.push(await this.pay());
    }
    return times;
  }

  /** What the page holds on to, in bytes: its objects and its elements. */
  async memory(): Promise<number> {
    for (let sweep = 0; sweep < 3; sweep++) await this.session.send('HeapProfiler.collectGarbage');
    const { usedSize, embedderHeapUsedSize } = await this.session.send('Runtime.getHeapUsage');
    return usedSize + embedderHeapUsedSize;
  }

  private barcode(): string {
    return this.barcodes[(this.next++ * 7919) % this.barcodes.length];
  }

  private async pay(): Promise<{ dialog: number; change: number }> {
    const dialog = await this.timed(PAYMENT, () => this.till.key('F4'));
    await this.till.type('99999');
    await this.till.type('9');
    await pause(250);
    const change = await this.timed(CHANGE, () => this.till.key('Enter'));
    await this.till.key('Enter');
    await this.till.page.waitForFunction(line => !document.querySelector(`ion-modal, ${line}`), {}, LINE);
    return { dialog, change };
  }

  async timed(sight: Sight, press: () => Promise<void>): Promise<number> {
    const watch = await this.till.page.evaluateHandle(({ selector, text = '', count = 1 }) => {
      const isSeen = (element: Element | undefined) => {
        if (!element) return false;
        const dialog = element.closest('ion-modal')?.shadowRoot?.querySelector('.modal-wrapper');
        if (dialog && Number(getComputedStyle(dialog).opacity) < 0.9) return false;
        return element.textContent.includes(text) && element.checkVisibility({ visibilityProperty: true });
      };
      const timeFrom = async ({ timeStamp }: Event) => {
        do {
          await new Promise(requestAnimationFrame);
          if (performance.now() - timeStamp > 30_000) throw new Error(`Never seen: ${selector} ${text}`);
        } while (!isSeen(document.querySelectorAll(selector)[count - 1]));
        // A task that is set within a frame runs when that frame has been painted.
        await scheduler.postTask(() => undefined, { priority: 'user-blocking' });
        return performance.now() - timeStamp;
      };
      // The listener that wasn't called must go too: it would hold the key's dialog, and count as the page's memory.
      const waiting = new AbortController();
      const key = new Promise<Event>(down => {
        for (const type of ['keydown', 'click'])
          addEventListener(type, down, { capture: true, signal: waiting.signal });
      }).finally(() => waiting.abort());
      return { time: key.then(timeFrom) };
    }, sight);
    await press();
    const time = await watch.evaluate(({ time }) => time);
    await watch.dispose();
    return time;
  }
}

declare const scheduler: { postTask(task: () => void, options: { priority: string }): Promise<void> };
