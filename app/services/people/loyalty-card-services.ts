import { Injectable, inject } from '@angular/core';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { RestClient } from '../../platform/cloud';
import type { Stored } from '../shared';

/** A card on which customers collect points; it is managed on the product's web site. */
export type LoyaltyCard = {
  id?: string | number;
  name?: string;
  condition_value?: number;
  max_point?: number;
  sum_discount?: number;
};

@Injectable({ providedIn: 'root' })
export class LoyaltyCardServices {
  private readonly db = inject(LocalDatabase);
  private readonly http = inject(RestClient);

  async getLoyaltyCards(): Promise<Stored<LoyaltyCard>[]> {
    const { rows } = await this.db.get<Stored<LoyaltyCard>>('loyalty_cards');
    return rows.flatMap(({ doc }) => doc ?? []);
  }

  /** An empty list when there is no such card. */
  async getLoyaltyCard(id: string): Promise<LoyaltyCard | never[]> {
    const answer = await this.http.get<{ data?: LoyaltyCard }>(`loyalty_cards/${encodeURIComponent(id)}`);
    return answer.data ?? [];
  }

  /** The server's cards. They are stored here too, which nobody waits for. */
  async requestLoyaltyCards(): Promise<LoyaltyCard[]> {
    const { data = [] } = await this.http.get<{ data?: LoyaltyCard[] }>('loyalty_cards');
    this.storeLoyaltyCards(data).catch((error: unknown) => Logger.warn('loyalty cards not stored', error));
    return data;
  }

  /** One record for each card that has an id, on this computer only; false when there is none. */
  async storeLoyaltyCards(cards: readonly LoyaltyCard[]): Promise<Stored<LoyaltyCard>[] | false> {
    const revisions = new Map((await this.getLoyaltyCards()).map(({ _id, _rev }) => [_id, _rev]));
    const records = cards.flatMap(card => {
      const _id = `loyalty_cards:${card.id}`;
      return card.id ? { ...card, _id, _rev: revisions.get(_id) } : [];
    });
    return records.length ? this.db.commit(records, [], { sync: false }) : false;
  }
}
