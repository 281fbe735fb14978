import { spawn, type ChildProcess } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { until } from './until';

const SCREEN = '1600x900x24';

/** Gives the tests a display with a window manager when the computer has none, as on a build server. */
export default async function openDesktop(): Promise<() => Promise<void>> {
  const started: ChildProcess[] = [];
  const folder = mkdtempSync(path.join(tmpdir(), 'savanto-desktop-'));
  if (process.platform === 'linux' && !process.env['DISPLAY']) {
    const number = [...Array(100).keys()].map(n => n + 60).find(n => !existsSync(`/tmp/.X11-unix/X${n}`))!;
    started.push(spawn('Xvfb', [`:${number}`, '-screen', '0', SCREEN, '-nolisten', 'tcp'], { stdio: 'ignore' }));
    await until(() => existsSync(`/tmp/.X11-unix/X${number}`), 'the display');
    process.env['DISPLAY'] = `:${number}`;
    started.push(spawn('openbox', [], { stdio: 'ignore' }));
  }
  return async () => {
    for (const program of started.reverse()) {
      const ended = new Promise(done => program.once('exit', done));
      program.kill();
      await ended;
    }
    rmSync(folder, { recursive: true, force: true });
  };
}
