/*
 * Runs HostConnection against a local WebSocket server that plays the host, from an early message
 * to the closing of the channel.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { expect, it, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { HostConnection } from './host-connection';

it('keeps what the host says before the page listens, and refuses what it can no longer ask', async () => {
  // The connection creates its socket from the global class, so this must come before the
  // constructor.
  vi.stubGlobal('WebSocket', WebSocket);
  const host = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(host, 'listening');
  const lost = vi.fn();
  const connection = new HostConnection(`ws://127.0.0.1:${(host.address() as AddressInfo).port}`, lost);
  const [page] = (await once(host, 'connection')) as [WebSocket];
  for (const channel of ['app-before-quit', 'app-alive']) page.send(JSON.stringify({ kind: 'message', channel }));
  // The page answers the second question by itself: it has heard the first one by now.
  await once(page, 'message');
  await new Promise<void>(done => connection.channel.on('app-before-quit', () => done()));

  const call = connection.service('database').call('one', 'items:1');
  // This code means that the page is open elsewhere, hence `true` for `lost`; the unanswered call
  // is refused as well.
  page.close(4001);
  await expect(call).rejects.toMatchObject({ code: 'disconnected' });
  expect(lost).toHaveBeenCalledWith(true);
  host.close();
  vi.unstubAllGlobals();
});
