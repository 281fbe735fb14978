/*
 * Carries promotion requests to the service and turns the results into answer actions. An answered
 * list also sets off a second effect, which hands the listed promotions to updateStatus, one list
 * after the other. That effect dispatches nothing, and its failures are caught per list and
 * logged, so the list stays usable and later lists are still handled.
 */
import { Injectable, inject } from '@angular/core';
import { Actions, createEffect, ofType } from '@ngrx/effects';
import { concatMap } from 'rxjs';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { PromotionServices } from '../../services/promotions';
import { requestServer } from '../frame';
import { PromotionActions } from './promotion-actions';

@Injectable()
export class PromotionEffects {
  private readonly actions = inject(Actions);
  private readonly services = inject(PromotionServices);
  private readonly serve = requestServer();

  readonly list = this.serve.read(PromotionActions.requestPromotions, {
    code: '[146.001]',
    endedBy: [PromotionActions.resetPromotions],
    // The fallback uses || so that an empty id leads to the main branch as well, not only a
    // missing one.
    work: ({ branch, find, date, status }) =>
      this.services.getPromotions(branch?._id || MAIN_BRANCH, find, date, status),
    answer: promotions => PromotionActions.requestedPromotions({ promotions }),
  });

  /** The listed statuses are those of today; the stored words follow, for those who go by them. */
  readonly statuses = createEffect(
    () =>
      this.actions.pipe(
        ofType(PromotionActions.requestedPromotions),
        concatMap(({ promotions }) =>
          this.services
            .updateStatus(promotions)
            .catch((error: unknown) => Logger.warn('promotion statuses not stored', error)),
        ),
      ),
    { dispatch: false },
  );

  readonly one = this.serve.read(PromotionActions.requestPromotion, {
    code: '[146.002]',
    endedBy: [PromotionActions.resetPromotion],
    work: ({ id }) => this.services.getPromotion(id),
    // The answer may be false instead of a promotion; the reducer stores that as null.
    answer: promotion => PromotionActions.requestedPromotion({ promotion }),
  });

  readonly create = this.serve.write(PromotionActions.createPromotion, {
    code: '[146.003]',
    // The service can refuse without throwing. A promotion without items, for instance, gives a
    // falsy result, which the answer below turns into failedCreatePromotion, so whoever waits for
    // the creation has to listen for both actions.
    work: ({ promotion, user, branch }) => this.services.createPromotion(promotion, user, branch),
    answer: promotion =>
      promotion
        ? PromotionActions.createdPromotion({ promotion })
        : PromotionActions.failedCreatePromotion({ result: false }),
  });

  readonly update = this.serve.write(PromotionActions.updatePromotion, {
    code: '[146.004]',
    work: ({ promotion }) => this.services.updatePromotion(promotion),
    answer: promotion => PromotionActions.updatedPromotion({ promotion }),
  });

  readonly delete = this.serve.write(PromotionActions.deletePromotion, {
    code: '[146.005]',
    work: ({ promotion }) => this.services.deletePromotion(promotion._id),
    // The service may return nothing. The answer then has no promotion, and the reducer leaves its
    // list as it is.
    answer: deleted => PromotionActions.deletedPromotion({ promotion: deleted ? deleted.promotion : undefined }),
  });
}
