import { readFileSync } from 'node:fs';
import path from 'node:path';

/** What a program's folder holds besides its packages, be it the checkout or an installed release. */
export const PACKAGE_FILE = 'package.json';
export const LOCK_FILE = 'package-lock.json';
export const BUILT_FOLDERS = ['dist/app', 'dist/cloud', 'dist/host'];
export const HOST_FILE = 'dist/host/index.js';

export function packageOf(folder: string): { version: string; engines?: { node?: string } } {
  return JSON.parse(readFileSync(path.join(folder, PACKAGE_FILE), 'utf8')) as ReturnType<typeof packageOf>;
}
