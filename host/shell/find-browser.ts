/*
 * Picks the browser's executable: a name from the environment wins and isn't looked up on the
 * disk, otherwise the first candidate path that exists is taken, and undefined means that none
 * does.
 */
import { existsSync } from 'node:fs';
import path from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];

const WINDOWS_PLACES = ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'];

const MAC_PLACES = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
];

/** The browser that draws the windows and the printouts; SAVANTO_BROWSER names another one. */
export function findBrowser(): string | undefined {
  return process.env['SAVANTO_BROWSER'] || places().find(place => existsSync(place));
}

function places(): string[] {
  const { PATH = '', ProgramFiles = '', 'ProgramFiles(x86)': older = '', LOCALAPPDATA = '' } = process.env;
  if (process.platform === 'darwin') return MAC_PLACES;
  if (process.platform === 'win32')
    return [ProgramFiles, older, LOCALAPPDATA].flatMap(root => WINDOWS_PLACES.map(place => path.join(root, place)));
  // Folders go before names: with a PATH of `/a:/b`, `/a/microsoft-edge` is tried before
  // `/b/chromium`, though chromium leads the list.
  return PATH.split(path.delimiter).flatMap(folder => NAMES.map(name => path.join(folder, name)));
}
