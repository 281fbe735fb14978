// What a host and its starter say to each other. The starter stays the checkout's own, whatever version it starts:
// none of these words may change.

export type HostWord =
  /** The program is usable: this version has passed its trial. */
  | 'first-page'
  /** Another host has the data folder, and this one ends without having tried. */
  | 'already-running'
  /** A release has been installed: start it when this host has ended. */
  | 'restart';

export const CHECKOUT_VARIABLE = 'SAVANTO_CHECKOUT';
/** Names the version that has just been dropped. */
export const DROPPED_VARIABLE = 'SAVANTO_DROPPED';

/** Done when the word is on its way, or when there is nobody to hear it. */
export function tellStarter(word: HostWord): Promise<void> {
  return new Promise(done => (process.connected ? process.send?.(word, () => done()) : done()));
}
