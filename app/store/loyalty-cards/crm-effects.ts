/*
 * Fetches loyalty cards when a request action arrives: work calls the service with what the action
 * carries, and answer wraps the result in the action that the reducer stores. The list and the
 * single card are separate reads with their own codes.
 */
import { Injectable, inject } from '@angular/core';
import { LoyaltyCardServices } from '../../services/people';
import { requestServer } from '../frame';
import { LoyaltyCardActions } from './loyalty-card-actions';

@Injectable()
export class CrmEffects {
  private readonly services = inject(LoyaltyCardServices);
  private readonly serve = requestServer();

  readonly list = this.serve.read(LoyaltyCardActions.requestLoyaltyCards, {
    code: '[152.001]',
    work: () => this.services.getLoyaltyCards(),
    answer: loyaltyCards => LoyaltyCardActions.requestedLoyaltyCards({ loyaltyCards }),
  });

  readonly one = this.serve.read(LoyaltyCardActions.requestLoyaltyCard, {
    code: '[152.002]',
    work: ({ id }) => this.services.getLoyaltyCard(id),
    answer: loyaltyCard => LoyaltyCardActions.requestedLoyaltyCard({ loyaltyCard }),
  });
}
