/*
 * Runs a private CUPS server in a temporary folder and stands in for its network printers with
 * small TCP servers in the test process. A job goes from the program through a CUPS queue to a
 * local port, where its bytes are saved as a numbered PDF and its path is put in that printer's
 * tray. Tests take documents from the trays or count what is left. The program under test must be
 * given `env`, or its print tools won't talk to this server.
 */
import { execFileSync, spawn, type ChildProcess } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { end } from './desktop';
import { Pdf } from './documents';
import { opened } from './opened';
import { until } from './until';

// The driver of a PDF printer, told that the device takes the laid-out pages as they are.
const DRIVER = '/usr/share/ppd/cups-pdf/CUPS-PDF_opt.ppd';
const TAKES_PDF = '*cupsFilter2: "application/vnd.cups-pdf application/pdf 0 -"';

/** A print server of the test's own with real queues. Their network printers keep what they get as PDF files. */
export class PrintQueue {
  /**
   * Keeps the order in which the printers were added, so the first name given to `open` is the
   * default tray.
   */
  private readonly printers = new Map<string, { device: Server; tray: string[] }>();
  /**
   * Counted across all printers, because their files share one folder.
   */
  private jobs = 0;

  private constructor(
    private readonly folder: string,
    private readonly server: ChildProcess,
  ) {}

  /** Leads the system's print tools to this server. */
  get env(): NodeJS.ProcessEnv {
    return { CUPS_SERVER: path.join(this.folder, 'cups.sock') };
  }

  static async open(...names: string[]): Promise<PrintQueue> {
    const folder = mkdtempSync(path.join(tmpdir(), 'savanto-cups-'));
    // `mkdtempSync` makes a folder only its owner can enter, but CUPS may run its helpers under
    // another account.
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
    // Registered before the first wait, so the server is ended even if a later step of the start
    // fails.
    opened.push(queue);
    await until(() => existsSync(path.join(folder, 'cups.sock')), 'the print server');
    // Latin-1 maps every byte to one character and back, so the driver's text stays unchanged
    // whatever its encoding.
    writeFileSync(path.join(folder, 'driver.ppd'), `${readFileSync(DRIVER, 'latin1')}${TAKES_PDF}\n`, 'latin1');
    for (const name of names) await queue.add(name);
    return queue;
  }

  /** Waits for the printer's next documents and takes them out of its tray. Without a name: the first printer. */
  async take(count = 1, printer?: string): Promise<Pdf[]> {
    const tray = this.tray(printer);
    await until(() => tray.length >= count, `${count} printouts`);
    // Oldest first: with three files in the tray, `take(2)` returns the first two and leaves the
    // third for the next call.
    return tray.splice(0, count).map(file => new Pdf(file));
  }

  /** How many documents lie in the tray once the queues have run empty. */
  async untaken(printer?: string): Promise<number> {
    await until(() => !this.run('lpstat', '-o').trim(), 'the queues to run empty');
    return this.tray(printer).length;
  }

  /** The computer no longer knows this printer. */
  remove(name: string): void {
    // Only the queue goes. The map entry stays, so its tray can still be read and `close` still
    // shuts its device.
    this.run('lpadmin', '-x', name);
  }

  async close(): Promise<void> {
    // The server must have exited before its folder is deleted.
    await end(this.server);
    for (const { device } of this.printers.values()) device.close();
    rmSync(this.folder, { recursive: true, force: true });
  }

  private async add(name: string): Promise<void> {
    const tray: string[] = [];
    // One connection counts as one document, complete when the sender ends it. A connection that
    // fails is dropped and leaves nothing in the tray.
    const device = createServer(line => {
      const chunks: Buffer[] = [];
      line.on('data', chunk => chunks.push(chunk));
      line.on('error', () => line.destroy());
      line.on('end', () => {
        const file = path.join(this.folder, `${++this.jobs}.pdf`);
        writeFileSync(file, Buffer.concat(chunks));
        // Added only after the synchronous write, so a waiting `take` never gets a half-written
        // file.
        tray.push(file);
      });
    });
    // Port 0 lets the system choose a free port, which can be read only once the device is
    // listening.
    await new Promise<void>(done => device.listen(0, '127.0.0.1', done));
    this.printers.set(name, { device, tray });
    const address = `socket://127.0.0.1:${(device.address() as AddressInfo).port}/?snmp=false`;
    // After `-p`, `-E` enables the queue and lets it accept jobs.
    this.run('lpadmin', '-p', name, '-E', '-v', address, '-P', path.join(this.folder, 'driver.ppd'));
  }

  private tray(printer = [...this.printers.keys()][0]): string[] {
    return this.printers.get(printer)!.tray;
  }

  private run(tool: string, ...args: string[]): string {
    // `this.env` comes last to override any inherited `CUPS_SERVER`.
    const env = { ...process.env, ...this.env };
    return execFileSync(tool, args, { env, encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] });
  }
}
