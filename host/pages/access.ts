import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { PAGE_HOST } from '../../contracts/deployment';

const COOKIE = 'savanto';

/**
 * Who may speak to the host. It listens on the loopback address only, but every program and every web page on
 * this computer reaches that: so the host name, the origin and a secret made at each start must be right.
 */
export class Access {
  private readonly secret = randomBytes(32).toString('base64url');
  private readonly tickets = new Map<string, string>();

  /** The cookie that opens the pages. Our own browser gets it through its pipe, where nobody else can read it. */
  get pass(): { name: string; value: string } {
    return { name: COOKIE, value: this.secret };
  }

  /** Lets any other browser in, once: the ticket travels in an address that others may get to see. */
  issueTicket(windowId: string): string {
    const ticket = randomBytes(16).toString('base64url');
    this.tickets.set(ticket, windowId);
    return ticket;
  }

  /** The cookie to answer with when the request carries a ticket that nobody has used yet. */
  takeTicket(ticket: string | null, windowId: string | null): string | undefined {
    if (!ticket || this.tickets.get(ticket) !== windowId) return undefined;
    this.tickets.delete(ticket);
    return `${COOKIE}=${this.secret}; Path=/; HttpOnly; SameSite=Strict`;
  }

  isOurHost(request: IncomingMessage): boolean {
    return request.headers.host?.replace(/:\d+$/, '') === PAGE_HOST;
  }

  isOurPage(request: IncomingMessage): boolean {
    const cookies = (request.headers.cookie ?? '').split(/; */);
    return cookies.some(
      cookie => cookie.startsWith(`${COOKIE}=`) && same(cookie.slice(COOKIE.length + 1), this.secret),
    );
  }

  isOurOrigin(request: IncomingMessage): boolean {
    return request.headers.origin === `http://${request.headers.host}`;
  }
}

function same(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}
