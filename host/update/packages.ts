import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { copyFile, mkdir, mkdtemp, readlink, rename, rm, symlink } from 'node:fs/promises';
import path from 'node:path';
import { LOCK_FILE, PACKAGE_FILE } from './program';

const INSTALL_PATIENCE = 15 * 60_000;

type Lock = { packages: Record<string, { dev?: boolean }> };

/**
 * Names the packages that a program needs to run. Its own entry in the lock file changes with every version and counts
 * as little as the developers' tools; compiled packages fit one line of Node.js only.
 */
export function packagesName(program: string): string {
  const { packages } = JSON.parse(readFileSync(path.join(program, LOCK_FILE), 'utf8')) as Lock;
  const needed = Object.entries(packages).filter(([place, { dev }]) => place && !dev);
  const mark = createHash('sha256').update(JSON.stringify([process.versions.modules, needed]));
  return `packages-${mark.digest('hex').slice(0, 16)}`;
}

/** Links a release to the checkout's packages when it needs the same ones, else to a set in `store`, installed once. */
export async function linkPackages(
  release: string,
  checkout: string,
  store: string,
  signal?: AbortSignal,
): Promise<void> {
  const name = packagesName(release);
  const owner = name === packagesName(checkout) ? checkout : path.join(store, name);
  if (!existsSync(owner)) await install(release, owner, signal);
  const [link, packages] = [path.join(release, 'node_modules'), path.join(owner, 'node_modules')];
  const linked = await readlink(link).catch(() => undefined);
  if (linked && path.resolve(linked) === path.resolve(packages)) return;
  await rm(link, { force: true });
  // Windows lets anybody make a junction, but not a link.
  await symlink(packages, link, 'junction');
}

/** In an empty folder: npm begins by emptying `node_modules`, and would follow a link to those that are in use. */
async function install(release: string, target: string, signal?: AbortSignal): Promise<void> {
  const folder = await mkdtemp(`${target}.`);
  try {
    await mkdir(path.join(folder, 'node_modules'));
    for (const file of [PACKAGE_FILE, LOCK_FILE]) await copyFile(path.join(release, file), path.join(folder, file));
    const npm = spawn('npm', ['ci', '--omit=dev', '--no-audit', '--no-fund', '--loglevel', 'error'], {
      cwd: folder,
      env: outsideNpm(process.env),
      shell: process.platform === 'win32',
      stdio: ['ignore', 'ignore', 'inherit'],
      timeout: INSTALL_PATIENCE,
      signal,
    });
    const [code] = (await once(npm, 'exit')) as [number | null];
    if (code !== 0) throw new Error("npm could not install the release's packages.");
    await rename(folder, target);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** `npm start` leaves the checkout's place in the environment. */
function outsideNpm(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return Object.fromEntries(Object.entries(env).filter(([name]) => !/^npm_(config_local_prefix|package_)/i.test(name)));
}
