import { readFileSync } from 'node:fs';
import path from 'node:path';
import { replaceFile } from '../replace-file';

type Settings = { [name: string]: Settings | unknown };

/** A till is no place for the browser's own offers: saved passwords, filled forms, restored pages. */
const WANTED: Settings = {
  credentials_enable_service: false,
  bookmark_bar: { show_on_all_tabs: false },
  // The browser's own title bar has a menu with Back, Reload and Zoom.
  browser: { custom_chrome_frame: false },
  // A zoom that somebody once found is forgotten.
  partition: null,
  translate: { enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  // A saved file would land unseen in the downloads folder: the user is asked where it goes.
  download: { prompt_for_download: true },
  download_bubble: { partial_view_enabled: false },
  profile: {
    default_content_setting_values: { automatic_downloads: 1 },
    password_manager_enabled: false,
    exit_type: 'Normal',
    exited_cleanly: true,
  },
};

/** Prepares the browser's profile, which holds the pages' storage. */
export function prepareProfile(folder: string): void {
  const file = path.join(folder, 'Default', 'Preferences');
  try {
    replaceFile(file, JSON.stringify(lay(WANTED, readSettings(file))));
  } catch (error) {
    console.warn("The browser's settings could not be prepared", error);
  }
}

/** The middle of the screen on which the windows were last seen; a common one before the first start. */
export function lastCenter(folder: string): { x: number; y: number } {
  const browser = readSettings(path.join(folder, 'Default', 'Preferences'))['browser'] as Settings | undefined;
  const area = findArea(browser?.['app_window_placement']);
  if (!area) return { x: 683, y: 384 };
  const { work_area_left: left, work_area_right: right, work_area_top: top, work_area_bottom: bottom } = area;
  return { x: Math.round((left + right) / 2), y: Math.round((top + bottom) / 2) };
}

interface WorkArea {
  work_area_left: number;
  work_area_right: number;
  work_area_top: number;
  work_area_bottom: number;
}

/** The browser keeps a placement for each address, below the pieces of its host name. */
function findArea(placements: unknown): WorkArea | undefined {
  if (typeof placements !== 'object' || placements === null) return undefined;
  if ('work_area_right' in placements) return placements as WorkArea;
  for (const inner of Object.values(placements)) {
    const area = findArea(inner);
    if (area) return area;
  }
  return undefined;
}

function readSettings(file: string): Settings {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Settings;
  } catch {
    // A new profile, or one that the browser will start anew.
    return {};
  }
}

function lay(wanted: Settings, over: Settings): Settings {
  const result = { ...over };
  for (const [name, value] of Object.entries(wanted))
    result[name] =
      typeof value === 'object' && value !== null ? lay(value as Settings, (over[name] ?? {}) as Settings) : value;
  return result;
}
