import { createHash } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { fileAddress } from '../../contracts/cloud-api';
import { readFileAddress, type FileName, type WantedFile } from '../../contracts/gateway';
import type { StoredDocument } from '../../contracts/database';
import { CloudError, type ServerAnswer } from './server-client';
import type { Session } from './session';

/** A picture over a slow line. */
const FILE_PATIENCE = 120_000;

/**
 * Field of a cloud record that tells which files belong to it: name to a digest of the content. Pulled with the
 * record, it shows the other tills that a picture is new.
 */
const MARKS = '_files';

/** Dots separate fields where a single one is written. */
const markName = (name: string) => name.replaceAll('.', ',');
const fileNameOf = (mark: string) => mark.replaceAll(',', '.');

export function fileMark(name: string, data: Uint8Array | undefined): Record<string, string | null> {
  const digest = data && createHash('sha256').update(data).digest('base64url').slice(0, 22);
  return { [`${MARKS}.${markName(name)}`]: digest ?? null };
}

/** What to do about a pulled document's files: those to fetch, and those that are gone in the cloud but still here. */
export function fileChanges(now: StoredDocument, before: StoredDocument | undefined) {
  const marks = Object.entries((now[MARKS] ?? {}) as Record<string, string | null>);
  const old = (before?.[MARKS] ?? {}) as Record<string, string | null>;
  const isHere = (mark: string) => now._attachments?.[fileNameOf(mark)] !== undefined;
  const wanted = marks.filter(([mark, digest]) => digest && (digest !== old[mark] || !isHere(mark)));
  const gone = marks.filter(([mark, digest]) => !digest && old[mark] && isHere(mark));
  const colon = now._id.indexOf(':');
  const place = { collection: now._id.slice(0, colon), key: now._id.slice(colon + 1) };
  return {
    wanted: wanted.map(([mark]): WantedFile => {
      const name = fileNameOf(mark);
      return { _id: now._id, name, file: { ...place, name } };
    }),
    gone: gone.map(([mark]) => fileNameOf(mark)),
  };
}

export function locate({ collection, key, name }: FileName): string {
  return fileAddress(collection, key, name);
}

export async function putFile(session: Session, file: FileName, type: string, data: Uint8Array): Promise<void> {
  await session.json(locate(file), { method: 'PUT', content: { type, data }, patience: FILE_PATIENCE });
}

export function getFile(session: Session, file: FileName): Promise<ServerAnswer> {
  return session.send(locate(file), { patience: FILE_PATIENCE });
}

/** Answers a picture on the pages' own origin. It comes from outside, so it may show itself and nothing more. */
export async function serveFile(session: Session, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const file = readFileAddress(new URL(request.url ?? '', 'http://pages').pathname);
  if (!file || request.method !== 'GET') return void response.writeHead(file ? 405 : 404).end();
  try {
    const found = await getFile(session, file);
    const type = found.header('content-type') ?? '';
    response.writeHead(200, {
      'Content-Type': /^image\/[\w.+-]+$/.test(type) ? type : 'application/octet-stream',
      'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
      'X-Content-Type-Options': 'nosniff',
      'Cache-Control': 'private, no-cache',
    });
    await pipeline(found.stream, response);
  } catch (error) {
    if (response.headersSent) return void response.destroy();
    response.writeHead(error instanceof CloudError && error.status ? error.status : 502).end();
  }
}
