import { fork, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';
import { HOST_FILE } from './program';
import { CHECKOUT_VARIABLE, DROPPED_VARIABLE, type HostWord } from './starter-line';
import type { Versions } from './versions';

export interface StarterOptions {
  versions: Versions;
  args: readonly string[];
  log(message: string): void;
}

/** How long a new version has to reach its first page. */
const TRIAL_TIME = 60_000;
/** How long one that didn't has to end in order. */
const ENDING_TIME = 10_000;

interface Run {
  code: number;
  words: Set<HostWord>;
}

/** Runs the newest version that works, and after an update the next one. */
export class Starter {
  private host: ChildProcess | undefined;
  private readonly stopping = new AbortController();
  /** Versions that have failed since this starter began. */
  private readonly failed = new Set<string>();
  private justDropped: string | undefined;

  constructor(private readonly options: StarterOptions) {}

  /** Gives the exit code of the last host. */
  async run(): Promise<number> {
    const { versions } = this.options;
    for (;;) {
      const version = versions.installed.find(version => !this.failed.has(version));
      const isOnTrial = !!version && versions.isOnTrial(version);
      const { code, words } = await this.runHost(version, isOnTrial);
      if (this.stopping.signal.aborted || words.has('already-running')) return code;
      if (words.has('restart')) this.failed.clear();
      // An empty window is closed by the user long before its minute is over: on trial every end counts.
      else if (version && !words.has('first-page') && (isOnTrial || code !== 0)) this.giveUp(version, isOnTrial);
      else return code;
    }
  }

  /** Ends the program through its safe shutdown. A version on trial keeps its chance. */
  stop(signal: NodeJS.Signals): void {
    this.stopping.abort();
    // On Windows the console tells the host itself, and a signal from here would end it on the spot.
    if (process.platform !== 'win32') this.host?.kill(signal);
  }

  /** Without a version it is the checkout's. */
  private async runHost(version: string | undefined, isOnTrial: boolean): Promise<Run> {
    const { versions, args, log } = this.options;
    const words = new Set<HostWord>();
    const timers: NodeJS.Timeout[] = [];
    try {
      if (version) await versions.prepare(version, this.stopping.signal);
      this.stopping.signal.throwIfAborted();
      const folder = version ? versions.folderOf(version) : versions.checkout;
      const env = { ...process.env, [CHECKOUT_VARIABLE]: versions.checkout, [DROPPED_VARIABLE]: this.justDropped };
      const host = (this.host = fork(path.join(folder, HOST_FILE), args, { env, execArgv: [] }));
      this.justDropped = undefined;
      host.on('message', message => {
        // A page that comes while its host is being ended is too late.
        if (message === 'first-page' && host.killed) return;
        words.add(message as HostWord);
        if (message !== 'first-page') return;
        timers.forEach(clearTimeout);
        void this.attempt('note the start', () => {
          if (version) versions.keep(version);
          return versions.clean();
        });
      });
      if (isOnTrial) {
        timers.push(setTimeout(() => host.kill('SIGTERM'), TRIAL_TIME));
        timers.push(setTimeout(() => host.kill('SIGKILL'), TRIAL_TIME + ENDING_TIME));
      }
      // Unlike "exit", this comes after the host's last word.
      const [code] = (await once(host, 'close')) as [number | null];
      return { code: code ?? 1, words };
    } catch (error) {
      log(`update: ${version ?? 'the program'} could not be started: ${String(error)}`);
      return { code: 1, words };
    } finally {
      timers.forEach(clearTimeout);
    }
  }

  /** A version that has worked before may have failed by the computer's fault: it is tried again at the next start. */
  private giveUp(version: string, isOnTrial: boolean): void {
    const { versions, log } = this.options;
    this.failed.add(version);
    log(`update: ${version} did not reach its first page and is ${isOnTrial ? 'dropped' : 'left aside this time'}`);
    if (!isOnTrial) return;
    this.justDropped = version;
    void this.attempt(`drop ${version}`, () => versions.drop(version));
  }

  /** A full disk must not keep the till from starting. */
  private async attempt(what: string, work: () => unknown): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.options.log(`update: could not ${what}: ${String(error)}`);
    }
  }
}
