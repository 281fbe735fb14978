/*
 * Stands in for a cash drawer: socat offers a pseudo-terminal under a link in a new folder, and
 * what is written there is collected as hexadecimal.
 */
import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { end } from './desktop';
import { opened } from './opened';
import { until } from './until';

/** The other end of a serial port. */
export class CashDrawer {
  /** All bytes so far, in hexadecimal. */
  received = '';

  private constructor(readonly port: string) {}

  static async open(): Promise<CashDrawer> {
    const folder = mkdtempSync(path.join(tmpdir(), 'savanto-drawer-'));
    const drawer = new CashDrawer(path.join(folder, 'port'));
    const cable = spawn('socat', ['-u', `pty,raw,echo=0,link=${drawer.port}`, 'STDOUT']);
    cable.stdout.on('data', (data: Buffer) => (drawer.received += data.toString('hex')));
    // Registered before the wait, so that socat and the folder are cleared away even if the port
    // never appears. The folder goes after the process has ended.
    opened.push({ close: () => end(cable).then(() => rmSync(folder, { recursive: true, force: true })) });
    await until(() => existsSync(drawer.port), 'the port');
    return drawer;
  }
}
