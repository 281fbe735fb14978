import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { connect, type Browser } from 'puppeteer-core';
import { until } from './until';

const noteOf = (profile: string) => path.join(profile, 'DevToolsActivePort');

/** Call before the windows open: the note of an earlier run would lead astray. */
export function forgetWindows(profile: string): void {
  rmSync(noteOf(profile), { force: true });
}

/** Leads the windows that the program has opened with this profile and the debug port 0. */
export async function leadWindows(profile: string): Promise<Browser> {
  const note = noteOf(profile);
  const port = await until(() => existsSync(note) && readFileSync(note, 'utf8').split('\n')[0], 'the first window');
  return connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null, networkEnabled: false });
}

/** Presses the close button of the window with this title. */
export async function pressClose(title: string): Promise<void> {
  await until(() => {
    try {
      const [id] = xdotool('search', '--onlyvisible', '--name', title).trim().split('\n').slice(-1);
      if (!id) return false;
      xdotool('windowactivate', '--sync', id, 'key', '--clearmodifiers', 'alt+F4');
      return true;
    } catch {
      // The search stumbles over windows that go while it runs.
      return false;
    }
  }, `the window ${title}`);
}

function xdotool(...args: string[]): string {
  return execFileSync('xdotool', args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] });
}
