/*
 * Opens the dialog with all loyalty cards or the one with a single card, both through one private
 * method. That method keeps the flag that lets only one be open.
 */
import { Injectable, inject } from '@angular/core';
import { ModalService } from '../../platform/dialogs';
import type { LoyaltyCard } from '../../services/people';
import { LoyaltyCardViewModal, LoyaltyCardsModal } from './loyalty-card-modals';

/** Opens the dialogs of the loyalty cards, one at a time: false while one is open. */
@Injectable({ providedIn: 'root' })
export class LoyaltyCardDialogs {
  private readonly modals = inject(ModalService);
  private isModal = false;

  async openLoyaltyCardViewModal(id: string): Promise<boolean> {
    const dialog = { component: LoyaltyCardViewModal, componentProps: { id } };
    return !!(await this.open(dialog, 'loyalty-card-view-modal'));
  }

  async openLoyaltyCardsModal(): Promise<boolean> {
    const answer = await this.open({ component: LoyaltyCardsModal }, 'loyalty-card-modal');
    // The list has closed and its flag is cleared by now, so the second dialog isn't turned away.
    if (answer?.loyaltyCard?.id) await this.openLoyaltyCardViewModal(String(answer.loyaltyCard.id));
    // Tells whether the list gave an answer, whatever became of the second dialog.
    return !!answer;
  }

  private async open(dialog: Parameters<ModalService['create']>[0], name: string) {
    if (this.isModal) return undefined;
    this.isModal = true;
    try {
      return await this.modals.create<{ loyaltyCard?: LoyaltyCard }>(dialog, name);
    } finally {
      // Cleared in finally, as a failing dialog would otherwise block later ones.
      this.isModal = false;
    }
  }
}
