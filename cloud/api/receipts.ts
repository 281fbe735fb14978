/*
 * Answers the calls about receipts: two enter sales and purchases into the registers, one merely
 * agrees, and one lists the receipts paid within a span of days. The register calls each run as
 * one change of the caller's account, while the list is a plain search whose bounds dayOf works
 * out in the shop's own time.
 */
import type { FastifyInstance } from 'fastify';
import type { CloudQuery, Condition } from '../../contracts/cloud';
import { shopDayOf } from '../../contracts/rules';
import type { Documents } from '../documents/documents';
import { enterPurchases } from '../receipts/purchase-register';
import { RECEIPTS, type ReceiptKeeper } from '../receipts/receipt-keeper';
import { Refusal } from '../refusal';
import { endpoint, orNull, receiptIds, text } from './endpoint';

export function receiptEndpoints(
  app: FastifyInstance,
  documents: Documents,
  receipts: ReceiptKeeper,
  utcOffsetMinutes?: number,
): void {
  endpoint(app, 'reports/generate/receipt', { ids: receiptIds }, ({ ids }, { account }) =>
    documents.change(account, async changes => ({ ok: await receipts.requestRegisters(changes, ids) })),
  );

  endpoint(app, 'reports/generate/goods_receipt', { ids: receiptIds }, ({ ids }, { account }) =>
    documents.change(account, async changes => ({ ok: await enterPurchases(changes, ids, utcOffsetMinutes) })),
  );

  // A day's sales are counted from the stored receipts whenever they are asked for, so there is nothing to refresh.
  endpoint(app, 'receipts', { branch: text }, async () => ({ ok: true }));

  endpoint(
    app,
    'dashboard/receipts',
    { start: text, end: text, branch: orNull(text) },
    async ({ start, end, branch }, { account }) => {
      // Both ends belong to the span. For a shop seven hours ahead of UTC, 2026-03-05 alone runs
      // from 2026-03-04T17:00:00.000Z to 2026-03-05T16:59:59.999Z.
      const where: Condition[] = [
        ['paidAt', '>=', dayOf(start).start.toISOString()],
        ['paidAt', '<=', dayOf(end).end.toISOString()],
      ];
      // Without a branch the search covers all branches of the account.
      if (branch) where.push(['branch._id', '==', branch]);
      const query: CloudQuery = { collection: RECEIPTS, where, orderBy: [['paidAt', 'asc']] };
      return documents.search(account, query, { start: '{"success":true,"data":', bare: true });
    },
  );

  function dayOf(name: string) {
    // The pattern turns away words such as "today", and the parse turns away a month 13, before
    // either reaches the day arithmetic.
    if (!/^\d{4}-\d\d-\d\d$/.test(name) || Number.isNaN(Date.parse(name)))
      throw new Refusal(400, 'request/invalid', `"${name}" is no day.`);
    return shopDayOf(name, utcOffsetMinutes);
  }
}
