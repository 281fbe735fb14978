import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { fileAddress } from '../../contracts/cloud-api';
import { readFileAddress, type FileName, type WantedFile } from '../../contracts/gateway';
import type { AccountStore } from '../database';
import type { Access } from './access';
import { CloudError, noAnswer } from './server-client';

/** A picture over a slow line. */
const PATIENCE = 120_000;
const FETCHES_AT_ONCE = 6;
const NO_FILE = 'storage/object-not-found';
const BINARY = 'application/octet-stream';

const locate = ({ collection, key, name }: FileName) => fileAddress(collection, key, name);
const get = (access: Access, file: FileName) => access.send(locate(file), { patience: PATIENCE });

/** Rejects with the storage's own code when there is no such file. */
export async function findFile(access: Access, file: FileName): Promise<void> {
  try {
    await (await access.send(locate(file), { method: 'HEAD' })).bytes();
  } catch (error) {
    if (!(error instanceof CloudError) || error.status !== 404) throw error;
    // An answer without a body doesn't tell whether it was the storage that said so.
    await (await get(access, file)).bytes();
  }
}

export async function storeFile(access: Access, file: FileName, content: { type: string; data: Uint8Array }) {
  await access.json(locate(file), { method: 'PUT', content, patience: PATIENCE });
}

export async function removeFile(access: Access, file: FileName): Promise<void> {
  await access.json(locate(file), { method: 'DELETE' });
}

/** Fetches files into their documents; answers the ids of those that now hold theirs. */
export async function fetchAttachments(access: Access, store: AccountStore, files: WantedFile[]): Promise<string[]> {
  const waiting = [...files];
  const done: string[] = [];
  const fetchNext = async (): Promise<void> => {
    for (let file = waiting.shift(); file; file = waiting.shift())
      if (await fetchAttachment(access, store, file)) done.push(file._id);
  };
  await Promise.all(Array.from({ length: FETCHES_AT_ONCE }, fetchNext));
  return done;
}

/** Answers a picture on the pages' own origin. It comes from outside, so it may show itself and nothing more. */
export async function serveFile(
  access: Access | undefined,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const file = readFileAddress(new URL(request.url ?? '', 'http://pages').pathname);
  const refuse = (status: number) => void response.writeHead(status).end();
  if (!file) return refuse(404);
  if (!access) return refuse(403);
  try {
    const found = await get(access, file);
    const type = found.header('content-type') ?? '';
    response.writeHead(200, {
      'Content-Type': /^image\/[\w.+-]+$/.test(type) ? type : BINARY,
      'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
      'X-Content-Type-Options': 'nosniff',
      'Cache-Control': 'private, no-cache',
    });
    await pipeline(found.stream, response);
  } catch (error) {
    if (response.headersSent) response.destroy();
    else refuse(error instanceof CloudError && error.status ? error.status : 502);
  }
}

async function fetchAttachment(access: Access, store: AccountStore, { _id, name, file }: WantedFile): Promise<boolean> {
  try {
    const found = await get(access, file);
    const type = found.header('content-type') ?? BINARY;
    // The sign-in page of a guest network is no picture.
    if (type.startsWith('text/html')) throw noAnswer();
    return await store.keepFile(_id, name, type, await found.bytes());
  } catch (error) {
    if (!(error instanceof CloudError) || error.code !== NO_FILE) throw error;
    await store.markNoFile(_id, name);
    return false;
  }
}
