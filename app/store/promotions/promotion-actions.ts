/*
 * Actions for listing, viewing, creating, changing and deleting promotions, with the answers that
 * the effects send back. A creation ends in one of two actions, createdPromotion or
 * failedCreatePromotion, while an update reports its failure as false and a deletion by leaving
 * the promotion out. The two resets also end the reads of the list and of the single promotion.
 */
import { createActionGroup, emptyProps, props } from '@ngrx/store';
import type { BranchLink, PersonLink } from '../../../contracts/rules';
import type { Promotion } from '../../core/records';
import type { PromotionForm, PromotionWindow } from '../../services/promotions';

export const PromotionActions = createActionGroup({
  source: 'Promotion API',
  events: {
    requestPromotion: props<{ id: string }>(),
    requestedPromotion: props<{ promotion: Promotion | false }>(),
    requestPromotions: props<{
      status?: string | null;
      find?: string | null;
      /**
       * Without an id here, the effect lists the promotions of MAIN_BRANCH.
       */
      branch?: { _id?: string } | null;
      date?: PromotionWindow | Date | null;
      isLoading?: boolean;
    }>(),
    requestedPromotions: props<{ promotions: Promotion[] }>(),
    resetPromotions: emptyProps(),
    resetPromotion: emptyProps(),
    createPromotion: props<{ promotion: PromotionForm; user?: PersonLink; branch?: BranchLink }>(),
    createdPromotion: props<{ promotion: Promotion }>(),
    failedCreatePromotion: props<{ result: false }>(),
    updatePromotion: props<{ promotion: PromotionForm }>(),
    updatedPromotion: props<{ promotion: Promotion | false }>(),
    deletePromotion: props<{ promotion: { _id: string } }>(),
    deletedPromotion: props<{ promotion?: Promotion }>(),
  },
});
