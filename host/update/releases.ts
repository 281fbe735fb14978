/*
 * Decides whether the feed's latest release suits this computer, and brings it in. available()
 * sifts the manifest by version, by what was dropped and by Node.js; install() takes such a
 * manifest through download, unpacking and the hand-over to the versions, with its files in one
 * work folder that is removed however it ends.
 */
import { rm } from 'node:fs/promises';
import path from 'node:path';
import type { UpdateProgress } from '../../contracts/channels';
import { isHigher } from '../../contracts/release';
import { eachPercent } from '../streams';
import { unzip } from '../unzip';
import type { Feed } from './feed';
import type { Manifest } from './manifest';
import { BUILT_FOLDERS, LOCK_FILE, PACKAGE_FILE } from './program';
import type { Versions } from './versions';

const LIMITS = {
  maxBytes: 512 * 1024 * 1024,
  maxFiles: 20_000,
  // The slash matters: with it "dist/application/x" doesn't pass for a file of "dist/app".
  accepts: (name: string) =>
    name === PACKAGE_FILE || name === LOCK_FILE || BUILT_FOLDERS.some(folder => name.startsWith(`${folder}/`)),
};

/** Brings releases from the feed into the data folder. */
export class Releases {
  constructor(
    private readonly feed: Feed,
    private readonly versions: Versions,
    private readonly running: string,
  ) {}

  /** The release that this computer should take, if there is one. */
  async available(signal: AbortSignal): Promise<Manifest | undefined> {
    const release = await this.feed.latest(signal);
    if (!release || !isHigher(release.version, this.running) || this.versions.isDropped(release.version))
      return undefined;
    // Asked last, so that an old or dropped release raises no error. It throws instead of giving
    // nothing, so that the user learns the reason.
    if (isHigher(release.leastNode, process.versions.node))
      throw new Error(`Version ${release.version} needs Node.js ${release.leastNode} or newer.`);
    return release;
  }

  /** From the next start on the release runs. After a failure everything is as it was. */
  async install(release: Manifest, progress: (progress: UpdateProgress) => void, signal: AbortSignal): Promise<void> {
    const work = this.versions.newWorkFolder();
    const [archive, unpacked] = [path.join(work, 'release.zip'), path.join(work, 'program')];
    try {
      await this.feed.download(release, archive, withSpeed(progress), signal);
      await unzip(archive, unpacked, LIMITS);
      await this.versions.install(unpacked, release.version, this.running, signal);
    } finally {
      await rm(work, { recursive: true, force: true });
    }
  }
}

function withSpeed(tell: (progress: UpdateProgress) => void): (transferred: number, total: number) => void {
  const began = performance.now();
  return eachPercent((transferred, total, percent) => {
    // The average since the start: 5,000,000 bytes after 2,000 ms make 2,500,000 a second. At
    // least 1 ms is counted, so nothing is divided by zero.
    const bytesPerSecond = Math.round((1000 * transferred) / Math.max(1, performance.now() - began));
    tell({ transferred, total, bytesPerSecond, percent });
  });
}
