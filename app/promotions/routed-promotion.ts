import { inject } from '@angular/core';
import { PromotionActions, Requests } from '../store';
import { RoutedRecord } from '../widgets/page-parts';
import type { PromotionKind, StoredPromotion } from './promotion-kinds';

/** Under this code the service reports a promotion that it can't read. */
const NOT_READ = '[157.001]';

/** The promotion that the address names. One of another kind than `kind` counts as not read. */
export function routedPromotion(kind?: PromotionKind): RoutedRecord<StoredPromotion, StoredPromotion> {
  const requests = inject(Requests);
  return new RoutedRecord(
    async id => {
      const read = await requests.ask(PromotionActions.requestPromotion({ id }), PromotionActions.requestedPromotion);
      if (!read.ok) return read;
      const { promotion } = read.answer;
      if (!promotion || (kind && promotion.promotionType !== kind)) return { ok: false, code: NOT_READ };
      return { ...read, answer: promotion as StoredPromotion };
    },
    promotion => promotion,
  );
}
