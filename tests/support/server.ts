import { execFileSync, spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { type CloudServerReady, ROUTES } from '../../contracts/cloud-api';
import { end } from './desktop';
import { opened } from './opened';

const SERVER = path.resolve(import.meta.dirname, '../../dist/cloud/index.js');

/** A cloud server that several tills share, and that can be switched off and on. */
export class Server {
  readonly folder = mkdtempSync(path.join(tmpdir(), 'savanto-server-'));
  private program: ChildProcess | undefined;
  private port = 0;

  private constructor(private readonly options: string[]) {}

  /** With these options on its command line. */
  static async open(...options: string[]): Promise<Server> {
    const server = new Server(options);
    opened.push(server);
    await server.start();
    return server;
  }

  get address(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  async start(): Promise<void> {
    const args = [SERVER, '--data', this.folder, '--port', String(this.port), ...this.options];
    this.program = spawn(process.execPath, args, { stdio: ['ignore', 'ignore', 'inherit', 'ipc'] });
    const [ready] = (await once(this.program, 'message')) as [CloudServerReady];
    this.port = ready.port;
  }

  async stop(): Promise<void> {
    if (this.program) await end(this.program, 'SIGKILL');
  }

  /** Copies its folder while it runs, as its keeper does every night. */
  copy(): void {
    execFileSync(process.execPath, [SERVER, '--data', this.folder, '--copy-to', `${this.folder}.copy`]);
  }

  /** Loses its folder, and goes on with that copy. */
  async putBack(): Promise<void> {
    await this.stop();
    rmSync(this.folder, { recursive: true });
    renameSync(`${this.folder}.copy`, this.folder);
    await this.start();
  }

  /** Takes connections and answers nothing, as over a line that has nearly gone. */
  freeze(): void {
    this.program?.kill('SIGSTOP');
  }

  thaw(): void {
    this.program?.kill('SIGCONT');
  }

  /** For the scenes that begin after the registration. */
  async register(email: string, password: string): Promise<void> {
    const headers = { 'content-type': 'application/json' };
    const body = JSON.stringify({ email, password });
    const answer = await fetch(this.address + ROUTES.signUp, { method: 'POST', headers, body });
    if (!answer.ok) throw new Error(`The registration was answered with ${answer.status}.`);
  }

  async close(): Promise<void> {
    await this.stop();
    rmSync(this.folder, { recursive: true, force: true });
  }
}
