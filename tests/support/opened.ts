/** Whatever a test has started and must end: programs, servers, print queues. */
export interface Opened {
  close(): Promise<void>;
  /** Hands over, once, what went wrong unasked. */
  takeErrors?(): string[];
}

export const opened: Opened[] = [];

/** Ends all but the first so many, the newest first. */
export async function closeOpened(kept = 0): Promise<void> {
  for (const thing of opened.splice(kept).reverse()) await thing.close();
}
