/** The file of an update feed that names the newest release. The archives lie beside it. */
export const FEED_INDEX = 'latest.json';

export const archiveName = (version: string) => `savanto-${version}.zip`;

/** Three numbers and nothing else: a version also names files and folders. */
export const isVersion = (value: unknown): value is string =>
  typeof value === 'string' && /^(0|[1-9]\d{0,8})(\.(0|[1-9]\d{0,8})){2}$/.test(value);

export function isFeedFile(name: string): boolean {
  return name === FEED_INDEX || isVersion(/^savanto-(.+)\.zip$/.exec(name)?.[1]);
}

/** Number by number: 1.10.0 is higher than 1.9.0. */
export const isHigher = (version: string, than: string) => version.localeCompare(than, 'en', { numeric: true }) > 0;
