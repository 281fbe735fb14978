import { Agent, createServer, request as forward, type IncomingMessage, type ServerResponse } from 'node:http';
import { connect, type AddressInfo, type Socket } from 'node:net';
import type { Duplex } from 'node:stream';

interface Answer {
  status: number;
  headers: IncomingMessage['headers'];
  body: Buffer;
}

/** The line between one till and the server, as bad as a test wants it. */
export class TestNetwork {
  /** How often each message reaches the server; what it answers last comes back. */
  deliveries = 1;
  /** The first answer to each message is lost: only a till that asks again hears it. */
  losesAnswers = false;
  /** Takes every message and says nothing, as when somebody pulls a plug far away. */
  isSilent = false;
  /** Answers everything itself, as a guest network does before somebody has signed in to it. */
  isPortal = false;
  /** What goes to an address that begins so, or comes from it, breaks off halfway. */
  breaksOff: string | undefined;
  /** Messages delivered so far, repeats not counted. */
  messages = 0;

  private isCut = false;
  private readonly heard = new Set<string>();
  private readonly sockets = new Set<Duplex>();
  private readonly agent = new Agent({ keepAlive: true });
  private readonly proxy = createServer((request, response) => void this.pass(request, response));

  private constructor(private readonly target: URL) {
    this.proxy.on('connection', (socket: Socket) => {
      this.sockets.add(socket);
      socket.on('close', () => this.sockets.delete(socket));
      socket.on('error', () => socket.destroy());
      if (this.isCut) socket.destroy();
    });
    this.proxy.on('upgrade', (request, socket, head) => this.tunnel(request, socket, head));
  }

  static async to(address: string): Promise<TestNetwork> {
    const network = new TestNetwork(new URL(address));
    await new Promise<void>(done => network.proxy.listen(0, '127.0.0.1', done));
    return network;
  }

  get address(): string {
    return `http://127.0.0.1:${(this.proxy.address() as AddressInfo).port}`;
  }

  cut(): void {
    this.isCut = true;
    for (const socket of this.sockets) socket.destroy();
  }

  restore(): void {
    this.isCut = false;
  }

  async close(): Promise<void> {
    this.cut();
    this.agent.destroy();
    await new Promise(done => this.proxy.close(done));
  }

  private async pass(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (this.isSilent) return;
    if (this.isPortal) {
      response.writeHead(request.method === 'GET' ? 200 : 403 + (this.messages++ % 2), { 'content-type': 'text/html' });
      return void response.end('<h1>Welcome to the guest network</h1>');
    }
    try {
      const chunks: Buffer[] = [];
      for await (const chunk of request) chunks.push(chunk as Buffer);
      const body = Buffer.concat(chunks);
      if (this.breaksOff && request.url?.startsWith(this.breaksOff))
        return await this.breakOff(request, body, response);
      // Nobody signs in ten times by one click: those messages are never repeated.
      const isRepeatable = !request.url?.startsWith('/accounts/');
      let answer = await this.deliver(request, body);
      for (let repeat = 1; isRepeatable && repeat < this.deliveries; repeat++)
        answer = await this.deliver(request, body);
      this.messages++;
      const message = `${request.method} ${request.url} ${body.toString('base64')}`;
      const isLost = isRepeatable && this.losesAnswers && !this.heard.has(message);
      this.heard.add(message);
      if (isLost) return void response.destroy();
      response.writeHead(answer.status, answer.headers).end(answer.body);
    } catch {
      response.destroy();
    }
  }

  private async breakOff(request: IncomingMessage, body: Buffer, response: ServerResponse): Promise<void> {
    const half = (whole: Buffer) => whole.subarray(0, whole.length >> 1);
    if (body.length) {
      const { method, url: path, headers } = request;
      const sent = forward(this.target, { method, path, headers, agent: false }).on('error', () => response.destroy());
      sent.write(half(body), () => sent.destroy());
    } else {
      const answer = await this.deliver(request, body);
      response.writeHead(answer.status, answer.headers).write(half(answer.body), () => response.destroy());
    }
  }

  private deliver({ method, url, headers }: IncomingMessage, body: Buffer): Promise<Answer> {
    const { hostname, port } = this.target;
    return new Promise((done, failed) => {
      const sent = forward({ hostname, port, method, path: url, headers, agent: this.agent }, response => {
        const chunks: Buffer[] = [];
        response.on('data', (chunk: Buffer) => chunks.push(chunk));
        response.on('error', failed);
        response.on('end', () => {
          const { 'transfer-encoding': _, ...answered } = response.headers;
          done({ status: response.statusCode ?? 500, headers: answered, body: Buffer.concat(chunks) });
        });
      });
      sent.on('error', failed);
      sent.end(body);
    });
  }

  private tunnel(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const server = connect(Number(this.target.port), this.target.hostname, () => {
      const lines = [`${request.method} ${request.url} HTTP/1.1`];
      for (let at = 0; at < request.rawHeaders.length; at += 2)
        lines.push(`${request.rawHeaders[at]}: ${request.rawHeaders[at + 1]}`);
      server.write(`${lines.join('\r\n')}\r\n\r\n`);
      server.write(head);
      socket.pipe(server).pipe(socket);
    });
    for (const [one, other] of [
      [socket, server],
      [server, socket],
    ] as const) {
      one.on('close', () => other.destroy());
      one.on('error', () => other.destroy());
    }
  }
}
