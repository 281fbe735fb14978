/*
 * Fetches the index and the archives of releases over HTTP. Both come through one generator, which
 * bounds an answer's size and its silences: latest() gathers the stream in memory for
 * readManifest, while download() pipes it through a hash into a file. The size and hash that
 * download() checks against come from the manifest, so pass it one that latest() has returned.
 */
import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { buffer } from 'node:stream/consumers';
import { archiveName, FEED_INDEX } from '../../contracts/release';
import { tap } from '../streams';
import { readManifest, type Manifest } from './manifest';

const LARGEST_INDEX = 16 * 1024;
/** A slow line may take its time; one that brings nothing for so long has gone. */
const LONGEST_SILENCE = 30_000;

/** Where releases come from. Nothing of it is believed without the publisher's signature. */
export class Feed {
  constructor(
    private readonly address: string,
    private readonly publicKey: string,
    private readonly patience = LONGEST_SILENCE,
  ) {}

  /** Nothing while no release has been published. */
  async latest(signal: AbortSignal): Promise<Manifest | undefined> {
    try {
      const index = await buffer(this.read(FEED_INDEX, LARGEST_INDEX, signal));
      return readManifest(index.toString(), this.publicKey);
    } catch (error) {
      // Only a missing index means that nothing is published; a missing archive fails the
      // download.
      if (error instanceof NotOnFeed) return undefined;
      throw error;
    }
  }

  async download(
    release: Manifest,
    file: string,
    progress: (bytes: number, total: number) => void,
    signal: AbortSignal,
  ): Promise<void> {
    const hash = createHash('sha256');
    let bytes = 0;
    await pipeline(
      this.read(archiveName(release.version), release.size, signal),
      tap(chunk => {
        hash.update(chunk);
        progress((bytes += chunk.length), release.size);
      }),
      createWriteStream(file),
    );
    // By now the file is written in full; on a mismatch it stays there for the caller to remove.
    if (hash.digest('hex') !== release.sha256) throw new Error('The archive is not the one that was signed.');
  }

  private async *read(name: string, largest: number, signal: AbortSignal): AsyncGenerator<Uint8Array> {
    const line = new AbortController();
    const cut = () => line.abort(signal.reason);
    // A signal that has already fired calls no new listener, so it is asked first.
    signal.throwIfAborted();
    signal.addEventListener('abort', cut);
    const silence = setTimeout(() => line.abort(new Error("The update feed doesn't answer.")), this.patience);
    try {
      const answer = await fetch(`${this.address.replace(/\/+$/, '')}/${name}`, { signal: line.signal });
      if (answer.status === 404) throw new NotOnFeed(`The update feed has no ${name}.`);
      if (!answer.ok || !answer.body) throw new Error(`The update feed has answered with ${answer.status}.`);
      let size = 0;
      for await (const chunk of answer.body as unknown as AsyncIterable<Uint8Array>) {
        // Each chunk starts the wait again: patience bounds a gap, not the whole download.
        silence.refresh();
        size += chunk.length;
        if (size > largest) throw new Error(`${name} is larger than it may be.`);
        yield chunk;
      }
    } finally {
      clearTimeout(silence);
      signal.removeEventListener('abort', cut);
      // Drops the connection when the reader stops early or an error is thrown.
      line.abort();
    }
  }
}

class NotOnFeed extends Error {}
