import type { FastifyInstance, FastifyRequest } from 'fastify';
import { LARGEST_COMMIT } from '../../contracts/cloud';
import { ROUTES } from '../../contracts/cloud-api';
import {
  MARK_HEADER,
  SERVER_BEHIND,
  stampOf,
  type LostAnswer,
  type LostRequest,
  type ResendAnswer,
  type ResendRequest,
} from '../../contracts/history';
import { knowsMark, lastStampBefore, readMark } from '../documents/changes';
import type { Documents } from '../documents/documents';
import { writesSchema } from '../documents/routes';
import { Refusal } from '../refusal';
import { LOTS } from '../stock/lots';
import { machineTrouble } from '../store/troubles';
import type { Redoing } from './redoing';

/** How far a till's last stamp may lie ahead of the server's: stamps never come back from where they were moved. */
const LONGEST_LEAP = 366 * 24 * 60 * 60_000;

const text = { type: 'string', minLength: 1, maxLength: 4000 };
const stamp = { type: 'string', pattern: String.raw`^2\d{3}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$` };
const record = { type: 'object' };
const whole = (properties: object, optional: object = {}) => ({
  type: 'object',
  required: Object.keys(properties),
  properties: { ...properties, ...optional },
});

const settled = whole({
  _id: { ...text, pattern: `^${LOTS}:pending:` },
  stockType: { const: 'pending' },
  status: { const: 'done' },
  useStocks: { type: 'array', items: record },
});
const deed = whole(
  { kind: { const: 'deed' }, id: text, at: stamp, writes: writesSchema, made: { type: 'array' } },
  { settled },
);
const held = whole({ kind: { const: 'held' }, collection: text, key: text, at: text, data: record });
const lostBody = whole({ marks: { type: 'array', items: text, maxItems: 1000 } });
const resendBody = whole({ after: stamp, entries: { type: 'array', items: { anyOf: [deed, held] }, maxItems: 1000 } });

/** Holds each request's mark against the account's history, and tells the latest one. Before all other routes. */
export function checkMarks(app: FastifyInstance, documents: Documents): void {
  // A request without the header, such as a demo account's, has no use for marks.
  const shownIn = ({ caller, headers }: FastifyRequest) => (caller ? headers[MARK_HEADER]?.toString() : undefined);

  app.addHook('onRequest', async request => {
    const mark = shownIn(request);
    if (mark && !(await documents.knows(request.caller.account, mark)))
      throw new Refusal(412, SERVER_BEHIND, 'The server no longer has all that it has confirmed.');
  });
  app.addHook('onSend', async (request, reply) => {
    if (shownIn(request) === undefined || reply.statusCode >= 300) return;
    reply.header(MARK_HEADER, await documents.read(request.caller.account, readMark));
  });
}

function checkLeap(after: string, now: string): void {
  const leap = Date.parse(after) - Date.parse(now);
  if (Number.isNaN(leap)) throw new Refusal(400, 'history/invalid-stamp', `${after} is no time.`);
  // Not for good: the server's clock may be the wrong one, and the till must keep what it has until that is set.
  if (leap > LONGEST_LEAP) throw new Refusal(503, 'history/clock-behind', `The server's clock is far behind ${after}.`);
}

/** Where tills bring back what a server that was put back from an older copy has lost. */
export function historyRoutes(app: FastifyInstance, documents: Documents, redoing: Redoing): void {
  app.post<{ Body: LostRequest }>(ROUTES.lost, { schema: { body: lostBody } }, ({ body, caller }) =>
    documents.read(caller.account, async (records): Promise<LostAnswer> => {
      const lost: string[] = [];
      for (const mark of new Set(body.marks)) if (!(await knowsMark(records, mark))) lost.push(mark);
      return { lost, lastBefore: lost[0] ? await lastStampBefore(records, stampOf(lost[0])) : '' };
    }),
  );

  app.post<{ Body: ResendRequest }>(
    ROUTES.resend,
    { schema: { body: resendBody }, bodyLimit: 2 * LARGEST_COMMIT },
    async ({ body: { after, entries }, caller: { account } }): Promise<ResendAnswer> => {
      checkLeap(after, await documents.change(account, async ({ stamp }) => stamp));
      await documents.change(account, async changes => changes.note(), after);
      const refused: number[] = [];
      for (const [place, entry] of entries.entries()) {
        const isDone = await documents
          .change(account, changes => redoing.take(changes, entry))
          .catch((error: unknown) => {
            if (machineTrouble(error as Error)) throw error;
            // One entry that can't be digested must not keep the till from sending the rest, and from going on.
            console.error('An entry that was sent again was not taken:', error);
            return false;
          });
        if (!isDone) refused.push(place);
      }
      return { refused };
    },
  );
}
