import { Injectable, inject } from '@angular/core';
import { LocalDatabase } from '../../core/database';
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
}
