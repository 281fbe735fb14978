import { fork, type ChildProcess } from 'node:child_process';
import { Pauses } from './pauses';

/** The host itself has 5 s to end. */
const LAST_MOMENT = 3_000;

/**
 * The cloud server as a process of this computer, for a shop that has no other. It listens on the loopback address,
 * starts again when it dies and ends with the host, also when the host was killed.
 */
export class OwnServer {
  /** Set while the server runs; each start brings another port. */
  address: string | undefined;
  /** Resolves when it has started for the first time, or has failed to. */
  readonly first: Promise<void>;
  /** Resolves when it has started, however many tries that takes. */
  readonly running: Promise<void>;
  private runs!: () => void;
  private tried!: () => void;
  private process: ChildProcess | undefined;
  private closed = false;
  private readonly pauses = new Pauses(100, 10_000);

  constructor(
    private readonly program: string,
    private readonly dataFolder: string,
    private readonly started: () => void,
    private readonly log: (message: string, error?: unknown) => void,
  ) {
    this.first = new Promise(done => (this.tried = done));
    this.running = new Promise(done => (this.runs = done));
    this.start();
  }

  async close(): Promise<void> {
    this.closed = true;
    this.pauses.skip();
    const { process } = this;
    if (!process) return;
    const ended = new Promise<void>(done => process.once('exit', () => done()));
    process.kill('SIGTERM');
    const patience = setTimeout(() => process.kill('SIGKILL'), LAST_MOMENT);
    await ended;
    clearTimeout(patience);
  }

  private start(): void {
    const server = fork(this.program, ['--data', this.dataFolder], {
      execArgv: [],
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    });
    this.process = server;
    server.on('message', message => {
      const { port } = message as { port?: number };
      if (!port) return;
      this.address = `http://127.0.0.1:${port}`;
      this.pauses.reset();
      this.tried();
      this.runs();
      this.started();
    });
    server.on('error', error => this.log('The cloud server could not be started.', error));
    server.on('exit', code => void this.restart(code));
  }

  private async restart(code: number | null): Promise<void> {
    this.process = this.address = undefined;
    this.tried();
    if (this.closed) return;
    this.log(`The cloud server ended (${code ?? 'killed'}) and starts again.`);
    await this.pauses.wait();
    if (!this.closed) this.start();
  }
}
