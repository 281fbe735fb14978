/*
 * Registers the REST routes that the pages call. A page first trades its identity token for an
 * access token, which the loyalty card, stock and receipt routes then ask for. Stock and receipts
 * also get the shop's offset from UTC, since they work by the shop's day.
 */
import type { FastifyInstance } from 'fastify';
import { ROUTES, type RestApi } from '../../contracts/cloud-api';
import type { Accounts } from '../accounts/accounts';
import type { Documents } from '../documents/documents';
import type { ReceiptKeeper } from '../receipts/receipt-keeper';
import { open, texts } from '../requests';
import { loyaltyCardEndpoints } from './loyalty-cards';
import { receiptEndpoints } from './receipts';
import { stockEndpoints } from './stock';

/** The REST API of the pages. */
export function apiRoutes(
  app: FastifyInstance,
  accounts: Accounts,
  documents: Documents,
  receipts: ReceiptKeeper,
  utcOffsetMinutes?: number,
): void {
  // The identity token comes in the body: this call is where the API's own token is fetched.
  app.post<{ Body: RestApi['user/init']['body'] }>(
    `${ROUTES.api}user/init`,
    { ...open, ...texts('token') },
    async ({ body }): Promise<RestApi['user/init']['answer']> => {
      // Listing only the identity kind keeps this exchange apart from the other calls. When it
      // rejects, no access token is made.
      const caller = await accounts.identify(body.token, ['identity']);
      return { success: true, access_token: (await accounts.accessToken(caller)).token };
    },
  );
  loyaltyCardEndpoints(app, documents);
  stockEndpoints(app, documents, receipts, utcOffsetMinutes);
  receiptEndpoints(app, documents, receipts, utcOffsetMinutes);
}
