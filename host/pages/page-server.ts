import { readFile, stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { WebSocketServer } from 'ws';
import { PAGE_HOST, SITE_MARKS, VERSION_MARK, type Site, type SiteAddresses } from '../../contracts/deployment';
import type { HostedService } from '../service';
import { Access } from './access';
import { PageLink } from './page-link';
import { sendFile } from './static-files';

export interface PageServerOptions {
  /** The folder of the page bundle. */
  root: string;
  services: readonly HostedService[];
  version?: string;
  sites?: SiteAddresses;
  /** Markup for the head and the body of every page, such as the splash picture. */
  decoration?: { head: string; body: string };
}

// A whole catalogue or many pictures may come in one piece; twice as much would be too long for a text.
const MAX_MESSAGE = 256 * 1024 * 1024;

/** Serves the pages on their one origin and holds the channels to them. */
export class PageServer {
  readonly link: PageLink;
  private readonly access = new Access();
  private readonly documents = new Map<string, string>();
  private readonly doors = new Map<string, (request: IncomingMessage, response: ServerResponse) => void>();
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE, perMessageDeflate: false });
  private readonly server: Server;

  constructor(private readonly options: PageServerOptions) {
    this.link = new PageLink(options.services);
    this.server = createServer((request, response) => {
      this.answer(request, response).catch((error: unknown) => {
        console.error('A request of a page has failed', request.url?.replace(/\?.*/, ''), error);
        if (!response.headersSent) response.writeHead(500);
        response.end();
      });
    });
    this.server.on('upgrade', (request, socket: Socket, head) => this.upgrade(request, socket, head));
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  /** Takes the wanted port when it is free, and any other when it isn't. */
  async listen(wanted = 0): Promise<void> {
    await this.listenOn(wanted).catch(() => this.listenOn(0));
  }

  /** What our own browser shows to be let in. */
  get pass(): { name: string; value: string } {
    return this.access.pass;
  }

  /** Where a window finds its page. */
  pagePath(windowId: string, route = ''): string {
    return `/?window=${encodeURIComponent(windowId)}${route && `#/${route}`}`;
  }

  /** The same page for any browser on this computer: an address that opens the door once. */
  visitorAddress(pagePath: string): string {
    const address = new URL(pagePath, `http://${PAGE_HOST}:${this.port}`);
    address.searchParams.set('ticket', this.access.issueTicket(address.searchParams.get('window') ?? ''));
    return address.href;
  }

  /** Holds a document of the host's own for a small window. */
  publish(name: string, html: string): string {
    this.documents.set(`/host/${name}`, html);
    return `/host/${name}`;
  }

  withdraw(documentPath: string): void {
    this.documents.delete(documentPath);
  }

  /** Answers a path to whoever knows it, after no other check than that of the host name. */
  open(pathname: string, answer: (request: IncomingMessage, response: ServerResponse) => void): void {
    this.doors.set(pathname, answer);
  }

  async close(): Promise<void> {
    for (const socket of this.sockets.clients) socket.terminate();
    this.server.closeAllConnections();
    await new Promise(done => this.server.close(done));
  }

  private listenOn(port: number): Promise<void> {
    return new Promise((done, failed) => {
      this.server.once('error', failed);
      this.server.listen(port, '127.0.0.1', () => {
        this.server.off('error', failed);
        done();
      });
    });
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = readUrl(request);
    if (!url || !this.access.isOurHost(request)) return refuse(response, 400);
    const door = this.doors.get(url.pathname);
    if (door) return door(request, response);
    const isOurs = this.access.isOurPage(request);
    const document = this.documents.get(url.pathname);
    const isWindow = !!document || (url.searchParams.has('window') && !url.searchParams.has('ticket'));
    if (isWindow && !isOurs && (await askAgain(url, response))) return;
    if (document) return isOurs ? sendPage(response, document) : refuse(response, 403);
    const service = this.options.services.find(({ servedPath }) => servedPath && url.pathname.startsWith(servedPath));
    if (service?.serve) return isOurs ? service.serve(request, response) : refuse(response, 403);
    if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405);
    if (url.pathname === '/' || url.pathname === '/index.html') return this.sendIndex(url, request, response);
    // Chunks carry a hash of their content in their names, the entry files in their addresses.
    const lasting = url.searchParams.has('v') || /^\/chunk-\w+\.js$/.test(url.pathname);
    if (!(await sendFile(this.options.root, decodeURIComponent(url.pathname), lasting, response)))
      refuse(response, 404);
  }

  private async sendIndex(url: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const windowId = url.searchParams.get('window') ?? 'main_app';
    const cookie = this.access.takeTicket(url.searchParams.get('ticket'), windowId);
    const isOurs = !!cookie || this.access.isOurPage(request);
    const index = await readFile(path.join(this.options.root, 'index.html'), 'utf8');
    const page = isOurs ? await this.decorate(index, windowId) : index;
    sendPage(response, page, cookie ? { 'set-cookie': cookie } : {});
  }

  /** Names the window in its page, which is how the page knows that it runs inside the program. */
  private async decorate(index: string, windowId: string): Promise<string> {
    const { head = '', body = '' } = this.options.decoration ?? {};
    const sites = Object.entries(this.options.sites ?? {}).map(([site, address]) =>
      address ? meta(SITE_MARKS[site as Site], address) : '',
    );
    const version = this.options.version ? meta(VERSION_MARK, this.options.version) : '';
    const built = await stat(path.join(this.options.root, 'index.html'));
    return (
      index
        // Routes are fragments of this address: the page keeps its window's name when it moves on and loads anew.
        .replace('<base href="/"', `<base href="/?window=${encodeURIComponent(windowId)}"`)
        .replace('</head>', () => `${meta('savanto-window', windowId)}${version}${sites.join('')}${head}</head>`)
        .replace('</body>', `${body}</body>`)
        .replace(/((?:src|href)="(?!https?:|chunk-)[\w./-]+\.(?:js|css))"/g, `$1?v=${Math.round(built.mtimeMs)}"`)
    );
  }

  private upgrade(request: IncomingMessage, socket: Socket, head: Buffer): void {
    // From here on nobody else listens, and any program on this computer may call and hang up.
    socket.on('error', () => socket.destroy());
    const url = readUrl(request);
    const windowId = url?.searchParams.get('window');
    const allowed =
      url?.pathname === '/channel' &&
      this.access.isOurHost(request) &&
      this.access.isOurOrigin(request) &&
      this.access.isOurPage(request);
    if (!allowed || !windowId) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    this.sockets.handleUpgrade(request, socket, head, channel => this.link.connect(windowId, channel));
  }
}

function readUrl(request: IncomingMessage): URL | undefined {
  try {
    const url = new URL(request.url ?? '/', `http://${PAGE_HOST}`);
    decodeURIComponent(url.pathname);
    return url;
  } catch {
    return undefined;
  }
}

function sendPage(response: ServerResponse, html: string, headers: Record<string, string> = {}): void {
  response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store', ...headers });
  response.end(html);
}

/** Our browser's first request may be quicker than the cookie that comes through its pipe. */
async function askAgain(url: URL, response: ServerResponse): Promise<boolean> {
  const time = Number(url.searchParams.get('time')) + 1;
  if (!(time <= 10)) return false;
  await pause(5 * 2 ** time);
  url.searchParams.set('time', String(time));
  response.writeHead(303, { location: url.pathname + url.search, 'cache-control': 'no-store' }).end();
  return true;
}

function refuse(response: ServerResponse, status: number): void {
  response.writeHead(status).end();
}

const escape = (text: string) => text.replace(/[&<>"]/g, char => `&#${char.charCodeAt(0)};`);
const meta = (name: string, content: string) => `<meta name="${name}" content="${escape(content)}">`;
