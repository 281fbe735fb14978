import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { BUILT_FOLDERS, HOST_FILE, LOCK_FILE, PACKAGE_FILE } from '../program';

export interface SmallProgram {
  version: string;
  /** What its host does. */
  host?: string;
  /** The entries of its lock file. */
  packages?: Record<string, { version: string; dev?: boolean }>;
  node?: string;
}

/** The least that passes for a built program. */
export function writeProgram(folder: string, { version, host = '', packages, node = '>=20' }: SmallProgram): string {
  for (const built of BUILT_FOLDERS) mkdirSync(path.join(folder, built), { recursive: true });
  writeFileSync(path.join(folder, PACKAGE_FILE), JSON.stringify({ version, type: 'module', engines: { node } }));
  writeFileSync(path.join(folder, LOCK_FILE), JSON.stringify({ version, packages: { '': { version }, ...packages } }));
  writeFileSync(path.join(folder, HOST_FILE), host);
  return folder;
}
