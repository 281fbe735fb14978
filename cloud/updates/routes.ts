/*
 * Adds a route that streams the files of a release feed from a folder and answers 404 for names
 * that aren't feed files or can't be found.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import type { FastifyInstance } from 'fastify';
import { ROUTES } from '../../contracts/cloud-api';
import { FEED_INDEX, isFeedFile } from '../../contracts/release';
import { Refusal } from '../refusal';
import { open } from '../requests';

/** Hands out the releases that lie in `folder`. The tills trust their signature, not this server. */
export function updateRoutes(app: FastifyInstance, folder: string): void {
  app.get<{ Params: { name: string } }>(`${ROUTES.updates}/:name`, open, async ({ params: { name } }, reply) => {
    const file = path.join(folder, name);
    // The name comes from the request, so `isFeedFile` must accept it before the disk is touched.
    // A failing `stat` counts as not found.
    const found = isFeedFile(name) && (await stat(file).catch(() => undefined));
    if (!found) throw new Refusal(404, 'request/unknown', 'There is no such release.');
    return reply
      .type(name === FEED_INDEX ? 'application/json' : 'application/zip')
      .header('cache-control', 'no-cache')
      .send(createReadStream(file));
  });
}
