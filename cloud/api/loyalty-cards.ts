import type { FastifyInstance } from 'fastify';
import { ROUTES } from '../../contracts/cloud-api';
import type { Documents } from '../documents/documents';
import { readRecord } from '../store/document-store';

const CARDS = 'loyalty_cards';

/** The account's loyalty cards, to be read only: they are managed elsewhere. A card's id is the key of its record. */
export function loyaltyCardEndpoints(app: FastifyInstance, documents: Documents): void {
  const options = { config: { tokens: ['access' as const] } };

  app.get(`${ROUTES.api}${CARDS}`, options, async ({ caller }) => {
    const found = await documents.read(caller.account, records => records.find({ collection: CARDS }));
    const cards = found.map(record => ({ ...readRecord(record), id: record.key }) as Record<string, unknown>);
    return { data: cards.filter(card => !card['_deleted']) };
  });

  app.get<{ Params: { id: string } }>(`${ROUTES.api}${CARDS}/:id`, options, async ({ params: { id }, caller }) => {
    const card = await documents.get(caller.account, CARDS, id);
    return card && !card['_deleted'] ? { data: { ...card, id } } : {};
  });
}
