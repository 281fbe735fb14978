import type { CDPSession } from 'puppeteer-core';
import { withinTime } from '../within-time';
import { BrowserProcess } from './browser-process';
import { signsFontFace, thaiFontFaces } from './document-page';

export interface PrintSheet {
  /** A style block and markup. */
  markup: string;
  /** Millimetres. Without a height the page is as long as its content. */
  width?: number;
  height?: number;
}

export interface PrintedSheet {
  pdf: Buffer;
  /** Millimetres, as printed. */
  width: number;
  height: number;
}

const PIXELS_PER_MM = 96 / 25.4;
const PATIENCE = 30_000;
const A4 = { width: 210, height: 297 };

/** On a roll nothing has a page of its own. */
const UNBROKEN = '<style>@page{size:auto!important}*{break-before:auto!important;break-after:auto!important}</style>';

/**
 * Turns markup into PDF in a browser that nobody sees. It is kept, because starting it takes longer than the sale's
 * receipt may. The pages it draws hold stored texts: they run no scripts and reach nothing outside themselves.
 */
export class PrintPress {
  private running: BrowserProcess | undefined;
  private page: Promise<CDPSession> | undefined;
  private closed: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly program: string,
    private readonly profile: string,
  ) {}

  /** Starts the browser ahead of the first job. */
  async warm(): Promise<void> {
    await this.open();
  }

  /** One sheet at a time: the next begins when this one has ended. */
  async print(sheet: PrintSheet): Promise<PrintedSheet> {
    try {
      return await withinTime(this.printNow(sheet), PATIENCE, 'The printout could not be drawn in time.');
    } catch (error) {
      // A page that has failed or hangs makes room for a new one.
      void this.close();
      throw error;
    }
  }

  async close(): Promise<void> {
    const { running } = this;
    this.running = this.page = undefined;
    this.closed = Promise.all([this.closed, running?.close()]);
    await this.closed;
  }

  private async printNow({ markup, width, height }: PrintSheet): Promise<PrintedSheet> {
    const session = await this.open();
    const isRoll = width && !height;
    await show(session, printPage(isRoll ? markup + UNBROKEN : markup));
    const printed = isRoll
      ? await printRoll(session, width)
      : await printPages(session, width && height ? { width, height } : A4);
    // Nothing of one customer stays for the next.
    await show(session, '');
    return printed;
  }

  private open(): Promise<CDPSession> {
    if (this.page) return this.page;
    const page = this.start();
    this.page = page;
    page.catch(() => {
      if (this.page === page) this.page = undefined;
    });
    return page;
  }

  private async start(): Promise<CDPSession> {
    // Two browsers can't share a profile.
    await this.closed;
    const args = ['--headless', '--no-first-run', '--host-resolver-rules=MAP * ~NOTFOUND', 'about:blank'];
    const running = new BrowserProcess({ program: this.program, profile: this.profile, args });
    this.running = running;
    const browser = await running.started;
    browser.once('disconnected', () => {
      if (this.running === running) void this.close();
    });
    const [page = await browser.newPage()] = await browser.pages();
    const session = await page.createCDPSession();
    await session.send('Page.enable');
    await session.send('Emulation.setScriptExecutionDisabled', { value: true });
    await session.send('Emulation.setEmulatedMedia', { media: 'print' });
    return session;
  }
}

async function show(session: CDPSession, html: string): Promise<void> {
  const { frameTree } = await session.send('Page.getFrameTree');
  const loaded = new Promise(done => session.once('Page.loadEventFired', done));
  await session.send('Page.setDocumentContent', { frameId: frameTree.frame.id, html });
  await loaded;
  await evaluate(session, 'document.fonts.ready.then(() => true)');
}

/** One page of the paper's width that ends where its content ends. */
async function printRoll(session: CDPSession, width: number): Promise<PrintedSheet> {
  // Rounded down: a line that wraps in the narrower measure leaves a little room, never a second page.
  const pixels = Math.floor(width * PIXELS_PER_MM);
  await session.send('Emulation.setDeviceMetricsOverride', {
    width: pixels,
    height: 1,
    deviceScaleFactor: 1,
    mobile: false,
  });
  const content = (await evaluate(
    session,
    'Math.ceil(document.documentElement.getBoundingClientRect().height)',
  )) as number;
  let height = Math.max(content, 1) / PIXELS_PER_MM + 0.5;
  for (;;) {
    const pdf = await toPdf(session, { width, height });
    if (countPages(pdf) <= 1) return { pdf, width, height };
    height *= 1.1;
  }
}

async function printPages(session: CDPSession, size: { width: number; height: number }): Promise<PrintedSheet> {
  const pdf = await toPdf(session, size);
  const drawn = pageSize(pdf) ?? size;
  // The browser rounds a page to its own units; the printer knows its labels by their true size.
  const isAsAsked = Math.abs(drawn.width - size.width) < 1 && Math.abs(drawn.height - size.height) < 1;
  return { pdf, ...(isAsAsked ? size : drawn) };
}

/** A size that the markup's own style gives its pages goes before the one of the job. */
async function toPdf(session: CDPSession, size: { width: number; height: number }): Promise<Buffer> {
  const { data } = await session.send('Page.printToPDF', {
    paperWidth: size.width / 25.4,
    paperHeight: size.height / 25.4,
    marginTop: 0,
    marginRight: 0,
    marginBottom: 0,
    marginLeft: 0,
    printBackground: false,
    preferCSSPageSize: true,
  });
  return Buffer.from(data, 'base64');
}

const countPages = (pdf: Buffer) => pdf.toString('latin1').match(/\/Type\s*\/Page\b/g)?.length ?? 1;

function pageSize(pdf: Buffer): { width: number; height: number } | undefined {
  const box = /\/MediaBox\s*\[\s*0 0 ([\d.]+) ([\d.]+)\s*\]/.exec(pdf.toString('latin1'));
  return box ? { width: (Number(box[1]) / 72) * 25.4, height: (Number(box[2]) / 72) * 25.4 } : undefined;
}

async function evaluate(session: CDPSession, expression: string): Promise<unknown> {
  const { result } = await session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
  return result.value;
}

// Labels are fitted to their paper in the pages, whose bold is 600: it must be the same face here.
const FONTS = thaiFontFaces('NotoSansThaiLooped', [400, 600, 700]);

/** The second face is ten times as large as the first, so only a job that may need it carries it. */
const BEYOND_THAI_FACE = /[^\s!-~×\u0e00-\u0e7f]/;

function printPage(markup: string): string {
  return `<!doctype html><html lang="th"><head><meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'">
<style>${FONTS}${BEYOND_THAI_FACE.test(markup) ? signsFontFace() : ''}</style></head><body>${markup}</body></html>`;
}
