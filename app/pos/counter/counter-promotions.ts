/*
 * Reads a branch's active promotions and derives the lookup by item from them; each successful
 * reading replaces the list and so renews the lookup.
 */
import { Injectable, computed, inject, signal } from '@angular/core';
import { startOfDay } from 'date-fns';
import { Logger } from '../../core/logger';
import { PromotionServices } from '../../services/promotions';
import { itemPromotionsOf, type ActivePromotion } from './item-promotions';

/** The promotions that run today. */
@Injectable()
export class CounterPromotions {
  readonly promotions = signal<ActivePromotion[]>([]);
  readonly itemPromotions = computed(() => itemPromotionsOf(this.promotions()));

  private readonly services = inject(PromotionServices);

  async getPromotions(branchId: string | undefined): Promise<void> {
    try {
      this.promotions.set(await this.services.getPromotions(branchId, null, startOfDay(new Date()), 'active'));
    } catch (error) {
      // After a failed reading the former list stays in force, and the caller sees no error.
      Logger.warn('promotions not read', error);
    }
  }
}
