import { execFileSync, spawn, type ChildProcess } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import path from 'node:path';
import { until } from './until';

// The queue's PDF printer lays its pages here, whoever runs the print server.
const OUTPUT = path.join(homedir(), 'PDF');

export interface PrintedDocument {
  pages: number;
  /** Millimetres. */
  width: number;
  height: number;
}

/** A print server of the tests' own with one real queue, whose printer writes PDF files. */
export class PrintQueue {
  private readonly jobs: string[] = [];

  private constructor(
    private readonly folder: string,
    private readonly server: ChildProcess,
  ) {}

  /** Leads the system's print tools to this server. */
  get env(): NodeJS.ProcessEnv {
    return { CUPS_SERVER: path.join(this.folder, 'cups.sock') };
  }

  static async open(name: string): Promise<PrintQueue> {
    const folder = mkdtempSync(path.join(tmpdir(), 'savanto-cups-'));
    chmodSync(folder, 0o755);
    for (const part of ['conf', 'spool/tmp', 'cache', 'state']) mkdirSync(path.join(folder, part), { recursive: true });
    const places = {
      ServerRoot: 'conf',
      RequestRoot: 'spool',
      TempDir: 'spool/tmp',
      CacheDir: 'cache',
      StateDir: 'state',
    };
    const files = Object.entries(places).map(([option, part]) => `${option} ${path.join(folder, part)}`);
    const log = path.join(folder, 'log');
    writeFileSync(
      path.join(folder, 'conf/cups-files.conf'),
      [...files, `AccessLog ${log}`, `ErrorLog ${log}`, `PageLog ${log}`, 'SystemGroup root'].join('\n') + '\n',
    );
    writeFileSync(
      path.join(folder, 'conf/cupsd.conf'),
      `Listen ${folder}/cups.sock\nBrowsing No\nWebInterface No\nDefaultAuthType None
<Location />\nOrder allow,deny\nAllow all\n</Location>
<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n`,
    );
    const configuration = ['-c', `${folder}/conf/cupsd.conf`, '-s', `${folder}/conf/cups-files.conf`];
    const server = spawn('cupsd', ['-f', ...configuration], { stdio: 'ignore' });
    const queue = new PrintQueue(folder, server);
    await until(() => existsSync(path.join(folder, 'cups.sock')), 'the print server');
    const driver = '/usr/share/ppd/cups-pdf/CUPS-PDF_opt.ppd';
    execFileSync('lpadmin', ['-p', name, '-E', '-v', 'cups-pdf:/', '-P', driver], {
      env: { ...process.env, ...queue.env },
      stdio: 'ignore',
    });
    return queue;
  }

  /** A name by which the test finds its own printouts again. */
  jobName(): string {
    const name = `test-${randomUUID().slice(0, 8)}`;
    this.jobs.push(name);
    return name;
  }

  /** Waits until the printer has laid out so many documents of the job. */
  async printed(jobName: string, count: number): Promise<PrintedDocument[]> {
    const files = await until(() => {
      const found = this.filesOf(jobName);
      return found.length >= count ? found : undefined;
    }, `${count} printouts`);
    return Promise.all(files.map(file => until(() => measure(file), 'a whole document')));
  }

  async close(): Promise<void> {
    const ended = new Promise(done => this.server.once('exit', done));
    this.server.kill();
    await ended;
    for (const file of this.jobs.flatMap(job => this.filesOf(job))) rmSync(file);
    rmSync(this.folder, { recursive: true, force: true });
  }

  private filesOf(jobName: string): string[] {
    if (!existsSync(OUTPUT)) return [];
    return readdirSync(OUTPUT)
      .filter(file => file.startsWith(jobName))
      .map(file => path.join(OUTPUT, file));
  }
}

function measure(file: string): PrintedDocument | undefined {
  try {
    const about = execFileSync('pdfinfo', [file], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] });
    const [, width, height] = /Page size: +([\d.]+) x ([\d.]+)/.exec(about) ?? [];
    const points = (value: string | undefined) => (Number(value) / 72) * 25.4;
    return { pages: Number(/Pages: +(\d+)/.exec(about)?.[1]), width: points(width), height: points(height) };
  } catch {
    // The printer is still writing.
    return undefined;
  }
}
