import { mkdirSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import fastify from 'fastify';
import { ROUTES, type Health } from '../contracts/cloud-api';
import { Accounts, type SendReset } from './accounts/accounts';
import { sweepDemoAccounts } from './accounts/demo-accounts';
import { resetMail, type MailOptions } from './accounts/reset-mail';
import { accountRoutes } from './accounts/routes';
import { Tokens, signingKey } from './accounts/tokens';
import { apiRoutes } from './api';
import { backupRoutes } from './backups/routes';
import { Documents } from './documents/documents';
import { liveConnections } from './documents/live';
import { documentRoutes } from './documents/routes';
import { fileRoutes } from './files/routes';
import { GOODS_RECEIPTS, keepPurchases } from './receipts/purchase-register';
import { Redoing } from './history/redoing';
import { checkMarks, historyRoutes } from './history/routes';
import { RECEIPTS, ReceiptKeeper } from './receipts/receipt-keeper';
import { answerFailures, open, refuseDeepBodies, requireTokens } from './requests';
import { LOTS } from './stock/lots';
import { keepLots } from './stock/settlement';
import { BackupStore } from './store/backup-store';
import { FileStore } from './store/file-store';
import { SqliteStore } from './store/sqlite-store';
import { updateRoutes } from './updates/routes';

export interface CloudServerOptions {
  /** Everything the server keeps lies here. */
  dataFolder: string;
  /** Any free one unless given. */
  port?: number;
  /** The address to listen on; only this computer reaches the server unless another one is given. */
  host?: string;
  /** How the outside world names the server, for the address in the password-reset mail. */
  publicAddress?: string;
  /** Without a mail server, password resets are answered with "not available". */
  mail?: MailOptions | SendReset;
  /** The shop's time zone; Thai time unless set. */
  utcOffsetMinutes?: number;
  now?: () => Date;
  /** The file of this program, when it runs as built: long searches then go on in threads of their own. */
  program?: string;
}

export interface CloudServer {
  address: string;
  port: number;
  close(): Promise<void>;
}

const LARGEST_BODY = 32 * 1024 * 1024;
/** A connection without a sign of life for so long belongs to a computer that was switched off or lost its network. */
const LONGEST_SILENCE = 2 * 60_000;

export async function createCloudServer(options: CloudServerOptions): Promise<CloudServer> {
  const { dataFolder, port = 0, host = '127.0.0.1', mail, utcOffsetMinutes, now = () => new Date() } = options;
  mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
  const store = new SqliteStore(path.join(dataFolder, 'accounts'), options.program);
  const files = new FileStore(path.join(dataFolder, 'files'));
  const tokens = new Tokens(signingKey(path.join(dataFolder, 'signing-key')), now);
  const sendReset =
    mail && (typeof mail === 'function' ? mail : resetMail(mail, () => options.publicAddress ?? address));
  const accounts = new Accounts(store, tokens, now, sendReset);
  const receipts = new ReceiptKeeper(utcOffsetMinutes);
  const rules = new Map([
    [LOTS, keepLots],
    [RECEIPTS, receipts.rule],
    [GOODS_RECEIPTS, keepPurchases(utcOffsetMinutes)],
  ]);
  const documents = new Documents(store, now, rules, account => accounts.roomOf(account));

  const app = fastify({
    bodyLimit: LARGEST_BODY,
    // A proxy on the same computer, which brings the encryption, tells who really asks.
    trustProxy: 'loopback',
    forceCloseConnections: true,
    connectionTimeout: LONGEST_SILENCE,
    ajv: { customOptions: { coerceTypes: false, removeAdditional: false } },
  });
  answerFailures(app);
  requireTokens(app, accounts);
  refuseDeepBodies(app);
  checkMarks(app, documents);
  app.get(ROUTES.health, open, (): Health => ({ ok: true, time: now().toISOString() }));
  updateRoutes(app, path.join(dataFolder, 'updates'));
  accountRoutes(app, accounts);
  documentRoutes(app, documents);
  historyRoutes(app, documents, new Redoing(rules, receipts));
  await fileRoutes(app, accounts, documents, files);
  await backupRoutes(app, accounts, new BackupStore(path.join(dataFolder, 'backups'), now));
  apiRoutes(app, accounts, documents, receipts, utcOffsetMinutes);
  const endLive = liveConnections(app.server, accounts, documents);

  await app.listen({ port, host });
  const endSweeps = sweepDemoAccounts(accounts);
  const bound = (app.server.address() as AddressInfo).port;
  const address = `http://${host.includes(':') ? `[${host}]` : host}:${bound}`;
  return {
    address,
    port: bound,
    async close() {
      endLive();
      await app.close();
      await endSweeps();
      await store.close();
    },
  };
}
