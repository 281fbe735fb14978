import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { isHigher, isVersion } from '../../contracts/release';
import { replaceFile } from '../replace-file';
import { linkPackages, packagesName } from './packages';
import { HOST_FILE, packageOf } from './program';

const POINTER = 'current.json';

/** The checkout's starter reads what any later version has written: fields may be added, never changed. */
interface Pointer {
  current?: string;
  /** What ran before it, and runs again when it fails. */
  previous?: string;
  /** The current version has not yet reached its first page. */
  isOnTrial?: boolean;
  /** Versions that failed their trial on this computer. */
  dropped: string[];
}

/** The releases that are installed in the data folder, and the one pointer that says which of them runs. */
export class Versions {
  private readonly folder: string;

  constructor(
    appPath: string,
    /** The program as it was first installed. An update never changes it. */
    readonly checkout: string,
  ) {
    this.folder = path.resolve(appPath, 'versions');
  }

  folderOf(version: string): string {
    return path.join(this.folder, version);
  }

  /** The releases that may run, the best first. A checkout that has caught up with them goes before them. */
  get installed(): string[] {
    const { current, previous } = this.read();
    const own = packageOf(this.checkout).version;
    return [current, previous].filter(isVersion).filter(version => isHigher(version, own));
  }

  isOnTrial(version: string): boolean {
    const { current, isOnTrial } = this.read();
    return current === version && isOnTrial === true;
  }

  isDropped(version: string): boolean {
    return this.read().dropped.includes(version);
  }

  /** An empty folder on the same disk. Should it be left behind, it goes with the next cleaning. */
  newWorkFolder(): string {
    mkdirSync(this.folder, { recursive: true });
    return mkdtempSync(path.join(this.folder, 'work-'));
  }

  /** Takes an unpacked release in. Until the pointer is written, at the very end, the next start knows nothing of it. */
  async install(unpacked: string, version: string, running: string, signal: AbortSignal): Promise<void> {
    if (packageOf(unpacked).version !== version || !existsSync(path.join(unpacked, HOST_FILE)))
      throw new Error(`The archive doesn't hold version ${version} of the program.`);
    await linkPackages(unpacked, this.checkout, this.folder, signal);
    await rm(this.folderOf(version), { recursive: true, force: true });
    await rename(unpacked, this.folderOf(version));
    signal.throwIfAborted();
    this.write({ ...this.read(), current: version, previous: running, isOnTrial: true });
  }

  /** Before each start: the checkout may have moved or got other packages since the last one. */
  prepare(version: string, signal: AbortSignal): Promise<void> {
    return linkPackages(this.folderOf(version), this.checkout, this.folder, signal);
  }

  keep(version: string): void {
    if (this.isOnTrial(version)) this.write({ ...this.read(), isOnTrial: false });
  }

  drop(version: string): void {
    const { previous, dropped } = this.read();
    this.write({ current: previous, dropped: [...dropped, version] });
  }

  /** Removes all but the releases that may run and their packages. Only while no release is being taken in. */
  async clean(): Promise<void> {
    if (!existsSync(this.folder)) return;
    const releases = this.installed.filter(version => existsSync(path.join(this.folderOf(version), HOST_FILE)));
    const needed = [POINTER, ...releases, ...releases.map(version => packagesName(this.folderOf(version)))];
    const stale = readdirSync(this.folder).filter(name => !needed.includes(name));
    if (!stale.length) return;
    // Out of the way at once: half a set of packages must never be taken for a whole one.
    const bin = this.newWorkFolder();
    for (const name of stale) renameSync(path.join(this.folder, name), path.join(bin, name));
    await rm(bin, { recursive: true, force: true });
  }

  private read(): Pointer {
    try {
      const pointer = JSON.parse(readFileSync(path.join(this.folder, POINTER), 'utf8')) as Partial<Pointer>;
      return { ...pointer, dropped: Array.isArray(pointer.dropped) ? pointer.dropped : [] };
    } catch {
      // Nothing was ever installed, or the pointer is damaged: the checkout runs.
      return { dropped: [] };
    }
  }

  private write(pointer: Pointer): void {
    replaceFile(path.join(this.folder, POINTER), JSON.stringify(pointer));
  }
}
