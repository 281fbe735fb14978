import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';
import { opened } from './opened';

const SCREEN = ['-screen', '0', '1600x900x24', '-nolisten', 'tcp', '-noreset'];

/** A display of its own, with a window manager. `SAVANTO_WATCH=1` keeps the windows on the user's desktop. */
export async function openDesktop(): Promise<void> {
  if (process.platform !== 'linux' || process.env['SAVANTO_WATCH']) return;
  // The display chooses a free number by itself and tells it on the fourth stream.
  const display = spawn('Xvfb', ['-displayfd', '3', ...SCREEN], { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
  opened.push({ close: () => end(display) });
  const [number] = (await once(display.stdio[3] as Readable, 'data')) as [Buffer];
  process.env['DISPLAY'] = `:${String(number).trim()}`;
  delete process.env['WAYLAND_DISPLAY'];
  const manager = spawn('openbox', ['--startup', 'echo ready'], { stdio: ['ignore', 'pipe', 'ignore'] });
  opened.push({ close: () => end(manager) });
  // A window that comes before its manager never gets the keyboard.
  await once(manager.stdout, 'data');
}

export async function end(program: ChildProcess, signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
  if (program.exitCode !== null || program.signalCode !== null) return;
  const ended = once(program, 'exit');
  program.kill(signal);
  await ended;
}
