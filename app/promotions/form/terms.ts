import type { PromotionKind, StoredPromotion } from '../promotion-kinds';

export type StoredTerms = Pick<StoredPromotion, 'items' | 'secondaryItems' | 'customerTypes' | 'data'>;

/** All that one kind of promotion has beside a name and its days, while it is being typed. */
export abstract class Terms {
  abstract readonly kind: PromotionKind;
  abstract fill(promotion: StoredTerms): void;
  /** The name of the message for the first thing that is wrong. From then on the fields show their faults. */
  abstract check(): string | undefined;
  /** What is stored, once nothing is wrong. */
  abstract stored(): StoredTerms;
}
