import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';

const SCREEN = ['-screen', '0', '1600x900x24', '-nolisten', 'tcp'];

/** Gives the tests a display with a window manager when the computer has none, as on a build server. */
export default async function openDesktop(): Promise<() => Promise<void>> {
  const started: ChildProcess[] = [];
  if (process.platform === 'linux' && !process.env['DISPLAY']) {
    // The display chooses a free number by itself and tells it on the fourth stream.
    const display = spawn('Xvfb', ['-displayfd', '3', ...SCREEN], { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
    started.push(display);
    const [number] = (await once(display.stdio[3] as Readable, 'data')) as [Buffer];
    process.env['DISPLAY'] = `:${String(number).trim()}`;
    started.push(spawn('openbox', [], { stdio: 'ignore' }));
  }
  return async () => {
    for (const program of started.reverse()) {
      const ended = once(program, 'exit');
      program.kill();
      await ended;
    }
  };
}
